import { join } from 'node:path';
import { CANCELLED, messageOf } from '../../core/answers.ts';
import { mediaBaseName } from '../../core/fileNames.ts';
import { newFileWithRetry } from '../../files/writeFileWithRetry.ts';
import { partsOf } from '../../film/speech/speakers.ts';
import { isPointless } from '../../net/orders.ts';
import type { Web } from '../../net/web.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { synthesize } from '../../providers/elevenlabs/index.ts';
import { VOICE_CREDIT_PRICE } from '../../providers/prices.ts';
import type { Purse } from '../runs/client.ts';
import { patchShot } from '../shotGen/persist.ts';
import { joinAudio } from './joinAudio.ts';
import { creditPerChar, voKeyForShot } from './lines.ts';
import { detectSpeechLang, expandForSpeech, toldSpeechLang, type SpeechLang } from './spokenText.ts';
import type { VoFailure, VoProgress } from './types.ts';

export type Speech = {
  apiKey: string;
  folder: string;
  modelId?: string;
  /** Joins the lines of a dialogue; without it they follow each other without a pause. */
  ffmpeg: string | null;
  /** Lets no further line be bought; the one under way is paid for and comes to its end. */
  signal?: AbortSignal;
  /** Pays for each line. */
  purse?: Pick<Purse, 'pay'>;
};

const FOLDER = 'ai-voice';

/** Lines that are paid for and in no recording yet: the rest of their dialogue failed, or the disk did. */
const unsaved = new Map<string, Buffer>();

/** In which language the numbers of a line are read; a film is looked at only where the line doesn't tell. */
async function langOf(line: string, folder: string): Promise<SpeechLang> {
  const told = toldSpeechLang(line);
  if (told || !/\d/.test(line)) return told ?? 'en';
  const film = await loadProject(folder).catch(() => undefined);
  return detectSpeechLang(film ? boardShots(film).map(({ vo }) => vo).join(' ') : '');
}

const spokenText = async (line: string, folder: string): Promise<string> => expandForSpeech(line, await langOf(line, folder));

const priceOf = (text: string, modelId?: string): number => text.length * creditPerChar(modelId) * VOICE_CREDIT_PRICE;

/** What the lines of shots will really cost: numbers are sent as words, which are longer. */
export async function speechPrice(folder: string, shots: readonly Shot[], modelId?: string): Promise<number> {
  let price = 0;
  for (const { line } of shots.flatMap((shot) => partsOf(shot))) price += priceOf(await spokenText(line, folder), modelId);
  return price;
}

/** Speaks one text into the film's folder, under a name that nothing has yet: what plays an older one goes on doing so. */
export async function recordParts(
  web: Web,
  { apiKey, folder, modelId, ffmpeg, signal, purse }: Speech,
  parts: readonly { line: string; voiceId: string }[],
  base: string,
): Promise<string> {
  const spoken = new Map<string, Buffer>();
  const keyOf = ({ line, voiceId }: (typeof parts)[number]): string => JSON.stringify([voiceId, modelId, line]);
  for (const part of parts) {
    const key = keyOf(part);
    const order = { apiKey, voiceId: part.voiceId, modelId, text: await spokenText(part.line, folder) };
    const buy = (): Promise<Buffer> => synthesize(web, order, { signal, isStopping: () => signal?.aborted === true });
    const bytes = unsaved.get(key) ?? (await (purse?.pay(priceOf(order.text, modelId), buy) ?? buy()));
    unsaved.set(key, bytes);
    spoken.set(key, bytes);
  }
  const recording = await joinAudio(parts.map((part) => spoken.get(keyOf(part))!), ffmpeg);
  const name = await newFileWithRetry({ folder: join(folder, FOLDER), base, extension: '.mp3' }, recording);
  for (const key of spoken.keys()) unsaved.delete(key);
  return `${FOLDER}/${name}`;
}

/** The voice for a shot's line, or for one line of its dialogue, which comes as the shot's own. */
export type VoiceFor = (shot: Shot, isDialogueLine: boolean) => string;

/** Speaks the words of a shot and answers the recording's path. Fails when any of its speakers has no voice. */
export async function speakShot(web: Web, speech: Speech, shot: Shot, voiceFor: VoiceFor): Promise<string> {
  const said = partsOf(shot);
  const parts = said.map(({ speaker, line }) => {
    const isDialogueLine = said.length > 1;
    const voiceId = voiceFor(isDialogueLine ? { ...shot, voSpeaker: speaker, vo: line } : shot, isDialogueLine);
    if (!voiceId) throw new Error(`no voice for "${speaker || 'NARRATOR'}"`);
    return { line, voiceId };
  });
  return recordParts(web, speech, parts, `${mediaBaseName(shot.code || 'shot', 40)}_${shot.id}`);
}

export type VoiceRunResult = {
  generated: number;
  failures: VoFailure[];
  /** Recordings that were paid for and are on disk, but not in their shots. */
  homeless: { code: string; error: string; file: string }[];
  cancelled: boolean;
};

type VoiceOrder = Speech & {
  shots: readonly Shot[];
  voiceFor: VoiceFor;
  /** Remembered as the film's own. */
  narratorVoiceId?: string;
};

/** Speaks the lines of shots, one after the other, and gives each its recording at once. */
export async function generateVoiceForShots(
  web: Web,
  { shots, voiceFor, narratorVoiceId, ...speech }: VoiceOrder & { signal: AbortSignal },
  onProgress: (step: VoProgress) => void,
): Promise<VoiceRunResult> {
  const spoken = shots.filter(({ vo }) => vo.trim());
  const failures: VoFailure[] = [];
  const homeless: VoiceRunResult['homeless'] = [];
  let generated = 0;
  for (const [index, shot] of spoken.entries()) {
    if (speech.signal.aborted) break;
    onProgress({ current: index + 1, total: spoken.length, shotId: shot.id, shotCode: shot.code, phase: 'synth' });
    try {
      const voAudio = await speakShot(web, speech, shot, voiceFor);
      generated += 1;
      const saved = await patchShot(speech.folder, shot.id, (fresh, project) => {
        Object.assign(fresh, { voAudio, voAudioFor: voKeyForShot(shot) });
        if (narratorVoiceId) project.narrationVoiceId = narratorVoiceId;
      });
      if (!saved.ok) homeless.push({ code: shot.code || shot.id, error: saved.error, file: voAudio });
    } catch (error) {
      const reason = messageOf(error);
      if (reason === CANCELLED) break;
      // Whoever has run out of credit gets no further line either.
      const refused = isPointless(error) ? spoken.slice(index) : [shot];
      failures.push(...refused.map(({ code }) => ({ code, error: reason })));
      if (isPointless(error)) break;
    }
  }
  return { generated, failures, homeless, cancelled: generated + failures.length < spoken.length };
}
