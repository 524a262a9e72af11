import type { Shot } from '../../project/records.ts';

/** Clips whose mouths follow a recording say its words themselves. Their files are named so when they are made. */
const MARK = /_lipsync(-[0-9a-f]{8})?(?=[^/\\]*$)/;

const isLipSynced = (video = ''): boolean => MARK.test(video);

/**
 * The mark of clips that follow the recording with this print. Times of files wouldn't tell: shots get new voices while their
 * clips are made, and films are copied.
 */
export const markOfRecording = (print: string): string => `_lipsync-${print.slice(0, 8)}`;

/** What the name of a clip that is made from another one ends with: it says the same words. */
export const markOfWords = (video: string): string => MARK.exec(video)?.[0] ?? '';

/** Whether a clip's own sound is heard: where a recording is laid over moving lips, the line would be said twice. */
export const isOwnSoundHeard = ({ video, muteClipAudio }: Partial<Pick<Shot, 'video' | 'muteClipAudio'>>, isRecordingLaid: () => boolean): boolean =>
  !muteClipAudio && !(isLipSynced(video) && isRecordingLaid());
