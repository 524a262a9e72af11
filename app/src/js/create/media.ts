import { toSrc as addressOf, toThumbSrc } from '../common/mediaAddresses.ts';
import { S, type DeskShot } from './state.ts';

/** Where the page loads a file of the film from; empty when there is none. */
export const toSrc = (path: unknown): string => addressOf(path, S.folder);

/** The small picture of a shot. Until it is known that there can be none, nothing: stills may be tens of megabytes each. */
export const toThumb = (shot: DeskShot): string => (shot._thumb || S.thumbsDone ? toThumbSrc(shot, S.folder) : '');
