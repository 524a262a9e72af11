/*
 * Looks up the single selected id among the clips, sounds and subtitles of the present edit; with
 * none or several selected, or an id found nowhere, no field holds an item.
 */
import type { SubtitleCue } from '../../../../../project/records.ts';
import { desk, editNow } from '../desk.ts';
import type { Clip, Sound } from '../model/clips.ts';

type Selected = { clip?: Clip; sound?: Sound; cue?: SubtitleCue };

/** The one thing that is selected, if there is only one. */
export function selected(): Selected {
  if (desk.selection.size !== 1) return {};
  const { clips, audioTracks, subtitles } = editNow();
  const isChosen = ({ id }: { id: string }): boolean => desk.selection.has(id);
  return { clip: clips.find(isChosen), sound: audioTracks.find(isChosen), cue: subtitles?.find(isChosen) };
}
