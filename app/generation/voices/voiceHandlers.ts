/*
 * Answers a page's requests for ElevenLabs speech: listing voices, estimating the cost, recording
 * shots, a beat, one line or a whole screenplay, and cancelling. The recording requests go through
 * `desk` first, which refuses when the key or the open film is missing and otherwise gives the
 * film's folder, the key and a test of whether the asking page is still there. Beats and narration
 * then run under the job name that `cancelVoiceOvers` aborts, while a single line runs beside it
 * without that name. Failures come back as refusals instead of being thrown.
 */
import { NO_PROJECT, filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, messageOf, refuse, type Refusal } from '../../core/answers.ts';
import { idCharacters } from '../../core/ids.ts';
import { cutText, textOrEmpty } from '../../core/values.ts';
import { voNeedsGen } from '../../film/speech/recordings.ts';
import { castVoice, readersVoice } from '../../film/speech/speakers.ts';
import { isPointless, mayBeBilled } from '../../net/orders.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import type { Shot } from '../../project/records.ts';
import { elevenlabs, listVoices } from '../../providers/elevenlabs/index.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import type { Studio } from '../../studio.ts';
import { creditPerChar, estimateCost, scopeShots, voShots } from './lines.ts';
import { recordLine, speakBlocks } from './narration.ts';
import { narrationIn } from './screenplay.ts';
import { speakShot, type Speech } from './speak.ts';
import { NO_KEY, speakLines, VOICES_BUSY, VOICES_JOB, voicesNotAttached } from './speakLines.ts';
import type { VoProgress } from './types.ts';

type VoiceMember =
  | 'elevenlabsListVoices' | 'estimateVO' | 'generateVoiceOvers' | 'generateBeatVO' | 'generateLine' | 'generateNarration' | 'cancelVoiceOvers';

const NO_TEXT = 'No text';

/** The part of a recording's name that a page gives. */
const nameOf = (given: unknown, limit: number, otherwise: string): string => idCharacters(textOrEmpty(given)).slice(0, limit) || otherwise;

