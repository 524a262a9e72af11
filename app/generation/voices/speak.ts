import { join } from 'node:path';
import { messageOf, refuse } from '../../core/answers.ts';
import { mediaBaseName } from '../../core/fileNames.ts';
import { isDict } from '../../core/values.ts';
import { newFileWithRetry } from '../../files/writeFileWithRetry.ts';
import { shotHasLine } from '../../film/shots/paidWork.ts';
import { changeVoices, markFor, voNeedsGen } from '../../film/speech/recordings.ts';
import { partsOf } from '../../film/speech/speakers.ts';
import type { Ending, Web } from '../../net/web.ts';
import { boardShots } from '../../project/boardOrder.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { shotNames } from '../../project/shotNames.ts';
import type { Job } from '../../jobs/jobs.ts';
import { DEFAULT_MODEL, synthesize } from '../../providers/elevenlabs/index.ts';
import { VOICE_CREDIT_PRICE } from '../../providers/prices.ts';
import type { Purse } from '../runs/client.ts';
import { buyInTurn, notBegunFor, type Piece } from '../runs/inTurn.ts';
import { refuseNowhere } from '../saveResult.ts';
import { patchShot, saveGenPatch } from '../shotGen/persist.ts';
import { joinAudio } from './joinAudio.ts';
import { creditPerChar } from './lines.ts';
import { detectSpeechLang, expandForSpeech, toldSpeechLang, type SpeechLang } from './spokenText.ts';
import type { VoFailure, VoProgress } from './types.ts';

export type Speech = {
  apiKey: string;
  folder: string;
  modelId?: string;
  /** Joins the lines of a dialogue; without it they follow each other without a pause. */
  ffmpeg: string | null;
  /** Lets no further line be bought; the one under way is paid for and comes to its end. */
  ending?: Ending;
  /** Pays for each line. */
  purse?: Pick<Purse, 'pay'>;
  /** Brings the recording to where it is wanted. Where it can't, whoever asks again pays for none of its lines. */
  bring?(path: string): boolean | Promise<boolean>;
};

const FOLDER = 'ai-voice';

/** Lines that are paid for and in no film yet: the rest of their dialogue failed, or the disk did, or they could not be brought there. */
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
  { apiKey, folder, modelId, ffmpeg, ending, purse, bring = () => true }: Speech,
  parts: readonly { line: string; voiceId: string }[],
  base: string,
): Promise<string> {
  await refuseNowhere({ projectFolder: folder }, FOLDER);
  const spoken = new Map<string, Buffer>();
  const keyOf = ({ line, voiceId }: (typeof parts)[number]): string => JSON.stringify([voiceId, modelId || DEFAULT_MODEL, line]);
  for (const part of parts) {
    const key = keyOf(part);
    const order = { apiKey, voiceId: part.voiceId, modelId, text: await spokenText(part.line, folder) };
    const buy = (): Promise<Buffer> => synthesize(web, order, ending);
    const bytes = unsaved.get(key) ?? (await (purse?.pay(priceOf(order.text, modelId), buy) ?? buy()));
    unsaved.set(key, bytes);
    spoken.set(key, bytes);
  }
  const recording = await joinAudio(parts.map((part) => spoken.get(keyOf(part))!), ffmpeg);
  const name = await newFileWithRetry({ folder: join(folder, FOLDER), base, extension: '.mp3' }, recording);
  const path = `${FOLDER}/${name}`;
  if (await bring(path)) for (const key of spoken.keys()) unsaved.delete(key);
  return path;
}

/** The voice for a shot's line, or for one line of its dialogue, which comes as the shot's own. */
export type VoiceFor = (shot: Shot, isDialogueLine: boolean) => string;

type Line = { shot: Shot; voiceFor: VoiceFor };

/** The voice for each part of what a shot says. */
function voicesOf({ shot, voiceFor }: Line): string[] {
  const said = partsOf(shot);
  return said.length > 1 ? said.map(({ speaker, line }) => voiceFor({ ...shot, voSpeaker: speaker, vo: line }, true)) : [voiceFor(shot, false)];
}

/** Speaks the words of a shot and answers the recording's path. Fails when any of its speakers has no voice. */
export async function speakShot(web: Web, speech: Speech, shot: Shot, voiceFor: VoiceFor): Promise<string> {
  const voices = voicesOf({ shot, voiceFor });
  const parts = partsOf(shot).map(({ speaker, line }, index) => {
    const voiceId = voices[index];
    if (!voiceId) throw new Error(`no voice for "${speaker || 'NARRATOR'}"`);
    return { line, voiceId };
  });
  return recordParts(web, speech, parts, `${mediaBaseName(shot.code || 'shot', 40)}_${shot.id}`);
}

