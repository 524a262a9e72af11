import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOf } from '../../../../../test/support/edits.ts';
import { renameCharacter } from '../../../../film/cast/castTags.ts';
import { changeVoices, sayInstead, voKeyForShot, voNeedsGen } from '../../../../film/speech/recordings.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import type { AudioTrackClip, Project, Shot } from '../../../../project/records.ts';
import { snapshot } from '../../../../project/snapshot.ts';
import { mergeFilms } from './mergeFilms.ts';

test('a recording counts in a merged film only while it has the right words there, in the right voice', () => {
  type Change = (film: Project) => unknown;
  const line = (film: Project): Shot => boardShots(film)[0]!;
  const kaisVoice = (voiceId: string): Change => (film) => changeVoices(film, () => void (film.characters[0]!.voiceId = voiceId));
  const speaker = (voSpeaker: string): Change => (film) => sayInstead(line(film), { vo: line(film).vo, voSpeaker });
  const rename: Change = (film) => renameCharacter(film, film.characters[0]!, 'Tom');
  const record: Change = (film) => Object.assign(line(film), { voAudio: 'new.mp3', voAudioFor: voKeyForShot(line(film)) });
  const describe: Change = (film) => (line(film).desc = 'Elsewhere.');
  const layClip: Change = (film) => (film.timeline.audioTracks = [{ shotId: 'a', voiceId: 'own' } as AudioTrackClip]);
  const nothing: Change = () => undefined;

  const cases: [what: string, before: Change, local: Change, remote: Change, isOutdated: boolean, back: Change][] = [
    ['a voice is taken back after others have recorded in it', kaisVoice('k2'), record, kaisVoice('k1'), true, kaisVoice('k2')],
    ['a voice is chosen while others record in the one before', nothing, kaisVoice('k2'), record, true, kaisVoice('k1')],
    ['a line gets another speaker while its own gets his voice back', kaisVoice('k2'), speaker('MARA'), kaisVoice('k1'), true, speaker('KAI')],
    ['a speaker is called otherwise while others record him', nothing, rename, record, false, nothing],
    ['a clip comes back that was spoken in a voice of its own', nothing, describe, layClip, false, nothing],
  ];
  for (const [what, before, local, remote, isOutdated, back] of cases) {
    const film = filmOf([{ id: 'a', vo: 'Night.', voSpeaker: 'KAI', voAudio: 'old.mp3' }], {
      characters: [{ id: 'k', name: 'Kai', voiceId: 'k1' }, { id: 'm', name: 'Mara', voiceId: 'm1' }],
    });
    before(film);
    const base: Project = snapshot(film);
    const [ours, theirs] = [local, remote].map((change) => {
      const side = structuredClone(base);
      change(side);
      return snapshot(side, base);
    }) as [Project, Project];
    const merged = structuredClone(mergeFilms(base, ours, theirs));
    assert.equal(voNeedsGen(line(merged)), isOutdated, what);
    back(merged);
    assert.equal(voNeedsGen(line(merged)), false, `${what}, and back`);
  }
});