/** Everything that is spoken by ElevenLabs. */
export function voiceHandlers(studio: Studio): Handlers<VoiceMember> {
  const { jobs, session, services, web, ffmpeg } = studio;

  /** What speaking needs before anything else: the key, and the film it is for. */
  function desk(modelId?: string): ({ ok: true; isAwaited(): boolean } & Speech) | Refusal {
    // The key is looked for before the film, so with both missing the page hears about the key.
    const apiKey = loadProviderKey(studio, elevenlabs.id);
    if (!apiKey) return refuse(NO_KEY);
    // Read once per request: the recording stays with the film that was open when it was asked
    // for, even if another is opened meanwhile.
    const folder = filmFolder(session);
    const page = studio.page();
    // That page alone can lay a recording on its timeline.
    const isAwaited = (): boolean => studio.page() === page;
    // One test serves under two names, `isAwaited` and `bring`; both turn false as soon as the
    // studio shows another page.
    return folder ? { ok: true, apiKey, folder, modelId, ffmpeg, isAwaited, bring: isAwaited } : refuse(NO_PROJECT);
  }
  const onProgress = (step: VoProgress): void => studio.send('audio:voProgress', step);

  return {
    async elevenlabsListVoices() {
      const apiKey = loadProviderKey(studio, elevenlabs.id);
      // `voices` is there on a refusal too, so a page can go through the list without looking at
      // `ok` first.
      if (!apiKey) return { ...refuse('No ElevenLabs key set'), voices: [] };
      try {
        return { ok: true, voices: await listVoices(services, apiKey) };
      } catch (error) {
        return { ...refuse(messageOf(error)), voices: [] };
      }
    },

    estimateVO: ({ shotIds, onlyMissing, model }) =>
      answering(async () => {
        // An estimate needs the open film but no key, so `desk` isn't asked here.
        const folder = filmFolder(session);
        if (!folder) return refuse(NO_PROJECT);
        const shots = scopeShots(voShots(await loadProject(folder)), shotIds).filter((shot) => !onlyMissing || voNeedsGen(shot));
        return { ok: true as const, ...estimateCost(shots, { creditPerChar: creditPerChar(model) }) };
      }),

    async generateVoiceOvers(wish) {
      // No model is given, since of this answer just the folder is used; `speakLines` gets the
      // whole wish instead.
      const speech = desk();
      if (!speech.ok) return speech;
      const run = await speakLines(studio, { folder: speech.folder, jobs }, wish, { onProgress });
      if (!run.ok) return run;
      const { lines, generated, failures, homeless, cancelled } = run;
      // Asked before `cancelled`: a run that found no lines to speak is a success with nothing to
      // do, not a cancelled one.
      if (!lines) return { ok: true, generated: 0, message: 'All voice-overs already generated.' };
      if (cancelled) return { ...refuse(CANCELLED), cancelled };
      const persistWarning = voicesNotAttached(homeless);
      return {
        ok: true,
        generated,
        failed: failures.length,
        failures,
        firstError: failures[0]?.error,
        ...(persistWarning && { persistWarning }),
      };
    },

    cancelVoiceOvers() {
      // The answer is the same whether or not such a job was running.
      jobs.abort(VOICES_JOB);
      return { ok: true };
    },

    async generateBeatVO({ text, beatId, voSpeaker, voiceId, narratorVoiceId, model }) {
      const speech = desk(model);
      if (!speech.ok) return speech;
      const vo = cutText(text);
      if (!vo) return refuse(NO_TEXT);
      return jobs.run(VOICES_JOB, VOICES_BUSY, (ending) =>
        answering(async () => {
          const cast = castVoice(await loadProject(speech.folder), { narratorVoiceId });
          // A beat is no shot of the film, but `speakShot` takes one. These four fields are all it
          // has, whatever the cast to `Shot` promises. Without a usable `beatId` its id is
          // "beat-beat".
          const beat = { id: `beat-${nameOf(beatId, 40, 'beat')}`, code: 'BEAT', vo, voSpeaker: textOrEmpty(voSpeaker) } as Shot;
          // A voice chosen on the page goes before the cast; an empty one counts as none, because
          // of `||`.
          return { ok: true as const, relativePath: await speakShot(web, { ...speech, ending }, beat, (shot) => voiceId || cast(shot.voSpeaker)) };
        }),
      );
    },

    async generateLine({ text, id, speaker, voiceId, narratorVoiceId, model }) {
      const speech = desk(model);
      if (!speech.ok) return speech;
      const line = cutText(text);
      if (!line) return refuse(NO_TEXT);
      return jobs.runBeside(async (ending) => {
        try {
          const proj = await loadProject(speech.folder);
          const voice = readersVoice(proj, voiceId || narratorVoiceId)(textOrEmpty(speaker));
          if (!voice) return refuse('No voice configured');
          return { ok: true as const, ...(await recordLine(web, { ...speech, ending }, line, voice, `narr_${nameOf(id, 48, 'line')}`)) };
        } catch (error) {
          // Caught here and not by `answering`, because the answer may have to carry `endsAll`
          // next to the message. The field is left out, not false, for errors of another kind.
          return { ...refuse(messageOf(error)), ...((isPointless(error) || mayBeBilled(error)) && { endsAll: true as const }) };
        }
      });
    },

    async generateNarration({ scriptText, voiceId, narratorVoiceId, model, only }) {
      const speech = desk(model);
      if (!speech.ok) return speech;
      const script = cutText(scriptText);
      if (!script) return refuse('Paste your screenplay first');
      return jobs.run(VOICES_JOB, VOICES_BUSY, (job) =>
        answering(async () => {
          const proj = await loadProject(speech.folder);
          const narration = narrationIn(script, proj.characters);
          if (!narration.ok) return narration;
          // Numbered before it is filtered, so a block keeps its place in the whole script: `only`
          // = [2] gives one block, still numbered 2. Without `only` all are spoken, with an empty
          // list none.
          const blocks = narration.blocks.map((block, index) => ({ ...block, block: index })).filter(({ block }) => only?.includes(block) ?? true);
          // Nobody could lay the others on the timeline once its page has gone.
          const whileAwaited = { ...job, isStopping: () => job.isStopping() || !speech.isAwaited() };
          const spoken = await speakBlocks(web, speech, blocks, readersVoice(proj, voiceId || narratorVoiceId), whileAwaited, (step) => {
            // Progress goes two ways: to the job's own record and, as an event, to the page.
            job.tell({ current: step.current, total: step.total });
            onProgress(step);
          });
          const { length: total } = blocks;
          // Fewer blocks than asked for means the run was stopped. Those already spoken go along
          // with the refusal, so that they aren't lost.
          if (spoken.length < total) return { ...refuse(CANCELLED), cancelled: true, blocks: spoken };
          // A block without `relativePath` has no recording: of three blocks with one such,
          // `generated` is 2 and `total` 3.
          return { ok: true as const, blocks: spoken, generated: spoken.filter((block) => 'relativePath' in block).length, total };
        }),
        { what: 'voices', stop: 'now' },
      );
    },
  };
}
