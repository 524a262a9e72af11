/*
 * Guards two resets behind a typed word and then carries them out. confirmReset builds the dialog
 * from the RESETS entry it is given, and typing in its field runs watchResetWord, which switches
 * the danger button on or off. A click on that button and Enter in the field both lead to
 * executeReset, which relies on the button's state instead of checking the word again. The outcome
 * is told in a toast once the dialog has closed.
 */
import { answering, type Answer } from '../../../../core/answers.ts';
import { html } from '../../../../core/escape.ts';
import { api } from '../../common/api.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { isOfFilm } from '../../common/keptNames.ts';
import { keepRecord, recordNames } from '../../common/keptRecords.ts';
import { mayLeaveFilm } from '../../common/leavingFilm.ts';
import { publish } from '../../common/operations.ts';
import { forgetPreference, preferenceNames } from '../../common/preferences.ts';
import { toast } from '../../common/toast.ts';
import { updateKeyPills } from '../keys.ts';

/** What can't be undone asks for a typed word. */
const RESETS = {
  clearApiKeys: {
    title: 'CLEAR API KEYS',
    warning: 'This removes EVERY API key from this device.',
    loses: ['Anthropic (Claude) key', 'OpenAI / ChatGPT key', 'ElevenLabs (voice) key', 'Every image-provider key (Atlas Cloud, fal.ai and all others)'],
    note: 'Your accounts, login state, and projects are unchanged.',
    word: 'CLEAR',
  },
  fullReset: {
    title: 'FULL RESET',
    warning: 'This wipes ALL user data on this device.',
    loses: [
      'All users + sessions',
      'Saved login',
      'Every API key (Claude, OpenAI, ElevenLabs, all image providers)',
      'Your own director prompts and all settings',
      'Project links (folders themselves stay intact)',
    ],
    note: 'The app restarts and asks for a new admin account. Link your project folders again afterwards.',
    word: 'RESET',
  },
} as const;

/**
 * These keys are also method names: run calls the one of the same name on api, and the page hands
 * them over in its data attributes.
 */
type Reset = keyof typeof RESETS;

const RESTART_NOTICE_MS = 4000;

/** What pages remember was the former owner's, but for what waits to go into a film. */
async function forgetOwner(): Promise<void> {
  // Names that isOfFilm accepts are left alone, here among the preferences and below among the
  // records.
  preferenceNames().filter((name) => !isOfFilm(name)).forEach(forgetPreference);
  for (const name of await recordNames()) if (!isOfFilm(name)) await keepRecord(name);
}

async function run(reset: Reset): Promise<Answer> {
  const answer = await api[reset]();
  // What the pages remember goes only after the reset itself has succeeded, so a refused reset
  // leaves it in place.
  if (answer.ok && reset === 'fullReset') await forgetOwner();
  return answer;
}

/**
 * Spaces around the word and its case don't count: " reset " passes for RESET, "rese" doesn't.
 */
const isTyped = (field: HTMLInputElement, reset: Reset): boolean => field.value.trim().toUpperCase() === RESETS[reset].word;

const buttonOf = (dialog: HTMLElement): HTMLButtonElement => dialog.querySelector<HTMLButtonElement>('#reset-now')!;

publish({
  confirmReset(reset: Reset) {
    const { title, warning, loses, note, word } = RESETS[reset];
    openDialog({
      title,
      body: html`
        <div class="notice danger"><strong>${warning}</strong><ul>${loses.map((what) => html`<li>${what}</li>`)}</ul></div>
        <p class="hint">${note}</p>
        <label class="field"><span>Type <code>${word}</code> to confirm</span>
          <input
            class="input" id="reset-word" placeholder="${word}" autocomplete="off" spellcheck="false"
            data-input="watchResetWord" data-input-a0="@t" data-input-a1="s:${reset}"
            data-keydown="executeReset" data-key="Enter" data-keydown-a0="s:${reset}"
          ></label>`,
      footer: html`<button class="button" data-click="closeDialog">Cancel</button>
        <button class="button danger" id="reset-now" data-click="executeReset" data-a0="s:${reset}" disabled>${title}</button>`,
    });
  },

  watchResetWord(field: HTMLInputElement, reset: Reset) {
    // Runs on each input, so the button locks again when the word is changed after it was right.
    buttonOf(topDialog()!.element).disabled = !isTyped(field, reset);
  },

  async executeReset(reset: Reset) {
    const dialog = topDialog()!;
    const button = buttonOf(dialog.element);
    // Enter gets here even while the word is incomplete, so the disabled button has to stop it.
    // The same check stops a second start once the work has begun. Only a full reset asks whether
    // the film may be left, and only after the word is right.
    if (button.disabled || (reset === 'fullReset' && !(await mayLeaveFilm()))) return;
    button.disabled = true;
    button.textContent = 'WORKING…';
    const answer = await answering(() => run(reset));
    dialog.close();
    if (!answer.ok) toast(`FAILED: ${answer.error}`);
    else if (reset === 'fullReset') toast('✓ RESET COMPLETE — RESTARTING…', RESTART_NOTICE_MS);
    else toast('✓ API KEYS CLEARED');
    // The pills are brought up to date after a failed clearing too.
    if (reset === 'clearApiKeys') await updateKeyPills();
  },
});
