import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOf } from '../../../test/support/edits.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { voKeyForShot, voNeedsGen } from '../speech/recordings.ts';
import { dropCharacters, renameCharacter } from './castTags.ts';
import { castInPicture, namedBesides, untaggedIn } from './presence.ts';

const BIBLE = 'MARA VELL: woman, long red hair\nMood: rain: always\n\nTom: grey beard\nThe driver: cap';
const voLines = [{ speaker: 'MARA VELL (V.O.)', line: 'Who?' }, { speaker: 'TOM', line: 'Me.' }, { speaker: 'Narrator', line: 'So.' }];

const film = (...more: object[]) =>
  filmOf(
    [
      { id: 'a', characters: ['m', 't'], vo: 'Go.', voSpeaker: 'Mara  Vell', voAudio: 'go.mp3' },
      { id: 'b', vo: 'Who?\nMe.\nSo.', voSpeaker: voLines[0]!.speaker, voLines },
    ],
    {
      characters: [...more, { id: 'm', name: 'Mara Vell', voiceId: 'v' }, { id: 't', name: 'Tom' }, { id: 'd', name: 'Driver' }],
      ai: { image: { characterContext: BIBLE }, additionalContext: '- **Mara Vell**: woman' },
      timeline: { subtitles: [{ id: 'c', start: 0, end: 1, text: 'Go.', speaker: 'MARA VELL' }] },
    },
  );
const bibleOf = ({ ai }: ReturnType<typeof film>) => [ai.image?.characterContext, ai.additionalContext];
const speakers = (project: ReturnType<typeof film>) => [
  ...boardShots(project).map(({ voSpeaker, voLines: rows = [] }) => [voSpeaker, ...rows.map(({ speaker }) => speaker)].join('|')),
  ...project.timeline.subtitles!.map(({ speaker }) => speaker),
];

test('whoever is deleted leaves no word in any prompt, and keeps what they say', () => {
  const project = film();
  const before = speakers(project);
  dropCharacters(project, new Set(['m', 'd']));
  assert.deepEqual(bibleOf(project), ['Mood: rain: always\n\nTom: grey beard', '']);
  assert.deepEqual([boardShots(project)[0]!.characters, boardShots(project)[0]!.voAudio], [['t'], 'go.mp3']);
  assert.deepEqual(speakers(project), before);
});

test('a new name goes into the bible and to the lines, whoever wrote them how', () => {
  const project = film();
  renameCharacter(project, project.characters[0]!, 'Lena');
  assert.deepEqual(bibleOf(project), [BIBLE.replace('MARA VELL', 'Lena'), '- **Lena**: woman']);
  assert.deepEqual(speakers(project), ['Lena', 'LENA (V.O.)|LENA (V.O.)|TOM|Narrator', 'LENA']);

  const [, dialogue] = boardShots(project);
  Object.assign(dialogue!, { voAudio: 'b.mp3', voAudioFor: voKeyForShot(dialogue!) });
  renameCharacter(project, project.characters[0]!, 'Ida');
  assert.equal(voNeedsGen(dialogue!), false);

  const [first] = boardShots(project);
  Object.assign(first!, { castLocked: undefined, desc: 'A dog waits. Ida comes in.' });
  renameCharacter(project, project.characters[0]!, 'Mara');
  assert.equal(castInPicture(project, first!)[0]?.name, 'Mara');

  const before = structuredClone(project);
  renameCharacter(project, project.characters[0]!, ' ');
  assert.deepEqual(project, before);
});

test('the bible may call somebody by a first name that nobody else has', () => {
  const changes: [change: (project: ReturnType<typeof film>) => void, bible: string][] = [
    [(project) => renameCharacter(project, project.characters.find(({ id }) => id === 'm')!, 'Lena'), 'Lena: red coat'],
    [(project) => dropCharacters(project, new Set(['m'])), ''],
  ];
  for (const [change, bible] of changes) {
    for (const [others, expected] of [[[], bible], [[{ id: 'o', name: 'Mara' }], 'Mara: red coat'], [[{ id: 'o', name: 'Mara Stone' }], 'Mara: red coat']] as const) {
      const project = film(...others);
      project.ai.image = { characterContext: 'Mara: red coat' };
      change(project);
      assert.equal(project.ai.image.characterContext, expected);
    }
  }
  // Two who go together leave nobody whom it could mean.
  const sisters = film({ id: 'o', name: 'Mara Stone' });
  sisters.ai.image = { characterContext: 'Mara: red coat' };
  dropCharacters(sisters, new Set(['m', 'o']));
  assert.equal(sisters.ai.image.characterContext, '');
});

test('somebody without a name takes nothing along that is about the whole film', () => {
  const project = film({ id: 'nameless', name: ' ' });
  dropCharacters(project, new Set(['nameless']));
  assert.equal(bibleOf(project)[0], BIBLE);
});

test('what may mean a namesake stays', () => {
  for (const change of [
    (project: ReturnType<typeof film>) => dropCharacters(project, new Set(['m'])),
    (project: ReturnType<typeof film>) => renameCharacter(project, project.characters[1]!, 'Lena'),
  ]) {
    const project = film({ id: 'm2', name: 'mara vell' });
    const before = [bibleOf(project), speakers(project)];
    change(project);
    assert.deepEqual([bibleOf(project), speakers(project)], before);
  }
});

test('whoever is there answers to a name that others have as well, and a picture shows nobody on a guess', () => {
  const cast = [{ id: '1', name: 'Cop 1' }, { id: '2', name: 'Cop 2' }, { id: 'm', name: 'Mara Vell' }, { id: 'c', name: 'Mara Vell (as a child)' }];
  const cases: [desc: string, tags: string[], told: string, shown: string][] = [
    ['The cop waits', [], '1 2', ''],
    ['The cop waits', ['1'], '', ''],
    ['Cop 1 waits for Cop 2', ['1'], '2', '2'],
    ['Young Mara runs', [], 'c', 'c'],
    ['Mara runs', ['c'], '', ''],
    ['Young Mara runs to Mara', ['c'], 'm', 'm'],
  ];
  for (const [desc, characters, told, shown] of cases) {
    const project = filmOf([{ id: 'a', desc, characters }], { characters: cast });
    const [shot] = boardShots(project);
    const besides = namedBesides(project, shot!, castInPicture(project, shot!), desc);
    assert.deepEqual([untaggedIn(project, shot!), besides].map((people) => people.map(({ id }) => id).join(' ')), [told, shown], desc);
  }
});
