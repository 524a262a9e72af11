/*
 * Gives the panel's inner markup as one piece: head with model picker, the log with its greeting,
 * the template chips and the field with its buttons. Options and chips are drawn from the model
 * and template tables in the order of their entries, so a new entry there needs no change here.
 * Clicks and changes name their operation in data attributes, and these names must match what the
 * assistant's modules publish.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import { ic } from '../icons.ts';
import { AGENT_MODELS } from './models.ts';
import { signed } from './signs.ts';
import { AGENT_TEMPLATES } from './templates.ts';

const PICKER =
  'Which model drives the agent. GPT models need the OpenAI key, Claude models the Anthropic key (Settings → API Keys).';
const PLACEHOLDER = 'Schreib dem Agenten – oder zieh ein Referenzbild hier rein … (Enter = senden · Shift+Enter = neue Zeile)';

/**
 * The ids are what the other modules look up, so the markup has to be in the page before they do:
 * the panel inserts it first and only then sets the picker and fetches the field. The greeting has
 * an id of its own because it is removed when a history with rows arrives. The microphone's first
 * icon and tip equal the idle look that dictation restores later.
 */
export const agentMarkup = (): Markup => html`
  <header class="agent-head">
    <h2>${ic('robot')}ZEMRO Agent</h2>
    <select class="input" id="agent-model" aria-label="Model" data-tip="${PICKER}" data-change="agentSetModel" data-a0="@tv">
      ${Object.entries(AGENT_MODELS).map(([key, name]) => html`<option value="${key}">${name}</option>`)}
    </select>
    <button class="button quiet icon agent-reset" data-click="agentReset" aria-label="New session"
      data-tip="New session — clear the transcript and the spend counter">${ic('trash')}</button>
    <button class="button quiet agent-stop" data-click="agentStop" data-tip="Stop the agent">${signed('⏹ Stop')}</button>
    <button class="button quiet icon agent-x" data-click="closeAgent" aria-label="Close" data-tip="Close (Esc)">✕</button>
  </header>
  <p id="agent-film"></p>
  <div id="agent-log" role="log" tabindex="0" aria-label="Conversation">
    <div class="agent-msg agent-assistant" id="agent-greeting">Hi! I am the ZEMRO agent. New film? Press <b>${signed(AGENT_TEMPLATES.intake.label)}</b> and I will ask you the few things I need — one message, one list. Already going? Just tell me what you want, or press <b>${signed(AGENT_TEMPLATES.analyze.label)}</b>.</div>
  </div>
  <div class="agent-chips">
    ${Object.entries(AGENT_TEMPLATES).map(([key, { label }]) => html`<button data-click="agentPickTemplate" data-a0="s:${key}">${signed(label)}</button>`)}
  </div>
  <div class="agent-compose">
    <ul id="agent-atts" hidden></ul>
    <textarea id="agent-input" rows="2" placeholder="${PLACEHOLDER}" aria-label="Message"></textarea>
    <input type="file" id="agent-file" accept="image/*" multiple hidden>
    <button class="button quiet icon" id="agent-attach" data-click="agentAttachPick" aria-label="Add reference pictures"
      data-tip="Add reference pictures">${ic('image')}</button>
    <button class="button quiet icon" id="agent-mic" data-click="agentMicToggle" aria-label="Dictate (microphone)"
      data-tip="Dictate (microphone)">${ic('mic')}</button>
    <button class="button accent agent-send" data-click="agentSend">Send</button>
  </div>`;
