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

/**
 * The one entry of that list that says most of a shot's camera. Loading a film moves a viewpoint out
 * of the size field, where the editor's list puts it.
 */
export const shotTypeOf = ({ cameraType, view }: { cameraType: string; view?: string }): string =>
  cameraType || (BUILTIN_SHOT_TYPES.find(({ code }) => code === view)?.code ?? '');
