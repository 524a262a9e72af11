/*
 * Shows the form for a new or an existing member of the cast and saves what was typed. editChar
 * opens the dialog at once and fills in the voices when they have arrived; until then the dialog's
 * data remembers the stored voice. saveCharFromEditor reads the form with the same typedIn that
 * took the first reading, and sends only the differences for somebody who exists, or everything
 * for somebody new. The saving itself goes through changeCast.
 */
import { someOf } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { hasOwnPhoto } from '../../../../film/cast/sheetPictures.ts';
import type { Character } from '../../../../project/records.ts';
import type { VoiceListEntry } from '../../../../providers/types.ts';
import { USUAL_COLOUR } from '../../../../project/records.ts';
import { api } from '../../common/api.ts';
import { changesSince } from '../../common/changesSince.ts';
import { openDialog, topDialog, type Dialog } from '../../common/dialog.ts';
import { ic } from '../../common/icons.ts';
import { publish } from '../../common/operations.ts';
import { option } from '../../common/options.ts';
import { toast } from '../../common/toast.ts';
import { working } from '../../common/working.ts';
import { openProject } from '../state.ts';
import { knownVoices, loadVoices, voiceLabel } from '../voices.ts';
import { changeCast } from './changing.ts';
import { revealPerson } from './library.ts';

/** Words about somebody of the cast: what every prompt says of them, and who speaks for them. */

type Typed = Required<Omit<Character, 'id' | 'references'>>;
/**
 * `opened` is the form as first read, and is set only for somebody who exists. `voiceId` is the
 * stored choice, which counts until `hasVoices` says that the list offers real ones.
 */
type Edited = { id?: string; opened?: Typed; voiceId: string | null; hasVoices: boolean };

/**
 * The blank start for a new character. It has no id, and its empty `references` give the form the
 * wording for somebody without photos.
 */
const NOBODY: Omit<Character, 'id'> = { name: '', description: '', color: USUAL_COLOUR, references: [], lora: null };

function voiceOptions(offered: readonly VoiceListEntry[], chosen: string): Markup {
  // A stored voice that is not on offer gets an option of its own. Without it the list would stand
  // on another entry, and saving would silently change the voice. An empty list is no proof that
  // the voice is unknown, so then nothing is added.
  const isUnknown = chosen && offered.length && !offered.some(({ voice_id }) => voice_id === chosen);
  return html`
    ${option('', '— Use narrator / auto —', chosen)}
    ${isUnknown && option(chosen, 'The voice chosen before, which this account does not have', chosen)}
    ${offered.map((voice) => option(voice.voice_id, voiceLabel(voice), chosen))}`;
}

/**
 * Undefined and empty mean different things here: without `offered` the voices are still loading,
 * while an empty list means that loading brought none.
 */
function voiceField(chosen: string, offered?: readonly VoiceListEntry[]): Markup {
  const hint = offered?.length
    ? "This figure's dialogue uses this voice in the final cut (Editing → AI Voices)."
    : 'No voices loaded — set your ElevenLabs key in Settings first.';
  return html`
    <select class="input" id="ce-voice">${voiceOptions(offered ?? [], chosen)}</select>
    <small class="hint">${offered ? hint : 'Loading the voices…'}</small>`;
}

const EXAMPLE = 'Example: "6\'2 male, black armored suit with cyan LEDs, ONI demon mask with horizontal eye-slits, dreadlocks"';

/** A model that sees somebody's photos follows those. */
const hintFor = ({ references }: typeof NOBODY): string =>
  references.length
    ? `Stills follow the photos before this text. For other clothes, say so in the words of the shots${hasOwnPhoto(references) ? '' : ', or make a new sheet'}.`
    : EXAMPLE;

/**
 * The ids starting with "ce-" are what typedIn looks for, and `ce-voices` is the box that editChar
 * refills. HTML drops a line break right after the opening textarea tag, so one is put there on
 * purpose: a description that begins with an empty line keeps it.
 */
