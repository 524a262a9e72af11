import type { Shot } from '../../project/records.ts';

/** Clips whose mouths follow a recording say its words themselves. Their files are named so when they are made. */
export const isLipSynced = (video = ''): boolean => /_lipsync[^/\\]*$/.test(video);

/** What the name of a clip that is made from another one ends with: it says the same words. */
export const markOfWords = (video: string): string => (isLipSynced(video) ? '_lipsync' : '');

/** Whether a clip's own sound is heard: where a recording is laid over moving lips, the line would be said twice. */
export const isOwnSoundHeard = ({ video, muteClipAudio }: Partial<Pick<Shot, 'video' | 'muteClipAudio'>>, isRecordingLaid: () => boolean): boolean =>
  !muteClipAudio && !(isLipSynced(video) && isRecordingLaid());
