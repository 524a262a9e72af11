import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOf } from '../../../test/support/edits.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { AudioTrackClip, Project, Shot } from '../../project/records.ts';
import { renameCharacter } from '../cast/castTags.ts';
import { changeVoices, sayInstead, voNeedsGen } from './recordings.ts';

const voLines = [{ speaker: 'KAI', line: 'Who?' }, { speaker: 'MARA', line: 'Me.' }];
const talk = { id: 'talk', vo: 'Who?\nMe.', voSpeaker: 'KAI', voLines };

const film = () =>
  filmOf(
    [{ id: 'line', vo: 'Night.', voSpeaker: 'KAI' }, { id: 'told', vo: 'Day.' }, talk].map((shot) => ({ ...shot, voAudio: `${shot.id}.mp3` })),
    { narrationVoiceId: 'n1', characters: [{ id: 'k', name: 'Kai', voiceId: 'k1' }, { id: 'm', name: 'Mara', voiceId: 'm1' }] },
  );

test('a recording counts again once the same people say the same in the same voices', () => {
  type Step = (project: Project) => unknown;
  const narrator = (voice: string): Step => (project) => changeVoices(project, () => void (project.narrationVoiceId = voice));
  const voice = (person: number, voiceId: string): Step => (project) => changeVoices(project, () => void (project.characters[person]!.voiceId = voiceId));
  const say = (shot: number, words: Partial<Shot>): Step => (project) => {
    const now = boardShots(project)[shot]!;
    sayInstead(now, { vo: now.vo, voSpeaker: now.voSpeaker, ...words });
  };
  const chosen = (voiceId: string): Step => (project) =>
    changeVoices(project, () => void (project.timeline.audioTracks = [{ shotId: 'line', voiceId } as AudioTrackClip]));
  const rename: Step = (project) => renameCharacter(project, project.characters[0]!, 'Tom');

  const cases: [what: string, steps: [step: Step, outdated: string][]][] = [
    ['another narrator', [[narrator('n2'), 'told'], [narrator('n3'), 'told'], [narrator('n1'), '']]],
    ['somebody’s other voice', [[voice(0, 'k2'), 'line talk'], [voice(1, 'm2'), 'line talk'], [voice(0, 'k1'), 'talk'], [voice(1, 'm1'), '']]],
    ['a line that somebody else had', [[say(0, { voSpeaker: 'MARA' }), 'line'], [voice(1, 'm2'), 'line talk'], [say(0, { voSpeaker: 'Kai (V.O.)' }), 'talk']]],
    ['a voice that changed meanwhile', [[say(0, { voSpeaker: 'MARA' }), 'line'], [voice(0, 'k2'), 'line talk'], [say(0, { voSpeaker: 'KAI' }), 'line talk'], [voice(0, 'k1'), '']]],
    ['other words meanwhile', [[narrator('n2'), 'told'], [say(1, { vo: 'Dawn.' }), 'told'], [narrator('n1'), 'told'], [say(1, { vo: 'Day.' }), '']]],
    ['a dialogue that was one line', [[say(2, { vo: 'Who?' }), 'talk'], [voice(1, 'm2'), 'talk'], [say(2, talk), 'talk'], [voice(1, 'm1'), '']]],
    ['a voice for one line', [[chosen('own'), 'line'], [voice(0, 'k2'), 'line talk'], [chosen(''), 'line talk'], [voice(0, 'k1'), '']]],
    ['another name meanwhile', [[voice(0, 'k2'), 'line talk'], [rename, 'line talk'], [voice(0, 'k1'), '']]],
  ];
  for (const [what, steps] of cases) {
    const project = film();
    for (const [index, [step, outdated]] of steps.entries()) {
      step(project);
      assert.equal(boardShots(project).filter(voNeedsGen).map(({ id }) => id).join(' '), outdated, `${what}, step ${index + 1}`);
    }
  }
});
