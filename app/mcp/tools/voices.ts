/*
 * Lists the voices of the user’s ElevenLabs account, maps speakers to them, and has the voice-over
 * lines of shots spoken. The provider key is read anew in each call; listing and paid speaking
 * stop without it, while assigning goes on. The paid tool picks its shots and estimates them
 * first, and ends there with a plan unless it is confirmed. A confirmed call passes the purse
 * check and the key check before speakLines orders anything.
 */
import { z } from 'zod';
import { hundredths } from '../../core/rounding.ts';
import { EDITS } from '../../edits/index.ts';
import { voDialogueOf } from '../../film/speech/dialogue.ts';
import { castVoice, speakersInNarratorsVoice, speakersWithoutVoice, spokenByCast } from '../../film/speech/speakers.ts';
import { creditPerChar, estimateCost } from '../../generation/voices/lines.ts';
import { speechPrice } from '../../generation/voices/speak.ts';
import { speakLines, voicesNotAttached } from '../../generation/voices/speakLines.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { codesIn } from '../../project/shotNames.ts';
import { listVoices } from '../../providers/elevenlabs/index.ts';
import { loadProviderKey } from '../../settings/keyVault.ts';
import type { Machine } from '../../studio.ts';
import { changeFilm } from '../editTool.ts';
import { confirmSchema, stopperOf } from '../paidRun.ts';
import { projectStatusIfReadable } from '../projectStatus.ts';
import { needsVoice, resolveScope, scopeSchema } from '../scope.ts';
import { beyondCap, noKey } from '../spending.ts';
import { tool } from '../tool.ts';

const NOT_FETCHED = 'Could not fetch voices from ElevenLabs (check the key/network).';
const UP_TO_DATE = 'Nothing to do — every voice-over is already up to date.';

/**
 * Bounds only the codes named in a dry run. The counts still cover every shot: with 60 shots, the
 * plan says 60 and names the first 40.
 */
const LISTED = 40;

/**
 * An empty string stands for no key, and the tools below test for it.
 */
const keyOf = (machine: Machine): string => loadProviderKey(machine, 'elevenlabs');

