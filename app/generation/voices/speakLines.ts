import { answering, refuse, type Answer, type Refusal } from '../../core/answers.ts';
import { castVoice, chosenVoices } from '../../film/speech/speakers.ts';
import type { Film } from '../../project/films.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { elevenlabs } from '../../providers/elevenlabs/index.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import type { Machine } from '../../studio.ts';
import { leftTold } from '../runs/inTurn.ts';
import { stillThere, stoppedBy, type Purse } from '../runs/client.ts';
import { voShotsFor } from './lines.ts';
import { generateVoiceForShots, type VoiceFor, type VoiceRunResult } from './speak.ts';
import type { VoProgress, VoWish } from './types.ts';

/** The name of the one run that speaks many lines at a time: two would pay for the same ones. */
export const VOICES_JOB = 'voices';
export const VOICES_BUSY = 'Voice generation is already running — let it finish or cancel it first.';
export const NO_KEY = 'No ElevenLabs key. Set one in Settings.';

type Client = {
  /** Lets no further line be bought. */
  signal?: AbortSignal;
  purse?: Purse;
  onProgress(step: VoProgress): void;
};

/** Speaks the lines of many shots, whoever asks, and gives each shot its recording at once. */
export const speakLines = (
  machine: Machine,
  { folder, jobs }: Film,
  wish: VoWish,
  client: Client,
): Promise<Answer<VoiceRunResult & { lines: number }>> =>
  answering(async () => {
    const keyNow = (): { ok: true; apiKey: string } | Refusal => {
      const apiKey = loadProviderKey(machine, elevenlabs.id);
      return apiKey ? { ok: true, apiKey } : refuse(NO_KEY);
    };
    const key = keyNow();
    if (!key.ok) return key;
    return jobs.run(VOICES_JOB, VOICES_BUSY, async (job) => {
      const wanted = { ...wish, onlyMissing: wish.onlyMissing !== false };
      const shots = voShotsFor(await loadProject(folder), wanted);
      const lineNow = async (shotId: string) => {
        stillThere(keyNow());
        const proj = await loadProject(folder);
        const [shot] = voShotsFor(proj, { ...wanted, shotIds: [shotId] });
        const cast = castVoice(proj, wish, wish.voicePool);
        const chosen = chosenVoices(proj);
        // One voice for all would make the people of a dialogue sound alike.
        const voiceFor: VoiceFor = ({ id, voSpeaker }, isDialogueLine) =>
          (!isDialogueLine && (wish.voiceId || chosen.get(id))) || cast(voSpeaker);
        return shot && { shot, voiceFor };
      };
      const { model: modelId, narratorVoiceId } = wish;
      const order = { apiKey: key.apiKey, folder, modelId, ffmpeg: machine.ffmpeg, shots, lineNow, narratorVoiceId, purse: client.purse };
      const run = await generateVoiceForShots(machine.web, order, stoppedBy(job, client.signal), (step) => {
        job.tell({ shotId: step.shotId, current: step.current, total: step.total });
        client.onProgress(step);
      });
      // Lines that could not be paid for are among the failures.
      const left = run.cancelled ? leftTold(run.notBegun.length, shots.length, job) : [];
      job.tell({ notices: [...left, ...[...run.failures, ...run.homeless].map(({ code, error }) => `${code}: ${error}`)] });
      return { ok: true as const, lines: shots.length, ...run };
    }, { what: 'voices', stop: 'now' });
  });

/** What tells that recordings are on disk, but not in the film. */
export const voicesNotAttached = ([first]: VoiceRunResult['homeless']): string | undefined =>
  first && `Voice files were generated but could not be attached to the project (${first.error}). Re-run voice generation.`;
