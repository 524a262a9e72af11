import type { Shot } from '../project/records.ts';

/** The picture that a shot's clip ends on. The still itself is none: nothing would move. */
export const endFrameOf = ({ src, srcLast }: Pick<Shot, 'src' | 'srcLast'>): string => (srcLast === src ? '' : srcLast);