export const voiceTools = [
  tool('zemro_list_voices', {
    description:
      'The voices of the user’s ElevenLabs account, with name and id: the input of zemro_assign_voice and zemro_generate_voiceover. Free, one network ' +
      'call.',
    schema: {},
    async run(_args, { machine }) {
      const apiKey = keyOf(machine);
      if (!apiKey) return { error: noKey(machine, 'ElevenLabs') };
      // A failed request becomes undefined, to keep it apart from an account without voices: that
      // one gives an empty list and is answered with a count of 0.
      const voices = await listVoices(machine.services, apiKey).catch(() => undefined);
      if (!voices) return { error: NOT_FETCHED };
      return { count: voices.length, voices: voices.map(({ voice_id: id, name, labels }) => ({ id, name, labels })) };
    },
  }),

  tool('zemro_assign_voice', {
    description:
      'Map a speaker to a voice, so that zemro_generate_voiceover speaks that speaker’s lines in it: a character by name, or "NARRATOR". One pair, or ' +
      'many with `edits`. Free.',
    schema: {
      speaker: z.string().optional().describe('A character’s name, or "NARRATOR".'),
      voice: z.string().optional().describe('Voice name or id from zemro_list_voices.'),
      edits: z.array(z.object({ speaker: z.string(), voice: z.string() })).optional(),
    },
    async run(args, { film, machine }) {
      const apiKey = keyOf(machine);
      // Unlike in the listing tool, neither a missing key nor a failed request ends the call: the
      // edit runs with an empty list.
      const voices = apiKey ? await listVoices(machine.services, apiKey).catch(() => []) : [];
      // The flag is set only when there is a key and the list still came out empty. Without a key
      // the list is empty too, but the flag stays false, so the edit can tell the two cases apart.
      const answer = await changeFilm(film, EDITS.assign_voice, args, { voices, areVoicesUnknown: apiKey !== '' && !voices.length });
      if (answer.error !== undefined) return answer;
      const { assigned, unknownSpeakers, unresolvedVoices, needsRerecord } = answer;
      // The problem lists appear in the answer only when the edit reported them, so a plain
      // success shows `assigned` alone.
      return { assigned, ...(unknownSpeakers && { unknownSpeakers }), ...(unresolvedVoices && { unresolvedVoices }), ...(needsRerecord && { needsRerecord }) };
    },
  }),

  tool('zemro_generate_voiceover', {
    description:
      'PAID. Synthesise the lines of shots that carry voice-over text. DEFAULT IS A DRY RUN — without confirm:true it returns the plan and spends nothing. ' +
      'scope:"missing" covers shots with no audio yet or whose line changed since it was recorded, and never re-bills an unchanged line. Voices resolve ' +
      'per shot from speaker, cast and narrator as in the app (zemro_assign_voice).',
    schema: {
      scope: scopeSchema,
      voiceId: z.string().optional().describe('One voice for every shot; never applied to the lines of a dialogue shot.'),
      narratorVoiceId: z.string().optional().describe('Voice for narration lines; also remembered on the project.'),
      model: z.string().optional().describe('ElevenLabs model id; "eleven_flash_v2_5" bills at half rate.'),
      confirm: confirmSchema,
    },
    async run({ scope, voiceId, narratorVoiceId, model, confirm }, call) {
      const { film, machine, purse, stopped } = call;
      const project = await loadProject(film.folder);
      // Blank text is dropped for every kind of scope, so a shot that the caller names outright is
      // still left out when it has nothing to say.
      const shots = resolveScope(project, scope, needsVoice).filter(({ vo }) => vo.trim());
      const { lines, chars, credits } = estimateCost(shots, { creditPerChar: creditPerChar(model) });
      // The plan comes before the purse and key checks, so it can be had without a key or enough
      // budget.
      if (!confirm) {
        // One voice for all speaks every line but those of dialogues.
        const cast = castVoice(project, { narratorVoiceId });
        // With one voice for all, only dialogue shots still depend on the cast, so only their
        // speakers can lack a voice. Otherwise every shot that the cast speaks is looked at.
        const voicedByCast = voiceId ? shots.filter((shot) => voDialogueOf(shot)) : spokenByCast(project, shots);
        const withoutVoice = speakersWithoutVoice(voicedByCast, cast);
        // A speaker already told as having no voice is left out here, so that nobody stands in
        // both lists.
        const inNarratorsVoice = speakersInNarratorsVoice(project, voicedByCast).filter((speaker) => !withoutVoice.includes(speaker));
        return {
          dryRun: true,
          op: 'voiceover',
          shots: shots.length,
          lines,
          characters: chars,
          estCredits: credits,
          codes: codesIn(project, shots.slice(0, LISTED)),
          ...(withoutVoice.length && { withoutVoice, withoutVoiceNote: 'Their lines would fail: give them voices with zemro_assign_voice first.' }),
          ...(inNarratorsVoice.length && { inNarratorsVoice }),
          note: shots.length
            ? `DRY RUN — nothing was generated. Pass confirm:true to synthesize ${shots.length} line(s) (~${credits} ElevenLabs credits).`
            : UP_TO_DATE,
        };
      }
      // Comes before the price and the key, so a call with nothing to do succeeds even on a
      // machine without a key.
      if (!shots.length) return { generated: 0, note: UP_TO_DATE };
      const cost = await speechPrice(film.folder, shots, model);
      // Refuses the whole batch before the first order when its price is beyond the purse. The
      // same purse goes on to speakLines.
      if (!purse.covers(cost)) return beyondCap(purse, `~${credits} ElevenLabs credits (≈$${hundredths(cost)})`);
      if (!keyOf(machine)) return { error: noKey(machine, 'ElevenLabs') };

      // Naming shots in a list, or asking for "all", means recording them again even if they are
      // up to date. Every other scope, a missing one included, keeps to what is missing: ['S01']
      // gives false, "missing" gives true.
      const onlyMissing = !Array.isArray(scope) && scope !== 'all';
      // Only ids are handed on. A shot may change while others are being spoken, and those that no
      // longer need a recording come back in `leftOut`.
      const wish = { shotIds: shots.map(({ id }) => id), onlyMissing, model, voiceId, narratorVoiceId };
      const made = await speakLines(machine, film, wish, { signal: stopped, purse, onProgress: () => undefined });
      if (!made.ok) return made;
      const { failures, homeless, leftOut } = made;
      const persistWarning = voicesNotAttached(homeless);
      // Recordings that were made but could not be attached to their shot are not counted as
      // generated; their files are listed beside the warning instead. With 5 made and 1 homeless,
      // the answer says 4.
      return {
        generated: made.generated - homeless.length,
        failed: failures.length,
        failures,
        ...(leftOut.length && { leftOut, leftOutNote: 'Deleted, recorded or without words by the time their turn came.' }),
        ...(made.cancelled && { stopped: `${stopperOf(call)} before the last line; what was spoken by then is kept. Left to order: ${made.notBegun.join(', ')}.` }),
        estCredits: credits,
        spentThisSession: hundredths(purse.spent),
        ...(persistWarning && { persistWarning, files: homeless }),
        project: await projectStatusIfReadable(film.folder),
      };
    },
  }),
];
