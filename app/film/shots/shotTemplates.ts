import type { Shot } from '../../project/records.ts';

/** Patterns of shots that films use again and again. */

export type ShotTemplate = {
  id: string;
  name: string;
  desc: string;
  shots: readonly Pick<Shot, 'code' | 'cameraType' | 'duration' | 'desc'>[];
};

const shot = (code: string, cameraType: string, duration: number, desc: string): ShotTemplate['shots'][number] =>
  Object.freeze({ code, cameraType, duration, desc });

export const SHOT_TEMPLATES: readonly ShotTemplate[] = Object.freeze([
  {
    id: 'dialogue-2p',
    name: 'Dialogue · 2 person coverage',
    desc: 'WS + matched OTS + matched CU. Classic 5-shot conversation.',
    shots: [
      shot('DIALOGUE WS', 'WS', 4, 'Establishing 2-shot of both characters in scene.'),
      shot('A OTS', 'OTS', 4, 'Over-the-shoulder from A looking at B.'),
      shot('B OTS', 'OTS', 4, 'Over-the-shoulder from B looking at A.'),
      shot('A CU', 'CU', 3, 'Close-up reaction of character A.'),
      shot('B CU', 'CU', 3, 'Close-up reaction of character B.'),
    ],
  },
  {
    id: 'action-beat',
    name: 'Action Beat',
    desc: 'Wide → Medium → Insert → Reaction. 4-shot punch.',
    shots: [
      shot('ACTION WIDE', 'WS', 3, 'Wide showing geography of the action.'),
      shot('ACTION MED', 'MS', 2, 'Medium tracking the main movement.'),
      shot('INSERT', 'MACRO', 1, 'Detail insert (fist, weapon, foot, etc.).'),
      shot('REACTION', 'CU', 2, 'Close-up reaction of receiver / witness.'),
    ],
  },
  {
    id: 'establishing',
    name: 'Location Establish',
    desc: 'Aerial → Wide → Move-in. Sets a new location.',
    shots: [
      shot('AERIAL', 'AERIAL', 5, 'Drone shot of the location from above.'),
      shot('GROUND WS', 'EWS', 4, 'Wide ground-level establishing the space.'),
      shot('MOVE IN', 'MS', 3, 'Push or dolly moving into the action.'),
    ],
  },
  {
    id: 'reveal',
    name: 'Reveal',
    desc: 'Build-up → reveal → reaction.',
    shots: [
      shot('BUILD-UP', 'CU', 3, 'Tight, suggesting something hidden off-frame.'),
      shot('REVEAL', 'WS', 4, 'Pull-out or cut wide to reveal what was hidden.'),
      shot('REACTION', 'MCU', 3, 'Witness reaction to the reveal.'),
    ],
  },
  {
    id: 'montage',
    name: 'Montage (5 quick cuts)',
    desc: 'Five short shots — for time-passage / process montages.',
    shots: [
      shot('MONTAGE 1', 'CU', 2, 'First image — establish the activity.'),
      shot('MONTAGE 2', 'MS', 2, 'Mid scope — progress visible.'),
      shot('MONTAGE 3', 'MACRO', 2, 'Detail insert — texture / tool.'),
      shot('MONTAGE 4', 'WS', 2, 'Pull out — context shifts.'),
      shot('MONTAGE 5', 'MCU', 3, 'Final beat — change visible on subject.'),
    ],
  },
]);
