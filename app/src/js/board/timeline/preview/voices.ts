import { toSrc } from '../../media.ts';
import { covers } from '../model/clips.ts';
import { playingAt, volumeAt, type Heard, type Programme } from '../model/programme.ts';
import { playerOf, type Player } from './media.ts';
import type { Bus } from './sound.ts';

/** The sounds of the lanes, each with a player that is ready before its time. */

const AHEAD = 3;

const players = new Map<Heard, Player>();

const busOf = ({ isMusic, bed }: Heard): Bus => (bed ? 'beds' : isMusic ? 'sum' : 'voices');

/** An edit makes new records of the same sounds; what plays goes on playing. */
function playerFor(sound: Heard, sounds: ReadonlySet<Heard>): Player {
  const own = players.get(sound);
  if (own) return own;
  const address = toSrc(sound.src);
  const bus = busOf(sound);
  const [old, player] = [...players].find(([other, { address: open }]) => open === address && busOf(other) === bus && !sounds.has(other))
    ?? [undefined, playerOf(new Audio(), address, bus)];
  if (old) players.delete(old);
  players.set(sound, player);
  return player;
}

/** Has the sounds run through the film; without a speed they only make ready, so that they begin together with the pictures. */
export function playSounds({ sounds }: Programme, time: number, speed = 0): void {
  const near = sounds.filter((sound) => sound.startTime < time + AHEAD && sound.startTime + sound.duration > time);
  const all = new Set(sounds);
  for (const sound of near) {
    const player = playerFor(sound, all);
    const passed = time - sound.startTime;
    if (speed > 0 && covers(sound, time)) player.run(sound.inOffset + passed, speed, speed > 2 ? 0 : volumeAt(sound, time));
    else player.show(sound.inOffset + Math.max(0, passed));
  }
  for (const [sound, player] of players) {
    if (near.includes(sound)) continue;
    player.end();
    players.delete(sound);
  }
}

export const areSoundsReady = ({ sounds }: Programme, time: number): boolean =>
  playingAt(sounds, time).every((sound) => players.get(sound)?.isReady() ?? true);

export function clearSounds(): void {
  for (const player of players.values()) player.end();
  players.clear();
}
