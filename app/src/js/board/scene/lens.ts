/** Film cameras: how high their sensors are, in millimetres, and the lens each is mostly used with. */
export const BODIES = Object.freeze({
  'alexa-mini': { label: 'ARRI ALEXA Mini', sensor: 13.8, focal: 35 },
  'alexa-65': { label: 'ARRI ALEXA 65', sensor: 25.58, focal: 50 },
  'red-komodo': { label: 'RED Komodo', sensor: 14.26, focal: 35 },
  'red-vraptor': { label: 'RED V-Raptor', sensor: 21.6, focal: 50 },
  'sony-venice2': { label: 'Sony VENICE 2', sensor: 24, focal: 35 },
  'imax-65': { label: 'IMAX 65mm', sensor: 52.63, focal: 50 },
  'canon-r5': { label: 'Canon EOS R5 (FF)', sensor: 24, focal: 50 },
  'iphone-15-pro': { label: 'iPhone 15 Pro (main)', sensor: 7.3, focal: 24 },
});

export type BodyKey = keyof typeof BODIES;

export type Lens = { body: BodyKey; focal: number };

export const USUAL_LENS: Lens = Object.freeze({ body: 'alexa-mini', focal: 35 });

export const FOCAL_MIN = 8;
export const FOCAL_MAX = 500;

const isBody = (key: unknown): key is BodyKey => typeof key === 'string' && Object.hasOwn(BODIES, key);

export const bodyOf = (key: unknown): BodyKey => (isBody(key) ? key : USUAL_LENS.body);

/** Whole millimetres of a lens that exists, whatever was typed so far. */
export function clampFocal(value: string | number): number {
  const focal = parseInt(String(value), 10);
  return Number.isNaN(focal) ? USUAL_LENS.focal : Math.min(FOCAL_MAX, Math.max(FOCAL_MIN, focal));
}

/** The vertical field of view, in degrees. */
export const fieldOfView = ({ body, focal }: Lens): number =>
  (2 * Math.atan(BODIES[body].sensor / (2 * focal)) * 180) / Math.PI;