export type VoiceRunResult = {
  generated: number;
  /** The shots that have their new recording. */
  spoken: string[];
  failures: VoFailure[];
  /** Recordings that were paid for and are on disk, but not in their shots. */
  homeless: { code: string; error: string; file: string }[];
  /** Shots that were deleted, fell silent or were recorded before their turn came. */
  leftOut: string[];
  cancelled: boolean;
  /** The ids of shots whose turn never came. */
  notBegun: string[];
};

/** Each line is paid for by itself; only whether there is enough for all of a shot is asked before. */
const byLine = ({ covers }: Purse): Purse => ({ covers, pay: (_, buy) => buy(() => undefined) });

type VoiceOrder = Omit<Speech, 'ending' | 'purse' | 'bring'> & {
  shots: readonly Shot[];
  /** A shot and the voices of its people as the film has them now; nothing where no recording is wanted any more. */
  lineNow(shotId: string): Promise<Line | undefined>;
  /** Remembered as the film's own. */
  narratorVoiceId?: string;
  purse?: Purse;
};

/** Speaks the lines of shots, one after the other, and gives each its recording at once. */
export async function generateVoiceForShots(
  web: Web,
  { shots, lineNow, narratorVoiceId, purse, ...speech }: VoiceOrder,
  job: Job,
  onProgress: (step: VoProgress) => void,
): Promise<VoiceRunResult> {
  const { folder, modelId } = speech;
  const nameOf = shotNames(await loadProject(folder));
  const homeless: VoiceRunResult['homeless'] = [];
  let narrator = narratorVoiceId;
  /** Only once something was spoken: a voice that nobody has must not become the film's. */
  const rememberNarrator = async (): Promise<void> => {
    const voiceId = narrator;
    narrator = undefined;
    // The recording is there already, and is told of also when its film has gone.
    const film = voiceId && (await loadProject(folder).catch(() => undefined));
    if (!film || film.narrationVoiceId === voiceId) return;
    await saveGenPatch(folder, (project) => void changeVoices(project, () => void (project.narrationVoiceId = voiceId)));
  };
  const attach = async (line: Line, voAudio: string): Promise<boolean> => {
    const { shot: spoken } = line;
    // Whoever speaks may have got another voice meanwhile, or the one that was recorded before.
    const now = await lineNow(spoken.id).catch(() => line);
    await rememberNarrator();
    const voices = now && voicesOf({ ...now, shot: spoken });
    const replaced = voicesOf(line).map((voice, part) => (voices && voices[part] !== voice ? voice : ''));
    const saved = await patchShot(folder, spoken.id, (fresh) => {
      if (!shotHasLine(fresh)) return refuse('It has no words any more.');
      if (fresh.voAudio !== spoken.voAudio && !voNeedsGen(fresh)) return refuse('It has got another recording meanwhile.');
      if (!now) return refuse('The recording that it has fits again.');
      Object.assign(fresh, { voAudio, voAudioFor: markFor(fresh, spoken, replaced) });
    });
    if (!saved.ok) homeless.push({ code: nameOf(spoken).code, error: saved.error, file: voAudio });
    return saved.ok;
  };
  const pieces = shots.map(({ id }, index): Piece<void> => ({
    async prepare() {
      const line = await lineNow(id);
      if (!line) return undefined;
      const { shot, voiceFor } = line;
      return {
        price: purse && (await speechPrice(folder, [shot], modelId)),
        async buy(run) {
          onProgress({ current: index + 1, total: shots.length, shotId: id, shotCode: shot.code, phase: 'synth' });
          await speakShot(web, { ...speech, ending: run, purse, bring: (voAudio) => attach(line, voAudio) }, shot, voiceFor);
        },
      };
    },
  }));
  const ran = await buyInTurn(pieces, job, purse && byLine(purse));
  const { outcomes } = ran;
  const rest = notBegunFor(ran);
  const made = shots.filter((_, index) => isDict(outcomes[index]) && 'made' in outcomes[index]).map((shot) => nameOf(shot).code);
  return {
    generated: made.length,
    spoken: made.filter((name) => !homeless.some(({ code }) => code === name)),
    failures: shots.flatMap((shot, index) => {
      const { code } = nameOf(shot);
      const outcome = outcomes[index];
      if (outcome) return outcome !== 'left out' && 'error' in outcome ? { code, error: messageOf(outcome.error) } : [];
      return rest ? { code, error: rest } : [];
    }),
    homeless,
    leftOut: shots.flatMap((shot, index) => (outcomes[index] === 'left out' ? nameOf(shot).code : [])),
    cancelled: ran.end === 'stopped',
    notBegun: shots.slice(outcomes.length).map(({ id }) => id),
  };
}
