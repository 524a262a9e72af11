import * as addresses from '../common/mediaAddresses.ts';
import { board } from './state.ts';

export const toSrc = (srcOrShot: unknown): string => addresses.toSrc(srcOrShot, board.projectFolder);

export const toThumbSrc = (shot: addresses.Pictured): string => addresses.toThumbSrc(shot, board.projectFolder);
