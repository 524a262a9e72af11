import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { answering, refuse, type Refusal } from '../../core/answers.ts';
import { isFile } from '../../files/exists.ts';
import { isReallyWithin } from '../../files/isWithin.ts';
import { printOf } from '../../files/keptAside.ts';
import { namedBy } from '../../film/shots/paidWork.ts';
import { mayShowPeople } from '../../film/cast/presence.ts';
import { markOfRecording, markOfWords } from '../../film/speech/ownSound.ts';
import { voNeedsGen } from '../../film/speech/recordings.ts';
import { isOneFace } from '../../film/speech/speakers.ts';
import type { Film } from '../../project/films.ts';
import type { Project, Shot } from '../../project/records.ts';
import { codesIn } from '../../project/shotNames.ts';
import { LIPSYNC_MODELS } from '../../providers/atlas/clipModels.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import type { Machine } from '../../studio.ts';
import { shownBy, takeBought } from '../shotGen/history.ts';
import { attachBought } from '../shotGen/persist.ts';
import { notAttached } from '../shotGen/still.ts';
import type { BatchAnswer, Bought, ShotVideoResult, Shown } from '../types.ts';
import { lipsyncAndSave } from '../videoGen.ts';
import { voShots } from '../voices/lines.ts';
import { stillThere, type Client } from './client.ts';
import { clipAfterClip } from './clips.ts';

/** Stills that speak the lines of their shots, with the recordings that are there. */

export const LIPSYNC_KEY = 'infinitetalk';
export const LIPSYNC_MODEL = LIPSYNC_MODELS.get(LIPSYNC_KEY)!;

export const lipsyncResolution = (wanted: unknown): string =>
  LIPSYNC_MODEL.resolutions!.find((resolution) => resolution === wanted) ?? LIPSYNC_MODEL.defaultResolution!;

/** Why the still of a shot can't be made to speak; nothing when it can. */
async function missingFor(folder: string, shot: Shot): Promise<string | undefined> {
  const { src, voAudio } = shot;
  if (!src || !(await isFile(resolve(folder, src)))) return 'no still image — generate the shot image first';
  const recording = voAudio && resolve(folder, voAudio);
  // Any other file may be somebody's own, and would be sent to the service.
  const isThere = recording && (await isFile(recording)) && (await isReallyWithin(folder, recording));
  if (!isThere) return 'no voice-over audio — generate the voice-over first';
  return voNeedsGen(shot) ? 'its voice-over says other words, or in another voice — generate it again first' : undefined;
}

/** Whether the clip of a shot says its recording already, and not an earlier one. */
async function doesSpeak(folder: string, { video, voAudio }: Shot): Promise<boolean> {
  const mark = markOfWords(video);
  return mark !== '' && (await isFile(resolve(folder, video))) && mark === markOfRecording(printOf(await readFile(resolve(folder, voAudio))));
}

/**
 * The shots that can be made to speak, in the order of the film: those that are named, or all in which one person is seen to
 * speak. Of these last ones, those that do so already are told apart: whoever goes on after a break would pay for them again.
 */
export async function speakingShots(folder: string, film: Project, names: readonly string[] = []): Promise<{ ready: Shot[]; speaking: Shot[] }> {
  const isMeant = names.length ? namedBy(film, names) : (shot: Shot) => isOneFace(shot) && mayShowPeople(film, shot);
  const shots = voShots(film).filter(isMeant);
  const missing = await Promise.all(shots.map((shot) => missingFor(folder, shot)));
  const all = shots.filter((_, index) => !missing[index]);
  const done = await Promise.all(all.map(async (shot) => !names.length && (await doesSpeak(folder, shot))));
  return { ready: all.filter((_, index) => !done[index]), speaking: all.filter((_, index) => done[index]) };
}

export const speakingTold = (film: Project, speaking: readonly Shot[]): string =>
  speaking.length ? `These speak their recordings already: ${codesIn(film, speaking).join(', ')}. Name them in \`shots\` to have them made anew.` : '';

export type LipsyncBatch = {
  shots: Shown[];
  resolution?: string;
  /** How the face behaves. */
  prompt?: string;
};

/** Makes the stills of many shots speak, one after the other, and puts each clip into the film at once. */
export const runLipsync = (machine: Machine, film: Film, batch: LipsyncBatch, client: Client): Promise<BatchAnswer> =>
  answering<BatchAnswer>(async () => {
    const keyNow = (): { ok: true; apiKey: string } | Refusal => {
      const apiKey = loadProviderKey(machine, 'atlas');
      return apiKey ? { ok: true, apiKey } : refuse('No Atlas API key set');
    };
    const key = keyNow();
    if (!key.ok) return key;
    const { folder } = film;
    const { resolution, prompt } = batch;
    return clipAfterClip(film, batch.shots, client, {
      priceOf: () => LIPSYNC_MODEL.cost,
      async make({ shot }, tell, job): Promise<ShotVideoResult> {
        const missing = await missingFor(folder, shot);
        if (missing) throw new Error(missing);
        const { apiKey } = stillThere(keyNow());
        const files = { stillPath: resolve(folder, shot.src), audioPath: resolve(folder, shot.voAudio) };
        const order = { apiKey, modelKey: LIPSYNC_KEY, ...files, resolution, prompt, projectFolder: folder, shotId: shot.id, shotCode: shot.code };
        const made = await lipsyncAndSave(machine.web, order, { ...job, onProgress: (step) => tell(step) });
        const { relativePath, absolutePath, modelLabel, modelUsed, cost } = made;
        const bought: Bought = { slot: 'video', path: relativePath, model: modelUsed, cost, before: shownBy(shot) };
        const saved = await attachBought(folder, shot.id, made, (fresh) => {
          takeBought(fresh, bought);
          // What it shows is its still now, and no frame of an earlier clip.
          if (fresh.video === relativePath) delete fresh.videoPoster;
        });
        const arrived = saved.ok ? saved.arrival : { persistWarning: notAttached('clip', relativePath, saved.error), bought };
        return { ok: true, relativePath, absolutePath, modelLabel, cost, ...arrived };
      },
    });
  });
