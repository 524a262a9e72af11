import { html, type Markup } from '../../../../core/escape.ts';
import { USUAL_SECONDS } from '../../../../core/lengths.ts';
import { shotTypeOf } from '../../../../film/shots/shotChoices.ts';
import type { Shot } from '../../../../project/records.ts';
import { changesSince } from '../../common/changesSince.ts';
import { byId, showIn } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { keepingKeys } from '../../common/surfaces.ts';
import { toSrc } from '../media.ts';
import { shotLabel } from '../naming.ts';
import { openBig } from '../player.ts';
import { hasProject, S, shotIdx, type DeskShot } from '../state.ts';
import { numberText } from '../texts/index.ts';
import { isBusy, toast, whileBusy } from '../work.ts';
import { saveShotPatch } from '../writing/patches.ts';
import { cameraChips, chips, lightChip, textField } from './controls.ts';
import { followFilm, isEdited } from './following.ts';
import { openedSheet, openSheet, type Sheet } from './frame.ts';
import { movedLength } from './lengths.ts';

/** Text, length, state and cast of the selected shot. */

type Values = Pick<Shot, 'desc' | 'cameraType' | 'duration' | 'status' | 'characters'>;
type ShotData = Values & { readonly shotId: string; opened: Values };

const valuesOf = (shot: DeskShot): Values => ({
  desc: shot.desc.trim(),
  cameraType: shotTypeOf(shot),
  duration: shot.duration || USUAL_SECONDS,
  status: shot.status || 'wip',
  characters: [...shot.characters],
});

const picture = ({ src }: DeskShot): Markup => html`
  <p class="label">BILD</p>
  ${src
    ? html`<img class="sheet-picture" src="${toSrc(src)}" alt="" data-error="deskPictureMissing" data-a0="@t"><div class="chips"><button class="chip" data-click="sheetBig">GROSS ANSEHEN</button></div>`
    : html`<p class="sheet-picture">NOCH KEIN BILD</p>`}`;

const lengthWords = (duration: number): string => `${numberText(duration, 1)} SEK`;

const length = (duration: number): Markup => html`
  <div>
    <p class="label">LÄNGE</p>
    <div class="spinner">
      <button class="round" data-click="sheetDur" data-a0="n:-0.5" aria-label="−">−</button>
      <output id="sh-dur">${lengthWords(duration)}</output>
      <button class="round" data-click="sheetDur" data-a0="n:0.5" aria-label="+">+</button>
    </div>
  </div>`;

const STATES = [
  { value: 'wip', text: 'ENTWURF' },
  { value: 'locked', text: 'FEST' },
];

const state = (status: string): Markup => html`
  <div><p class="label">ZUSTAND</p>${chips('sh-st', STATES, (value) => (value === 'locked') === (status === 'locked'), 'sheetStatus')}</div>`;

function cast(chosen: readonly string[]): Markup {
  const people = S.characters.map(({ id, name }) => ({ value: id, text: name || '?', isNamed: true }));
  return html`
    <p class="label">WER IST DRIN</p>
    ${people.length ? chips('sh-chars', people, (id) => chosen.includes(id), 'sheetChar') : html`<p class="note">NOCH KEINE FIGUREN ANGELEGT</p>`}`;
}

const title = (shotId: string): Markup => html`<span translate="no">${shotLabel(shotIdx(shotId))}</span>`;

/** All but the text. A click lights its chip by itself. */
function draw({ element, data }: Sheet<ShotData>, shot: DeskShot): void {
  const [still, facts] = ['.shot-still', '.shot-facts'].map((part) => element.querySelector(part)!);
  showIn(byId('sheet-title'), title(data.shotId));
  keepingKeys(() => {
    showIn(still!, picture(shot));
    showIn(facts!, html`
      ${cameraChips(data.cameraType)}
      <div class="pair">${length(data.duration)}${state(data.status)}</div>
      ${cast(data.characters)}`);
  });
}

/** The sheet of a new shot begins in its text; elsewhere keys are the desk's. */
function openShotSheet(isNew = false): void {
  if (!hasProject()) return toast('Erst einen Film öffnen.');
  const shot = S.shots[S.sel];
  if (!shot) return toast('Kein Shot gewählt.');
  const values = valuesOf(shot);
  const sheet = openSheet<ShotData>({
    title: title(shot.id),
    meta: 'SHOT-BLATT',
    isMirrored: true,
    body: [
      html`<div class="shot-still"></div>`,
      html`${textField('desc', 'WAS PASSIERT', 5)}<div class="shot-facts"></div>`,
    ],
    keys: [
      { label: 'ABBRECHEN', icon: 'x', act: 'closeSheet', tip: 'Ohne Änderung zurück (Esc)' },
      { label: 'SICHERN', icon: 'check', act: 'saveShotSheet', hot: true, tip: 'Änderungen in den Film schreiben' },
    ],
    fields: { desc: values.desc },
    data: { ...values, shotId: shot.id, opened: valuesOf(shot) },
    isUnsaved: isEdited,
  });
  draw(sheet, shot);
  if (isNew) byId('sh-desc').focus();
  followFilm<Values>(sheet, valuesOf, (now) => draw(sheet, now));
}

const opened = () => openedSheet<ShotData>();

async function saveShotSheet(): Promise<void> {
  const sheet = opened();
  if (!sheet) return;
  if (isBusy()) return;
  const { shotId, opened: before, desc, cameraType, duration, status, characters } = sheet.data;
  const { characters: chosen, duration: chosenSeconds, ...changes } = changesSince(before, { desc: desc.trim(), cameraType, duration, status, characters });
  const patch = { ...changes, ...(chosenSeconds !== undefined && { chosenSeconds }), ...(chosen && { characters: { before: before.characters, chosen } }) };
  const isSaved = await whileBusy('Speichere …', () => saveShotPatch(shotId, patch));
  if (!isSaved) return;
  sheet.close();
  toast('Gesichert.');
}

publish({
  openShotSheet,
  saveShotSheet,
  sheetDur(by: number) {
    const { data } = opened()!;
    data.duration = movedLength(data.duration, by);
    byId('sh-dur').textContent = lengthWords(data.duration);
  },
  sheetStatus(status: string) {
    opened()!.data.status = status;
    lightChip('sh-st', status);
  },
  sheetChar(id: string, chip: HTMLElement) {
    const { data } = opened()!;
    const isIn = data.characters.includes(id);
    data.characters = isIn ? data.characters.filter((one) => one !== id) : [...data.characters, id];
    chip.setAttribute('aria-pressed', String(!isIn));
  },
  sheetBig: () => openBig(shotIdx(opened()!.data.shotId), 'still'),
});