const form = (person: typeof NOBODY): Markup => html`
  <div class="fields">
    <label class="field"><span>Name</span><input class="input" id="ce-name" value="${person.name}" autofocus></label>
    <label class="field"><span>Color (Chip)</span><input class="input" id="ce-color" value="${person.color}" spellcheck="false"></label>
  </div>
  <label class="field">
    <span>Visual Description${!person.references.length && ' (is embedded in every prompt)'}</span>
    <textarea class="input" id="ce-desc" rows="6">${'\n'}${person.description}</textarea>
    <small class="hint">${hintFor(person)}</small>
  </label>
  <label class="field">
    <span>LoRA-ID (optional, for FLUX-LoRA — leave empty if not trained)</span>
    <input class="input" id="ce-lora" value="${person.lora}" placeholder="studio/mara-vell-lora" spellcheck="false">
  </label>
  <div class="field">
    <label class="label" for="ce-voice">${ic('mic')} ElevenLabs Voice (for AI dialogue)</label>
    <div class="field" id="ce-voices">${voiceField(person.voiceId ?? '')}</div>
  </div>`;

/**
 * Trims each field and puts the stored form in place of an empty one: no colour becomes
 * USUAL_COLOUR, no LoRA becomes null. Both readings of the form pass through here, so they can be
 * compared field by field.
 */
function typedIn({ element, data: { id, voiceId, hasVoices } }: Dialog<Edited>): Typed {
  const valueOf = (name: string): string => element.querySelector<HTMLInputElement>(`#ce-${name}`)!.value.trim();
  return {
    // Without a new one, somebody keeps their name.
    name: valueOf('name') || (id ? '' : 'Character'),
    description: valueOf('desc'),
    color: valueOf('color') || USUAL_COLOUR,
    lora: valueOf('lora') || null,
    // Without a list, nobody has chosen.
    voiceId: hasVoices ? valueOf('voice') || null : voiceId,
  };
}

async function editChar(id?: string): Promise<void> {
  // An id that is no longer in the cast opens nothing.
  const character = id ? openProject().characters.find((one) => one.id === id) : NOBODY;
  if (!character) return;
  const { name, voiceId = null } = character;
  const dialog = openDialog<Edited>({
    title: id ? `EDIT — ${name}` : 'NEW CHARACTER',
    body: form(character),
    footer: html`
      <button class="button" data-click="closeDialog">← Back</button>
      <button class="button accent" data-saves data-click="saveCharFromEditor" data-a0="@t">SAVE</button>`,
    data: { id, voiceId, hasVoices: false },
  });
  // Read from the form and not from the record, so that trimming and defaults alone never look
  // like a change. It has to happen before the wait for the voices, or words typed meanwhile would
  // count as the old state and not be saved.
  if (id) dialog.data.opened = typedIn(dialog);
  await loadVoices();
  const offered = knownVoices();
  // Only the voice box is replaced, so what was typed elsewhere during the loading stays.
  dialog.element.querySelector('#ce-voices')!.innerHTML = String(voiceField(voiceId ?? '', offered));
  // From here on typedIn believes the list. If no voices came, the stored voice is kept instead of
  // being read as "none".
  dialog.data.hasVoices = offered.length > 0;
}

async function saveCharFromEditor(button: HTMLButtonElement): Promise<void> {
  const dialog = topDialog<Edited>()!;
  const { id, opened } = dialog.data;
  const typed = typedIn(dialog);
  // The rest may be newer in the film by now.
  const wish = opened ? { id, ...changesSince(opened, typed) } : typed;
  const saved = await working(button, 'SAVING…', changeCast(() => api.saveCharacter(wish), { action: `${id ? 'Edit' : 'Add'} character`, failed: 'save failed' }));
  // changeCast has told the reason by now. The dialog stays open with all that was typed, ready
  // for another try.
  if (!saved) return;
  dialog.close();
  // The id comes from the answer, as somebody new had none before.
  revealPerson(saved.id);
  toast('CHARACTER SAVED');
  // The save has succeeded whatever these say. They name places where the old wording remains, and
  // each gets its own message.
  const { promptsWithOldName: outdated, linesWithOldName: spoken, bibleStillSays: stale } = saved;
  if (outdated) toast(`⚠ These shots’ texts still have the old name: ${someOf(outdated)}. Put the new one there, or their pictures may show two people.`);
  if (spoken) toast(`⚠ The old name is still spoken in: ${someOf(spoken)}. Change these lines, and record them anew.`);
  if (stale) toast(`⚠ The continuity bible still says “${stale}”. Shots on which nobody is tagged follow that.`);
}

publish({ editChar, saveCharFromEditor });
