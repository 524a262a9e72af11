import { cameraTold } from '../../core/cameraVocab.ts';
import { shortened } from '../../core/values.ts';
import { isMaster } from '../../film/shots/shotChoices.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Project, Shot } from '../../project/records.ts';
import { shotNames } from '../../project/shotNames.ts';

/** Where a shot plays and from where it is seen: what keeps a room the same from shot to shot. */
export type Space = { camera?: string; location?: string; beat?: string; beatAnchor?: string };

export const cameraOf = (shot: Shot): string => [...cameraTold(shot), shot.vantage].filter(Boolean).join(', ');

/** What goes out with a shot's words, and counts where these say otherwise. */
export type Directions = { camera?: string; staging?: string; motion?: string };

export function directionsOf(shot: Shot, longest = Infinity): Directions {
  const camera = cameraOf(shot);
  const move = shot.cameraMove && `Camera move: ${shot.cameraMove}`;
  const [staging, motion] = [shot.blocking, shot.motionPrompt?.trim() || move].map((text) => shortened(text, longest));
  return { ...(camera && { camera }), ...(staging && { staging }), ...(motion && { motion }) };
}

/** The shot that all others of its moment are staged like. */
function anchorOf(moment: readonly Shot[]): Shot {
  const covering = (pattern: RegExp): Shot | undefined => moment.find(({ angle }) => pattern.test(angle ?? ''));
  return moment.find(isMaster) ?? covering(/MASTER|WIDE|ESTAB/i) ?? moment[0]!;
}

export function spaceIn(project: Project): (shot: Shot) => Space {
  const places = new Map(project.locations.map(({ id, name }) => [id, name || id]));
  const moments = new Map<string, Shot[]>();
  for (const shot of boardShots(project)) {
    const moment = moments.get(shot.beatId ?? '');
    if (moment) moment.push(shot);
    else if (shot.beatId) moments.set(shot.beatId, [shot]);
  }
  const anchors = new Map(
    [...moments].filter(([, moment]) => moment.length > 1).map(([beat, moment]) => [beat, anchorOf(moment)]),
  );
  const nameOf = shotNames(project);
  return (shot) => {
    const { locationId, beatId = '' } = shot;
    const camera = cameraOf(shot);
    const anchor = anchors.get(beatId);
    return {
      ...(camera && { camera }),
      ...(locationId && { location: places.get(locationId) ?? `? (${locationId} — deleted)` }),
      ...(anchor && { beat: beatId, beatAnchor: anchor === shot ? 'this shot' : nameOf(anchor).code }),
    };
  };
}
