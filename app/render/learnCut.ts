import { basename, resolve } from 'node:path';
import { callSimple } from '../llm/claude.ts';
import { MODELS } from '../llm/claudeModels.ts';
import { jsonWithin } from '../llm/modelJson.ts';
import type { ModelWeb } from '../llm/types.ts';
import { messageOf, refuse, type Answer } from '../core/answers.ts';
import { oneLine, textOrEmpty, valueAt } from '../core/values.ts';
import { isFile } from '../files/exists.ts';
import type { CutTemplate } from '../film/cutting/cutTemplates.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import type { Studio } from '../studio.ts';
import {
  clusterCuts, cutsToShotDurations, parseSceneCuts, profileFromDurations, profileToCutTemplate, tempoFromEnergy,
  type CutProfile, type SceneFrame,
} from './cutLearn.ts';
import { probeMedia } from './ffmpeg/probes.ts';
import { parseProgress } from './ffmpeg/report.ts';
import { type FfmpegOptions, runFfmpegCapture } from './ffmpeg/run.ts';
import { changeLearnedStyles } from './learnedStyles.ts';
import type { LearnedCutStyle } from './types.ts';

const SHORTEST_FILM = 1;
const FEWEST_SHOTS = 3;
/** Below it a tempo is found in noise. */
const SUREST_NOISE = 0.05;
const SAMPLE_SECONDS = 0.05;
/** Times are read to the millionth of a second. */
const TICKS = 1_000_000;

/** The frames at which the picture changes; none for a film that can't be read. */
export async function detectSceneCuts(program: string, input: string, threshold = 0.2, options?: FfmpegOptions): Promise<SceneFrame[]> {
  // Every frame passes: FFmpeg would seem to stand still while a long shot lasts.
  const filter = `select='gte(scene,0)',settb=1/${TICKS},metadata=mode=print:key=lavfi.scene_score:function=greater:value=${threshold}`;
  const args = ['-hide_banner', '-i', input, '-filter:v', filter, '-an', '-sn', '-f', 'null', '-'];
  const { out, err } = await runFfmpegCapture(program, args, options);
  return parseSceneCuts(`${out}\n${err}`, TICKS);
}

/** How loud a film is, from one twentieth of a second to the next; empty without sound. */
export async function sampleAudioEnergy(program: string, input: string, options?: FfmpegOptions): Promise<number[]> {
  const filter =
    `aresample=44100,asetnsamples=n=${44100 * SAMPLE_SECONDS}:p=0,astats=metadata=1:reset=1,` +
    'ametadata=mode=print:key=lavfi.astats.Overall.RMS_level';
  const energies: number[] = [];
  // Read line by line: of a long film only the end of the report is kept.
  const onLine = (line: string): void => {
    const level = /RMS_level=(-?[\d.]+|-?inf)/i.exec(line)?.[1];
    if (level !== undefined) energies.push(/inf/i.test(level) ? 0 : 10 ** (Number(level) / 20));
  };
  await runFfmpegCapture(program, ['-hide_banner', '-i', input, '-map', '0:a:0?', '-af', filter, '-f', 'null', '-'], { ...options, onLine });
  return energies;
}

const INSTRUCTION = oneLine(`You are a film editor. Given numeric statistics about how a reference film is CUT (shot lengths in
  seconds, rhythm, transition mix, tempo), name the editing STYLE in 1-4 words and write ONE concise sentence on its feel.
  Optionally suggest the transition family. Reply ONLY as JSON: {"name":"...","description":"...","transition":"cut|crossfade|dipblack"}.`);

const TRANSITIONS: readonly unknown[] = ['cut', 'crossfade', 'dipblack'] satisfies CutTemplate['transition'][];

export type NamedStyle = { name: string; description: string; transition: CutTemplate['transition'] | null };

