/*
 * Lets Claude write a director prompt from a short description of a style. openPromptGenerator
 * shows the form, and runPromptGenerator checks the description, sends it with the chosen model
 * and passes the result to the preset editor. Nothing is stored on the way: the user still has to
 * save in that editor. A failure leaves the form open with the reason below it.
 */
import { MODELS, type ClaudeKey } from '../../../llm/claudeModels.ts';
import { answering } from '../../../core/answers.ts';
import { html } from '../../../core/escape.ts';
import { textOrEmpty } from '../../../core/values.ts';
import { api } from '../common/api.ts';
import { openDialog, topDialog } from '../common/dialog.ts';
import { publish } from '../common/operations.ts';
import { options, picker } from '../common/options.ts';
import { toast } from '../common/toast.ts';
import { openPresetEditor } from './presets.ts';
import { line } from './section.ts';

const SHORTEST_STYLE = 10;
const OFFERED: readonly ClaudeKey[] = ['claude-sonnet-5-5', 'claude-opus-5-5', 'claude-sonnet-4-6', 'claude-opus-5', 'claude-opus-4-7'];

const FOOTER = html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" data-click="runPromptGenerator">GENERATE</button>`;

/**
 * Cancel still works during the request, while the other button has no operation and is disabled,
 * so a second request can't be started from it.
 */
const AT_WORK = html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" disabled>GENERATING…</button>`;

publish({
  openPromptGenerator: () =>
    void openDialog({
      title: 'GENERATE PROMPT WITH AI',
      body: html`
        ${line('Describe the director style you want. Claude builds a full system prompt with persona, rules, and output schema.')}
        ${line('For example: “Quiet kitchen-sink drama, long takes, window light” or “Heist comedy, snap zooms, bold colours”.')}
        <label class="field"><span>Style Description</span>
          <textarea class="input" id="style" rows="6" placeholder="e.g. Cyberpunk noir with neon, rain-soaked streets, detective story, eye-level..."></textarea></label>
        ${picker('style-model', 'Model (Sonnet is fine in most cases)', options(OFFERED.map((key) => [key, MODELS[key].label])))}
        <p class="notice" id="style-status" role="status" hidden></p>`,
      footer: FOOTER,
    }),

  async runPromptGenerator() {
    const dialog = topDialog()!;
    // Looks inside the dialog held since the start, not in whichever one is on top later.
    const find = <E extends HTMLElement>(id: string): E => dialog.element.querySelector<E>(`#${id}`)!;
    const style = find<HTMLTextAreaElement>('style').value.trim();
    // Counted after trimming: "film noir" has 9 characters and is refused, "film noir!" has 10 and
    // goes through.
    if (style.length < SHORTEST_STYLE) return toast('DESCRIPTION TOO SHORT');
    const status = find('style-status');
    const tell = (message: string, look = ''): void => {
      status.hidden = false;
      status.className = `notice ${look}`;
      status.textContent = message;
      status.scrollIntoView({ block: 'nearest' });
    };
    // Only the footer is replaced. The fields have to stay, since the model is read from its
    // picker after this.
    dialog.update({ footer: AT_WORK });
    tell('Claude is thinking...');
    const answer = await answering(() => api.generatePrompt(style, find<HTMLSelectElement>('style-model').value));
    if (!answer.ok) {
      // Brings the GENERATE button back, so the user can try again with the same description.
      dialog.update({ footer: FOOTER });
      return tell(`✕ ${answer.error}`, 'danger');
    }
    // Also when the dialog was closed meanwhile: the answer is paid for.
    dialog.close();
    const { name, color, description, systemPrompt } = answer.preset;
    // No id is passed, so saving creates a new preset. The fields come from a model's reply, hence
    // textOrEmpty on each before they fill the form.
    openPresetEditor({
      name: textOrEmpty(name),
      color: textOrEmpty(color),
      description: textOrEmpty(description),
      systemPrompt: textOrEmpty(systemPrompt),
    });
  },
});
