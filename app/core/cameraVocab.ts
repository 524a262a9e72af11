import { asText, oneLine } from './values.ts';

/**
 * The words of the camera, on three independent axes: how large the subject is in the frame (size), from where
 * it is seen (view) and what the camera does meanwhile (move). A move happens in time, so it is told to the video
 * model only; a still knows size and view.
 */

/** Tightest first. */
export const CAMERA_SIZES = Object.freeze(['ECU', 'CU', 'MCU', 'MS', 'MWS', 'WS', 'EWS'] as const);
export const CAMERA_VIEWS = Object.freeze([
  'POV', 'OTS', 'AERIAL', 'TOP', 'LOW', 'HIGH', 'DUTCH', 'MACRO', 'INSERT',
] as const);

export type CameraSize = (typeof CAMERA_SIZES)[number];
export type CameraView = (typeof CAMERA_VIEWS)[number];

type Phrases = Readonly<Record<string, string>>;

const WIDE_SHOT = 'a WIDE SHOT: the whole subject, well clear of the frame edges';
const OVER_THE_SHOULDER =
  'an OVER-THE-SHOULDER shot: one figure’s shoulder and head edge in the near foreground, ' +
  'the other figure facing us beyond it';

/** What the image model is told; each phrase completes "this shot is". */
export const CAMERA_WORDS: Phrases = Object.freeze({
  ECU: 'an EXTREME CLOSE-UP: one detail fills the frame',
  CU: 'a CLOSE-UP: a single head, or a single object, fills the frame',
  MCU: 'a MEDIUM CLOSE-UP: head and shoulders',
  MS: 'a MEDIUM SHOT: the subject from roughly the waist up',
  MWS: 'a MEDIUM WIDE SHOT: the whole subject with a little air around it',
  WS: WIDE_SHOT,
  EWS: 'an EXTREME WIDE / ESTABLISHING SHOT: the subject small inside a large space',
  OTS: OVER_THE_SHOULDER,
  // Without the near edge of car, bike or helmet a point of view renders as a plain view of the place.
  POV:
    'a POINT-OF-VIEW shot: the camera IS that character’s eyes, so that character is NOT in frame — but the near ' +
    'edge of what they sit in or hold IS (dashboard top and windscreen pillars in a car, handlebars on a bike, ' +
    'a helmet rim), or the picture reads as a plain view of the place',
  AERIAL: 'an AERIAL shot seen from high above',
  TOP: 'a TOP-DOWN bird’s-eye shot looking straight down',
  LOW: 'a LOW-ANGLE shot looking UP at the subject',
  HIGH: 'a HIGH-ANGLE shot looking DOWN at the subject',
  DUTCH: 'a DUTCH ANGLE: the horizon deliberately tilted',
  MACRO: 'a MACRO shot: extreme detail, very shallow depth of field',
  INSERT: 'an INSERT: one object or detail alone in frame, isolated and legible',
} satisfies Record<CameraSize | CameraView, string>);

/** Further coverage angles a script breakdown writes; neither sizes nor views. */
export const CAMERA_ALIAS: Phrases = Object.freeze({
  MASTER: 'a MASTER shot: the whole scene and everyone in it, wide enough to read the geography',
  WIDE: WIDE_SHOT,
  REVERSE:
    'the REVERSE ANGLE: the camera now shoots back the other way, from behind the person we were just looking at',
  OTSA: OVER_THE_SHOULDER,
  OTSB: 'the OPPOSITE OVER-THE-SHOULDER: the same two figures, now over the OTHER one’s shoulder',
});

const LOCKED_OFF = 'the camera does not move at all — a locked-off frame';
const CLOSER = 'the camera moves BODILY closer to the subject (dolly in), the framing tightening';
const AWAY = 'the camera moves BODILY away from the subject (dolly out), the framing opening up';

export const MOVE_WORDS: Phrases = Object.freeze({
  STATIC: LOCKED_OFF,
  LOCKED: LOCKED_OFF,
  PANLEFT: 'the camera PANS to the left, pivoting on the spot',
  PANRIGHT: 'the camera PANS to the right, pivoting on the spot',
  PAN: 'the camera PANS sideways, pivoting on the spot',
  TILTUP: 'the camera TILTS upward, pivoting on the spot',
  TILTDOWN: 'the camera TILTS downward, pivoting on the spot',
  TILT: 'the camera TILTS vertically, pivoting on the spot',
  DOLLYIN: CLOSER,
  DOLLYOUT: AWAY,
  PUSHIN: CLOSER,
  PULLBACK: AWAY,
  ZOOMIN: 'the lens ZOOMS in — the camera itself stays where it is',
  ZOOMOUT: 'the lens ZOOMS out — the camera itself stays where it is',
  TRACK: 'the camera TRACKS alongside the subject, holding the same distance',
  CRANE: 'the camera rises or falls on a CRANE, the whole viewpoint changing height',
  HANDHELD: 'the camera is HANDHELD: small, constant, unsteady drift',
  WHIPPAN: 'a WHIP PAN: the camera snaps sideways so fast the frame smears',
});

/** "OTS-A", "Dolly in" and "mcu" as the tables spell them: capital letters and nothing else. */
export const _code = (value: unknown): string => asText(value).toUpperCase().replace(/[^A-Z]/g, '');

/** Only whole codes count: a shot type of the user's own may be called "CU-2". */
function oneOf<Code extends string>(codes: readonly Code[], value: unknown): Code | '' {
  const wanted = asText(value).trim().toUpperCase();
  return codes.find((code) => code === wanted) ?? '';
}

/** Tells size and view apart; older shots keep a view in the size field. */
export const splitCamera = (cameraType: unknown, view: unknown): { size: CameraSize | ''; view: CameraView | '' } => ({
  size: oneOf(CAMERA_SIZES, cameraType),
  view: oneOf(CAMERA_VIEWS, view) || oneOf(CAMERA_VIEWS, cameraType),
});

type Seen = { cameraType?: unknown; view?: unknown; angle?: unknown };

/** What a still is told of its shot's camera: how large its subject is and from where, else the first that is said of it. */
export function cameraTold({ cameraType, view, angle }: Seen): string[] {
  const camera = splitCamera(cameraType, view);
  if (camera.size && camera.view) return [camera.size, camera.view];
  return [cameraType, view, angle].map((value) => asText(value).trim()).filter(Boolean).slice(0, 1);
}

export const MOVE_IN_NOTES = /^[^\S\r\n\u2028\u2029]*camera move:(.*)$/im;

export const LONGEST_MOVE = 200;

/** What the notes of a shot say of the camera's move, in one line. */
export const moveInNotes = (notes: unknown): string => oneLine(MOVE_IN_NOTES.exec(asText(notes))?.[1], LONGEST_MOVE);

type Noted = { notes?: string };

/** The move of a shot once its notes are changed: whoever corrects it there means the clip. */
export function moveWith({ notes }: Noted, changes: Noted): { cameraMove?: string | undefined } {
  const move = moveInNotes(changes.notes);
  return changes.notes === undefined || move === moveInNotes(notes) ? {} : { cameraMove: move || undefined };
}

/** The motion instruction of a clip. A move in the author's own words is as good as one of the table. */
export function moveToMotion(move: unknown): string {
  const words = oneLine(move).replace(/(?<!\.)\.+$/, '');
  if (!words) return '';
  // A bare move tempts video models into inventing a second action around it.
  return (
    `Camera move: ${MOVE_WORDS[_code(words)] ?? words}. ` +
    'Everything else keeps doing what it is doing; do not add a new action.'
  );
}
