import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { hexId } from '../core/ids.ts';
import type { Given, VideoModelRow, VoiceRow } from '../edits/types.ts';
import { videoAdapterIdsForUser } from '../generation/videoChoice.ts';
import { istBild } from '../intake/folderImport.ts';
import { listVoices } from '../providers/elevenlabs/index.ts';
import { allVideoModels } from '../providers/index.ts';
import { capabilityEntry } from '../providers/modelAnchor.ts';
import type { VideoModelEntry } from '../providers/types.ts';
import { lutsFor } from '../render/luts.ts';
import { readLearnedStyles } from '../settings/learnedStyles.ts';
import { loadProviderKey } from '../settings/keyVault.ts';
import { payableImageModels } from '../settings/modelLists.ts';
import { presetFolder } from '../settings/presetHandlers.ts';
import { getAllPresets } from '../settings/presetStore.ts';
import type { Machine } from '../studio.ts';

/** What the assistant knows besides the film: this machine's styles, models, voices and pictures. */

const videoRow = ({ key, label, family, mode, needsFirstFrame, cost, defaultResolution, hasAudio }: VideoModelEntry): VideoModelRow => ({
  key, label, family, mode, needsFirstFrame, cost, resolution: defaultResolution ?? '', audio: hasAudio,
});

const VOICES_LAST_MS = 120_000;
/** The voices of an account as they were last told. */
type VoicesKnown = {
  apiKey: string;
  at: number;
  voices: readonly VoiceRow[];
  /** Whoever asks while somebody waits hears the same answer, and the sooner for it. */
  asked?: Promise<readonly VoiceRow[]> | undefined;
};
const voicesKnown = new WeakMap<object, VoicesKnown>();

/** A slow service keeps nobody waiting; what it answers after that is known the next time. */
const VOICES_WITHIN_MS = 3000;

/** The voices of the user's account; those known before when they can't be had now. */
export async function knownVoices(machine: Machine, withinMs = VOICES_WITHIN_MS): Promise<readonly VoiceRow[]> {
  const apiKey = loadProviderKey(machine, 'elevenlabs');
  if (!apiKey) return [];
  const before = voicesKnown.get(machine);
  const known: VoicesKnown = before?.apiKey === apiKey ? before : { apiKey, at: 0, voices: [] };
  voicesKnown.set(machine, known);
  if (Date.now() - known.at <= VOICES_LAST_MS) return known.voices;
  known.asked ??= listVoices(machine.services, apiKey)
    .then((voices) => Object.assign(known, { at: Date.now(), voices }).voices, () => known.voices)
    .finally(() => (known.asked = undefined));
  return Promise.race([known.asked, wait(withinMs, known.voices, { ref: false })]);
}

/** The voices as tools are told of them. */
export async function voicesTold(machine: Machine): Promise<Pick<Given, 'voices' | 'areVoicesUnknown'>> {
  const voices = await knownVoices(machine);
  return { voices, areVoicesUnknown: !voices.length && loadProviderKey(machine, 'elevenlabs') !== '' };
}

const NOT_OF_THE_FILM = /^(export|node_modules|\..*)$/i;
const DEEPEST = 2;
const ENOUGH = 400;

/** Mostly stills that a model made, which would leave no room for the others. */
const MADE = 'ai-generated';

/** The pictures in a film's folder, two folders deep. */
export async function picturesIn(folder: string): Promise<string[]> {
  const found: string[] = [];
  async function look(place: string, depth: number): Promise<void> {
    if (depth > DEEPEST || found.length > ENOUGH) return;
    const entries = await readdir(join(folder, place), { withFileTypes: true }).catch(() => []);
    for (const entry of entries.sort((one, other) => Number(one.name === MADE) - Number(other.name === MADE))) {
      const path = place ? `${place}/${entry.name}` : entry.name;
      if (entry.isDirectory() && !NOT_OF_THE_FILM.test(entry.name)) await look(path, depth + 1);
      else if (entry.isFile() && istBild(entry.name)) found.push(path);
    }
  }
  if (folder) await look('', 0);
  return found;
}

/** A part that can't be had must not keep the others from being used. */
function orNone<T>(ask: () => T[]): T[] {
  try {
    return ask();
  } catch (error) {
    console.warn('[agent]', error);
    return [];
  }
}

export const knownPresets = (machine: Machine): { id: string; name: string }[] =>
  orNone(() => getAllPresets(presetFolder(machine)).map(({ id, name }) => ({ id, name })));

export async function gatherKnown(machine: Machine, folder: string): Promise<Omit<Given, 'selectedShotIds'>> {
  const [voices, projectImages, luts] = await Promise.all([voicesTold(machine), picturesIn(folder), lutsFor(machine, folder)]);
  return {
    presets: knownPresets(machine),
    models: orNone(() => payableImageModels(machine).map(capabilityEntry)),
    videoModels: orNone(() => allVideoModels(videoAdapterIdsForUser(machine)).map(videoRow)),
    ...voices,
    cutStyles: readLearnedStyles(machine.userData) ?? [],
    luts,
    projectImages,
    stamp: () => new Date().toISOString(),
    newId: hexId,
  };
}
