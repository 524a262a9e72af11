/*
 * Prepares the recording of spoken lines as paid work and carries it out once confirmed. It
 * narrows the wanted shots to those whose speakers have a voice, estimates the price and returns a
 * card together with `run`. `run` loads the film again, because it may have changed while the card
 * waited, and orders only shots that were on the card. What `speakLines` reports then becomes
 * counts, cost, failures and notes for the model.
 */
import { shouldSkipExisting, voTargets } from '../../film/shots/paidWork.ts';
import { castVoice, speakersInNarratorsVoice, speakersWithoutVoice, spokenByCast } from '../../film/speech/speakers.ts';
import { creditPerChar, estimateCost, voShots } from '../../generation/voices/lines.ts';
import type { Failure } from '../../generation/runs/troubles.ts';
import { speakLines, voicesNotAttached } from '../../generation/voices/speakLines.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { DEFAULT_MODEL } from '../../providers/elevenlabs/index.ts';
import { VOICE_CREDIT_PRICE } from '../../providers/prices.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import { answer, failuresTold, firstOf, inFilm, nothing, notOrderedTold, onFilm, outcome, wantedShots } from './paying.ts';

const voiceless = (lines: number, speakers: readonly string[] = []): string =>
  `${lines} line(s) were SKIPPED because their speaker has no ElevenLabs voice assigned${speakers.length ? `: ${firstOf(speakers)}` : ''}. Call list_voices, then assign_voice for each speaker (a character by ` +
  'name, or "NARRATOR" for the off-screen narrator), then generate_voiceovers again.';

export const generateVoiceovers = inFilm(async (input, proj, turn, studio) => {
  const { folder } = turn.ctx;
  const { scope, codes } = wantedShots(input);
  if (!loadProviderKey(studio, 'elevenlabs')) {
    return answer({ error: 'No ElevenLabs key is set. Ask the user to add it in Settings → API Keys.' });
  }
  const targets = new Set(voTargets(proj, scope, codes));
  if (!targets.size) {
    // Codes that match nothing point to a wrong code, an empty scope to work already done or
    // absent, so the two get different notes.
    const note = codes.length
      ? `no shots with a spoken line matched those codes (${codes.join(', ')}) — check the codes with list_shots.`
      : `nothing to do — no shots with a spoken line match scope "${scope}".`;
    return nothing({ note });
  }
  const isTarget = ({ id }: { id: string }): boolean => targets.has(id);
  const voiceOf = castVoice(proj, {});
  // What nobody can speak is not ordered, so it is not agreed to either.
  const told = voShots(proj).filter(isTarget);
  // Asked shot by shot, so that a speaker without a voice holds back only the lines concerned.
  const silent = spokenByCast(proj, told).filter((shot) => speakersWithoutVoice([shot], voiceOf).length);
  // `includes` compares objects, not ids: this relies on `spokenByCast` handing back the very
  // shots of `told`.
  const voiced = told.filter((shot) => !silent.includes(shot));
  const silentSpeakers = speakersWithoutVoice(silent, voiceOf);
  // Without a single line to order there is no card to confirm, and the division in `costOf` never
  // meets a zero.
  if (!voiced.length) return nothing({ hint: voiceless(silent.length, silentSpeakers) });
  // Goes by id, since `run` loads the film anew and gets other objects.
  const isAgreedTo = ({ id }: { id: string }): boolean => voiced.some((shot) => shot.id === id);
  const { credits } = estimateCost(voiced, { creditPerChar: creditPerChar(DEFAULT_MODEL) });
  const estCost = credits * VOICE_CREDIT_PRICE;
  // Each line bears the average share: with 4 lines estimated at 0.20, 3 lines come to 0.15.
  const costOf = (lines: number): number => (lines * estCost) / voiced.length;

  const run = () =>
    onFilm(turn, studio, async (film) => {
      // A line that was added after the card is left out, and one deleted since then drops away.
      const wanted = voShots(await loadProject(folder)).filter(isAgreedTo);
      // Audio may have been made while the card waited. Of 5 agreed lines of which 2 are to be
      // skipped, 3 are ordered and 2 reported as not billed again.
      const shots = wanted.filter((shot) => !shouldSkipExisting(scope, 'voice', shot));
      const skipped = wanted.length - shots.length;
      const skippedNote = `${skipped} line(s) already had audio and were skipped (not re-billed).`;
      if (!shots.length) return { generated: 0, skipped: true, note: skipped ? skippedNote : 'no lines to voice.' };

      const made = await speakLines(studio, film, { shotIds: shots.map(({ id }) => id), onlyMissing: scope === 'missing', model: DEFAULT_MODEL }, {
        signal: turn.signal,
        // Each step goes out twice: through the studio under its own channel and as an event of
        // this turn.
        onProgress(step) {
          studio.send('audio:voProgress', step);
          turn.emit({ type: 'progress', done: step.current, total: step.total });
        },
      });
      if (!made.ok) return { generated: 0, failed: 0, error: made.error };
      const { homeless, leftOut, cancelled } = made;
      // Lines that were recorded but not attached come first and keep their `file`, so that paid
      // work can still be found.
      const failures: Failure[] = [
        ...homeless.map(({ code, error, file }) => ({ shot: code, error: `recorded and PAID FOR but could not be attached to the shot: ${error}`, file })),
        ...made.failures.map(({ code, error }) => ({ shot: code, error })),
      ];
      const generated = made.spoken.length;
      // Adds the lines held back before the card to those that failed for want of a voice. The
      // latter are known only by the words "no voice" in the error, so that wording must stay.
      const withoutVoice = silent.length + made.failures.filter(({ error }) => /no voice/i.test(error)).length;
      const persistWarning = voicesNotAttached(homeless);
      const borrowing = speakersInNarratorsVoice(proj, spokenByCast(proj, voiced));
      // Parts that don't apply are false, 0 or empty and get filtered out before joining.
      const notes = [
        cancelled && `stopped by user${generated ? ` — ${generated} line(s) already generated were kept` : ''}`,
        skipped && skippedNote,
        notOrderedTold(proj, codes, voShots(proj).filter(isTarget), 'no shot is called so, or it has no spoken line'),
        generated && borrowing.length && `${firstOf(borrowing)} spoke in the narrator's voice, having none of their own: assign_voice gives them one`,
        leftOut.length && `nothing was spoken for ${firstOf(leftOut)}: deleted, recorded or without words meanwhile`,
      ].filter(Boolean);
      // Spreading a 0 or an empty string adds no key, so optional fields appear only when there is
      // something to tell.
      return outcome(generated, failures, {
        generated,
        ...(generated && { generatedShots: made.spoken }),
        ...failuresTold(failures),
        credits,
        cost: costOf(made.generated),
        ...(skipped && { skipped }),
        ...(notes.length && { note: notes.join('. ') }),
        ...(persistWarning && { persistWarning }),
        ...(withoutVoice && { hint: voiceless(withoutVoice, silentSpeakers) }),
      });
    });
  // Count, estimate and ids all come from `voiced`, the same list that `run` is held to.
  const card = { scope, count: voiced.length, estCost, credits, model: DEFAULT_MODEL };
  return { confirm: { kind: 'voiceovers', shotIds: voiced.map(({ id }) => id), card, run } };
});
