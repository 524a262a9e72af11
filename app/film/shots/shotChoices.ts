import { CAMERA_VIEWS, cameraTold, splitCamera } from '../../core/cameraVocab.ts';
import { asText } from '../../core/values.ts';
import type { Loose, Shot } from '../../project/records.ts';
import { shotHasLine } from './paidWork.ts';

/** What a shot can be, in the order in which its editor, the menus and the settings offer it. */

export const SHOT_TYPES: readonly string[] = Object.freeze(['main', 'glitch', 'helmetcam', 'flash']);

export const SHOT_STATUSES: readonly string[] = Object.freeze(['wip', 'locked', 'old', 'missing']);

/** Sizes and viewpoints in one list; users add their own to it. */
export const BUILTIN_SHOT_TYPES: readonly { code: string; label: string }[] = Object.freeze([
  { code: 'ECU', label: 'Extreme Close-Up' },
  { code: 'CU', label: 'Close-Up' },
  { code: 'MCU', label: 'Medium Close-Up' },
  { code: 'MS', label: 'Medium Shot' },
  { code: 'MWS', label: 'Medium Wide Shot' },
  { code: 'WS', label: 'Wide Shot' },
  { code: 'EWS', label: 'Extreme Wide / Establishing' },
  { code: 'OTS', label: 'Over-The-Shoulder' },
  { code: 'POV', label: 'Point of View' },
  { code: 'AERIAL', label: 'Aerial / Drone' },
  { code: 'MACRO', label: 'Macro / Detail' },
  { code: 'DUTCH', label: 'Dutch / Tilted' },
  { code: 'TOP', label: 'Top-Down / Birds-Eye' },
  { code: 'LOW', label: 'Low Angle' },
  { code: 'HIGH', label: 'High Angle' },
]);

type Camera = Pick<Shot, 'cameraType' | 'view' | 'angle' | 'vantage'>;

/** What says most of a shot's camera. It need not be in that list: what the shot covers its moment as is told to models, too. */
export const shotTypeOf = (shot: Camera): string => cameraTold(shot)[0] ?? '';

const isView = (code: string): boolean => CAMERA_VIEWS.some((view) => view === code);

/** Whether a code says something already, and can't be one of the user's own. */
export const isBuiltinCode = (code: string): boolean => isView(code) || BUILTIN_SHOT_TYPES.some((type) => type.code === code);

/** Whether the other angles of its moment are staged like a shot. */
export const isMaster = ({ angle }: Pick<Shot, 'angle'>): boolean => asText(angle).trim().toUpperCase() === 'MASTER';

/** What a choice in that list makes of a shot; `undefined` takes a key away. */
export function cameraChosen(chosen: string, shot: Camera): Partial<Camera> {
  if (isView(chosen)) return { cameraType: '', view: chosen };
  // The list showed the viewpoint, so that is what the size was chosen in place of. One of the user's own types would give
  // way to any viewpoint with the next load.
  if (chosen) return { cameraType: chosen, ...((!splitCamera(chosen, '').size || isView(shotTypeOf(shot))) && { view: undefined }) };
  return { cameraType: '', view: undefined, vantage: undefined, ...(shot.angle && !isMaster(shot) && { angle: undefined }) };
}

/** A cast chosen by hand stays, whatever names the shot's text holds. */
export const castChosen = (characters: readonly string[]): Pick<Shot, 'characters' | 'castLocked'> => ({ characters: [...characters], castLocked: true });

/** The cut trims what is spoken to its line, unless somebody wants it longer. */
export const lengthChosen = (seconds: number, shot: Pick<Shot, 'vo'>): Pick<Shot, 'duration' | 'lockDur'> => ({
  duration: seconds,
  ...(shotHasLine(shot) && { lockDur: true }),
});

/** A cast as others have left it, with whom a user has added to an earlier state of it and taken out of that. */
export const recast = (cast: readonly string[], before: readonly string[], chosen: readonly string[]): string[] => [
  ...cast.filter((id) => chosen.includes(id) || !before.includes(id)),
  ...chosen.filter((id) => !before.includes(id) && !cast.includes(id)),
];

/** Breakdowns of a script tell a shot's camera as what it covers its moment as: "CU", "POV". What else it is said to be comes first. */
export function cameraFromAngle({ cameraType, view, angle }: Loose<Camera>): Pick<Shot, 'cameraType' | 'view'> {
  const told = splitCamera(angle, angle);
  // The size field may hold a viewpoint.
  const held = splitCamera(cameraType, '').view;
  const from = asText(view) || held || told.view;
  return { cameraType: (held ? '' : asText(cameraType)) || told.size, ...(from && { view: from }) };
}
