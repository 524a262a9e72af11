import { dialogueText, spokenIn, typedLine } from '../../../../film/speech/dialogue.ts';
import { partsOf } from '../../../../film/speech/speakers.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { openProject } from '../state.ts';
import type { ShotForm } from './shotForm.ts';

const field = (name: string): HTMLInputElement => byId(`sf-${name}`);
const valueOf = (name: string): string => field(name).value;

const isDialogue = (): boolean => field('vo-single').matches('[hidden]');

/** Who was in the shot stays in the order that pictures are sent in, and with them whom the film has no sheet of. */
function chosenCast({ characters }: ShotForm): string[] {
  const chips = [...field('chars').querySelectorAll<HTMLElement>('[data-char]')];
  const left = new Set(chips.filter((chip) => chip.ariaPressed !== 'true').map(({ dataset }) => dataset.char!));
  const all = new Set([...characters, ...chips.map(({ dataset }) => dataset.char!)]);
  return [...all].filter((id) => !left.has(id));
}

/** The open editor's fields as they stand; what it doesn't show is as it was. */
export const readForm = (opened: ShotForm): ShotForm => ({
  code: valueOf('code').trim(),
  type: valueOf('type'),
  status: valueOf('status'),
  title: valueOf('title'),
  desc: valueOf('desc'),
  blocking: document.getElementById('sf-blocking') ? valueOf('blocking') : opened.blocking,
  cameraType: valueOf('cameratype'),
  duration: valueOf('duration'),
  lockDur: field('lockdur').checked,
  spoken: isDialogue() ? { dialogue: valueOf('vodlg') } : { vo: valueOf('vo'), voSpeaker: valueOf('vospeaker') },
  audio: valueOf('audio'),
  notes: valueOf('notes'),
  insertAfter: document.getElementById('sf-insertafter') ? valueOf('insertafter') : opened.insertAfter,
  src: valueOf('src'),
  model: valueOf('model'),
  characters: chosenCast(opened),
});

export const toggleLabel = (dialogue: boolean): string =>
  dialogue ? 'Single line instead' : '+ Several speakers (dialogue)';

/** Switches between one spoken line and a dialogue; what was said goes along. */
function toggleVoDialogue(): void {
  const [line, speaker, dialogue] = [field('vo'), field('vospeaker'), field('vodlg')];
  const toDialogue = !isDialogue();
  if (toDialogue && !dialogue.value.trim() && line.value.trim()) {
    dialogue.value = `${dialogueText(partsOf(typedLine({ vo: line.value, voSpeaker: speaker.value }, openProject().characters)))}\n`;
  }
  if (!toDialogue && !line.value.trim()) {
    const { vo, voSpeaker } = spokenIn(dialogue.value);
    line.value = vo.replaceAll('\n', ' ');
    speaker.value = voSpeaker;
  }
  field('vo-single').hidden = toDialogue;
  field('vo-dialogue').hidden = !toDialogue;
  field('vo-toggle').textContent = toggleLabel(toDialogue);
  (toDialogue ? dialogue : line).focus();
}

const toggleShotChar = (_id: string, chip: Element): void =>
  chip.setAttribute('aria-pressed', String(chip.getAttribute('aria-pressed') !== 'true'));

publish({ toggleVoDialogue, toggleShotChar });
