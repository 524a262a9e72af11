import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Character, Shot } from '../../project/records.ts';
import { dialogueText, nameSpeakers, parseVoDialogue, rowsTooMany, spokenIn, voDialogueOf } from './dialogue.ts';

test('a written dialogue is read row by row', () => {
  const cases: [written: string, rows: [speaker: string, line: string][]][] = [
    ['DRIVER : Turn   left.\r\n\r\nMARA: No.', [['DRIVER', 'Turn left.'], ['MARA', 'No.']]],
    ['Turn left.', [['', 'Turn left.']]],
    ['MARA: We go\n  down.\nNow.', [['MARA', 'We go down. Now.']]],
    ['MARA: Wait\nDRIVER:', [['MARA', 'Wait DRIVER:']]],
    ['Back at 5:30', [['', 'Back at 5:30']]],
    [`${'x'.repeat(60)}: short`, [['x'.repeat(60), 'short']]],
    [`${'x'.repeat(61)}: long`, [['', `${'x'.repeat(61)}: long`]]],
    [' \n ', []],
  ];
  for (const [written, rows] of cases) {
    assert.deepEqual(parseVoDialogue(written), rows.map(([speaker, line]) => ({ speaker, line })), written);
  }
  const long = Array.from({ length: 14 }, (_, i) => `MARA: ${i + 1}`).join('\n');
  assert.equal(parseVoDialogue(long).at(-1)?.line, '12');
  assert.equal(rowsTooMany(long), 2);
});

test('what is written comes back as the same dialogue', () => {
  const spoken = spokenIn('Narrator: Night.\nMARA: Who is there?');
  assert.deepEqual(spoken, {
    vo: 'Night.\nWho is there?',
    voSpeaker: '',
    voLines: [{ speaker: '', line: 'Night.' }, { speaker: 'MARA', line: 'Who is there?' }],
  });
  assert.deepEqual(voDialogueOf(spoken), spoken.voLines);
  assert.equal(dialogueText(spoken.voLines), 'NARRATOR: Night.\nMARA: Who is there?');
  assert.deepEqual(spokenIn('MARA: Alone.'), { vo: 'Alone.', voSpeaker: 'MARA', voLines: undefined });
});

test('names are taken out of lines that came from elsewhere, and other words before a colon stay', () => {
  const cases: [vo: string, voSpeaker: string, said: string, rows?: number][] = [
    ['MARA: We go down.', 'MARA', 'We go down.'],
    ['Jonas: Where?\nMARA: Down.', 'Jonas', 'Where?\nDown.', 2],
    ['NARRATOR: Night.', '', 'Night.'],
    ['Erzähler: Nacht.', 'Erzähler', 'Nacht.'],
    ['Off-Stimme: Nacht.', 'Off-Stimme', 'Nacht.'],
    ['MARA (softly):\nWe go down.', 'MARA (softly)', 'We go down.'],
    ['One thing is sure:\nshe lied.', '', 'One thing is sure:\nshe lied.'],
    ['MARA: Listen:\nJonas: No.', 'MARA', 'Listen:\nNo.', 2],
    ['One thing is sure: she lied.\nNobody knew.', '', 'One thing is sure: she lied.\nNobody knew.'],
    ['Back at 5:30', '', 'Back at 5:30'],
  ];
  for (const [vo, voSpeaker, said, rows] of cases) {
    const shot = { vo, voSpeaker: '' } as Shot;
    nameSpeakers([shot], [{ name: 'Jonas' } as Character]);
    assert.deepEqual([shot.voSpeaker, shot.vo, shot.voLines?.length], [voSpeaker, said, rows], vo);
  }
  // Models name the speaker, and write the name before the line all the same.
  const told = { vo: 'MARA: Go.', voSpeaker: 'Mara' } as Shot;
  const quoting = { vo: 'SOS: that is all it said.', voSpeaker: 'Mara' } as Shot;
  nameSpeakers([told, quoting], []);
  assert.deepEqual([told.vo, quoting.vo], ['Go.', 'SOS: that is all it said.']);
});

test('a dialogue counts only while the spoken words agree with it', () => {
  const voLines = [{ speaker: 'MARA', line: 'Run.' }, { speaker: 'JONAS', line: 'Where?' }];
  const spoken = { vo: 'Run.\nWhere?', voSpeaker: 'MARA', voLines };
  assert.deepEqual(voDialogueOf(spoken), voLines);
  for (const change of [
    { vo: 'Run!\nWhere?' },
    { voSpeaker: 'JONAS' },
    { voLines: voLines.slice(1) },
    { voLines: [...voLines, { speaker: 'MARA', line: ' ' }] },
    { voLines: undefined },
  ]) {
    assert.equal(voDialogueOf({ ...spoken, ...change }), undefined, JSON.stringify(change));
  }
});
