import * as addresses from '../common/mediaAddresses.ts';
import { board, type BoardShot } from './state.ts';

export const toSrc = (srcOrShot: unknown): string => addresses.toSrc(srcOrShot, board.projectFolder);

export const toThumbSrc = (shot: addresses.Pictured): string => addresses.toThumbSrc(shot, board.projectFolder);

/** Pictures that lie in files have thumbnails. */
export const liesInFile = ({ src }: Pick<BoardShot, 'src'>): boolean => Boolean(src) && !/^(data|https?):/i.test(src);

/**
 * What a card loads: nothing until its thumbnail is there, since a few full stills of a camera block
 * the page for seconds.
 */
export const toCardSrc = (shot: Pick<BoardShot, 'src' | '_cv' | '_thumb'>): string =>
  shot._thumb === undefined && liesInFile(shot) ? '' : toThumbSrc(shot);
