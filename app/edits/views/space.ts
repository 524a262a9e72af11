import { boardShots } from '../../project/boardOrder.ts';
import type { Project, Shot } from '../../project/records.ts';
import { shotNames } from '../../project/shotNames.ts';

/** Where a shot plays and from where it is seen: what keeps a room the same from shot to shot. */
export type Space = { camera?: string; location?: string; beat?: string; beatAnchor?: string };

/** How close the camera is, else where it stands, else what the shot covers its moment as. */
export const cameraOf = ({ cameraType, view, angle }: Shot): string =>
  [cameraType, view, angle].map((code) => code?.trim()).find(Boolean) ?? '';

/** The shot that all others of its moment are staged like. */
function anchorOf(moment: readonly Shot[]): Shot {
  const covering = (pattern: RegExp): Shot | undefined => moment.find(({ angle }) => pattern.test(angle ?? ''));
  return covering(/^\s*MASTER\s*$/i) ?? covering(/MASTER|WIDE|ESTAB/i) ?? moment[0]!;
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
