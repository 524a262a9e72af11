import { readNumber } from '../core/values.ts';

/** What every pass that writes a film encodes with, so that its parts can be joined without encoding them again. */
export const V_ENC: readonly string[] = Object.freeze(['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p']);
export const A_ENC: readonly string[] = Object.freeze(['-c:a', 'aac', '-b:a', '192k', '-ar', '48000', '-ac', '2']);
export const SAMPLE_RATE = 48_000;
/** Brings a picture to the colours of films, whatever it came in. */
export const TO_FILM = 'scale=out_color_matrix=bt709:out_range=tv';

/** Every part of a film carries the same colours, or players would show all of it in those of its first part. */
export const FILM_COLOURS = 'setparams=range=tv:color_primaries=bt709:color_trc=bt709:colorspace=bt709';
export const COLOUR_FLAGS: readonly string[] = Object.freeze([
  '-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv',
]);
/** For clips in the colours of high definition that do not say so. */
const AS_HD = 'setparams=colorspace=bt709';
/**
 * Brings clips with more light than a screen shows to the colours of films: what lies below white stays as it is, and
 * what is brighter comes down to it gently.
 */
export const HDR_TO_FILM = [
  'format=yuv444p10', 'zscale=min=2020_ncl:pin=2020:t=linear:npl=203', 'format=gbrpf32le', 'zscale=p=bt709', 'tonemap=tonemap=mobius:param=0.6:peak=5',
  'zscale=t=bt709:m=bt709:r=tv', 'format=yuv444p',
].join();
/** Some cameras record points that are wider than high. */
const SQUARE_POINTS = 'scale=iw*sar:ih';

/**
 * Brings a clip into the shape and the light in which players show it. `fit` gives it its size on the way: fewer points
 * are sooner done.
 */
export const natural = ({ isSilentlyHd = false, isHdr = false }: { isSilentlyHd?: boolean; isHdr?: boolean }, fit?: string): string[] => [
  ...(isSilentlyHd ? [AS_HD] : []), SQUARE_POINTS, ...(fit ? [fit] : []), 'setsar=1', ...(isHdr ? [HDR_TO_FILM] : []),
];

/** Pictures have colours of their own, which they can't name. */
export const TO_JPEG = 'scale=out_color_matrix=bt601:out_range=pc,format=yuvj420p';

/** Half the points of a clip carry no colour of their own, so that one of odd size loses a line. */
export const EVEN_SIZE = 'crop=trunc(iw/2)*2:trunc(ih/2)*2:0:0';

/** Numbers in filters: to the thousandth, and never in a form that FFmpeg can't read. */
export const round3 = (value: number): number => Math.floor(value * 1000 + 0.5) / 1000;

export const fixed = (value: number, digits: number): string =>
  (Math.sign(value) * (Math.round(Math.abs(value) * 10 ** digits) / 10 ** digits)).toFixed(digits);

/** A stray value does nothing to a picture or a sound. */
export const numberOrZero = (value: unknown): number => readNumber(value) || 0;