/** Has a model name a style; without one, or when it fails, the style is named after the film. */
export async function refineCutStyleWithAI(
  web: ModelWeb,
  { apiKey, signal }: { apiKey: string; signal?: AbortSignal },
  profile: CutProfile,
): Promise<NamedStyle> {
  const { source, avg, min, max, cv, transitions, softSpan, bpm, count } = profile;
  const unnamed: NamedStyle = { name: `Learned · ${source || 'reference'}`, description: '', transition: null };
  if (!apiKey) return unnamed;
  const stats = {
    avgShotSec: avg, minSec: min, maxSec: max, rhythmCV: cv, transitionMix: transitions, softDissolveSec: softSpan, tempoBPM: bpm,
    shots: count,
  };
  try {
    const { text } = await callSimple(web, {
      apiKey,
      model: MODELS['claude-haiku-4'].id,
      systemPrompt: INSTRUCTION,
      userMessage: `Reference: ${source}\nStats: ${JSON.stringify(stats)}`,
      maxTokens: 200,
      signal,
    });
    const read = jsonWithin(text);
    const name = textOrEmpty(valueAt(read, 'name')).trim();
    const transition = valueAt(read, 'transition');
    if (!name) return unnamed;
    return {
      name: name.slice(0, 60),
      description: textOrEmpty(valueAt(read, 'description')).slice(0, 300),
      transition: TRANSITIONS.includes(transition) ? (transition as CutTemplate['transition']) : null,
    };
  } catch (error) {
    console.warn('[cut style]', messageOf(error));
    return unnamed;
  }
}

function templateOf(profile: CutProfile, { name, transition }: NamedStyle): CutTemplate {
  const template = { ...profileToCutTemplate(profile), label: name };
  if (!transition) return template;
  return { ...template, transition, tDur: transition === 'cut' ? 0 : template.tDur || 0.4 };
}

/** Learns the cut of a finished film, and keeps it for every film on this machine. */
export async function learnCut(studio: Studio, video: unknown, signal: AbortSignal): Promise<Answer<{ style: LearnedCutStyle }>> {
  const { ffmpeg, web, userData } = studio;
  if (!ffmpeg) return refuse('ffmpeg is not available in this build');
  const input = textOrEmpty(video) && resolve(textOrEmpty(video));
  if (!input || !(await isFile(input))) return refuse('Reference video not found');
  const tell = (phase: string, pct: number): void => studio.send('cutlearn:progress', { phase, pct, note: '' });

  tell('Reading video', 5);
  const { shown: dur, hasAudio } = await probeMedia(ffmpeg, input, signal);
  signal.throwIfAborted();
  if (dur < SHORTEST_FILM) return refuse('Could not read the video duration');

  let told = 25;
  tell('Detecting cuts', told);
  const onLine = (line: string): void => {
    const pct = 25 + Math.floor(30 * Math.min(1, (parseProgress(line)?.seconds ?? 0) / dur));
    if (pct <= told) return;
    told = pct;
    tell('Detecting cuts', pct);
  };
  const cuts = clusterCuts(await detectSceneCuts(ffmpeg, input, undefined, { signal, onLine }));
  signal.throwIfAborted();
  const durations = cutsToShotDurations(cuts, dur);
  if (durations.length < FEWEST_SHOTS) {
    return refuse(`Too few cuts detected (${durations.length}) — try another reference or a longer clip.`);
  }

  tell('Analyzing rhythm', 55);
  const { bpm, confidence } = tempoFromEnergy(hasAudio ? await sampleAudioEnergy(ffmpeg, input, { signal }) : [], SAMPLE_SECONDS);
  signal.throwIfAborted();
  const soft = cuts.filter(({ type }) => type === 'soft');
  const profile = profileFromDurations(durations, {
    transitions: { hard: cuts.length - soft.length, soft: soft.length },
    softSpan: soft.reduce((sum, { span }) => sum + span, 0) / (soft.length || 1),
    normalize: hasAudio,
    bpm: confidence >= SUREST_NOISE ? bpm : 0,
    source: basename(input),
  });

  tell('Naming style (AI)', 80);
  const named = await refineCutStyleWithAI(web, { apiKey: loadApiKey(studio), signal }, profile);
  signal.throwIfAborted();
  const { avg, min, max, cv, count, transitions, pacing } = profile;
  const now = new Date();
  const style: LearnedCutStyle = {
    id: `cs_${now.getTime().toString(36)}`,
    name: named.name,
    description: named.description,
    source: profile.source,
    createdAt: now.toISOString(),
    stats: { avg, min, max, cv, shots: count, transitions, bpm: profile.bpm, pacing },
    profile: templateOf(profile, named),
  };
  changeLearnedStyles(userData, (styles) => [style, ...styles]);
  tell('Done', 100);
  return { ok: true, style };
}
