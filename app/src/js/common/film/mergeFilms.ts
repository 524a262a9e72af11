import { newLabel } from '../../../../film/cast/castTags.ts';
import { changeVoices, recordingWith, renameSpeakers } from '../../../../film/speech/recordings.ts';
import { boardShots } from '../../../../project/boardOrder.ts';
import { mergeConcurrentProject } from '../../../../project/merge.ts';
import { personCalled } from '../../../../project/names.ts';
import type { Act, Project, Shot } from '../../../../project/records.ts';
import { withParts, type Parts } from './asked.ts';

/** The recordings that a merged film has from one of both sides, each marked by what is said there now, by whom and in which voice. */
function recordingsFrom(side: Project, merged: Project): [shotId: string, recording: Parts][] {
  const { characters, narrationVoiceId, timeline } = merged;
  const isSameCast = side.characters === characters && side.narrationVoiceId === narrationVoiceId && side.timeline === timeline;
  const now = new Map(boardShots(merged).map((shot) => [shot.id, shot]));
  const isConcerned = (shot: Shot): boolean => shot.voAudio !== '' && shot.voAudio === now.get(shot.id)?.voAudio && !(isSameCast && shot === now.get(shot.id));
  const kept = boardShots(side).filter(isConcerned);
  const shots = kept.map((shot) => ({ ...shot, voLines: shot.voLines?.map((row) => ({ ...row })) }));
  const film = { ...side, acts: [{ layers: [{ shots }] } as unknown as Act] };
  const called = (label: string): string => {
    const before = personCalled(side.characters, label);
    const person = merged.characters.find(({ id }) => id === before?.id);
    return before && person && person.name !== before.name ? newLabel(label, before.name, person.name) : label;
  };
  changeVoices(film, () => {
    for (const shot of shots) renameSpeakers(shot, called);
    Object.assign(film, { characters, narrationVoiceId, timeline });
  });
  return shots.map((shot) => {
    const { voAudio, voAudioFor } = { ...shot, ...recordingWith(shot, now.get(shot.id)!) };
    return [shot.id, { voAudio, voAudioFor }];
  });
}

/**
 * The film that two have made of one. Whether a recording still fits hangs on its words, its speakers and their voices, and
 * each of them may come from another side.
 */
export function mergeFilms<Film extends Project>(base: Film, local: Film, remote: Film): Film {
  const merged = mergeConcurrentProject(base, local, remote);
  if (merged === local || merged === remote) return merged;
  return withParts(merged, new Map([remote, local].flatMap((side) => recordingsFrom(side, merged))));
}
