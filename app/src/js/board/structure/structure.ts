import { uid } from '../../../../core/ids.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { repairAnchors } from '../../../../project/film-order.ts';
import { USUAL_COLOUR } from '../../../../project/records.ts';
import { closeDialog, openDialog } from '../../common/dialog.ts';
import { byId } from '../../common/elements.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';
import { holdStill, render, reveal } from '../drawing/index.ts';
import { edit } from '../edit.ts';
import { findAct, findLayer } from '../lookups.ts';
import { save } from '../persistence/index.ts';
import { openProject, type BoardAct, type BoardLayer } from '../state.ts';

/** The film's own data, its acts and their layers. */

const UNASKED_KEY = 'zemro-skip-delete-act';

const textField = (id: string, label: string, value: string, limit?: number): Markup => html`
  <label class="field"><span>${label}</span>
    <input class="input" id="${id}" value="${value}" ${limit && html`maxlength="${limit}"`}
      data-keydown="pressMainButton" data-key="Enter" data-keydown-prevent></label>`;

type Field = HTMLInputElement | HTMLTextAreaElement;

/** What was changed in the open form; what was left alone may have been changed elsewhere meanwhile. */
function typedIn<Key extends string>(ids: Record<Key, string>): Partial<Record<Key, string>> {
  const fields = Object.entries<string>(ids).map(([key, id]) => [key, byId<Field>(id)] as const);
  const changed = fields.filter(([, { value, defaultValue }]) => value !== defaultValue);
  return Object.fromEntries(changed.map(([key, { value }]) => [key, value.trim()])) as Partial<Record<Key, string>>;
}

function openForm(title: string, fields: Markup, saves: string, id = ''): void {
  const { element } = openDialog({
    title,
    body: fields,
    footer: html`
      <button class="button" data-click="closeDialog">Cancel</button>
      <button class="button accent" data-saves data-click="${saves}" data-a0="s:${id}">Save</button>`,
  });
  // As the fields have it: they drop line breaks they can't show.
  for (const field of element.querySelectorAll<Field>('input, textarea')) field.defaultValue = field.value;
}

export function editProjectMeta(): void {
  const { name, subtitle, color, description } = openProject();
  openForm('Edit project', html`
    ${textField('pm-name', 'Name', name)}
    ${textField('pm-sub', 'Subtitle', subtitle)}
    ${textField('pm-color', 'Color (Hex)', color || USUAL_COLOUR)}
    <label class="field"><span>Description</span><textarea class="input" id="pm-desc" rows="4">${description}</textarea></label>`,
  'saveProjectMeta');
}

function saveProjectMeta(): void {
  const { name, color, ...words } = typedIn({ name: 'pm-name', subtitle: 'pm-sub', color: 'pm-color', description: 'pm-desc' });
  edit('Edit project meta', () =>
    Object.assign(openProject(), words, name && { name }, color !== undefined && { color: color || USUAL_COLOUR }),
  );
  closeDialog();
  // The film's entry in the library takes its name and colour from the file.
  void save(true);
}

const newAct = (): BoardAct => ({ id: uid(), title: 'NEW ACT', subtitle: '', collapsed: false, layers: [] });

export function addAct(): void {
  const act = newAct();
  edit('Add Act', () => openProject().acts.push(act));
  reveal(byId(`act-${act.id}`));
  toast('ACT ADDED');
}

/** How an act is looked at is no step to undo. */
export function toggleAct(actId: string): void {
  const act = findAct(actId);
  if (!act) return;
  act.collapsed = !act.collapsed;
  const { workspace } = openProject();
  const others = workspace.collapsedActs.filter((id) => id !== actId);
  openProject().workspace = { ...workspace, collapsedActs: act.collapsed ? [...others, actId] : others };
  void save();
  // Its header may be held at the top of a long act, and stays under the pointer.
  holdStill(() => byId(`act-${actId}`).firstElementChild, render);
}

export function editActMeta(actId: string): void {
  const act = findAct(actId);
  if (!act) return;
  openForm('Act edit', html`${textField('em-title', 'Titel', act.title)}${textField('em-sub', 'Subtitle', act.subtitle)}`, 'saveActMeta', actId);
}

function saveActMeta(actId: string): void {
  const act = findAct(actId);
  if (!act) return;
  edit('Edit act', () => {
    Object.assign(act, typedIn({ title: 'em-title', subtitle: 'em-sub' }));
    act.title ||= `ACT ${openProject().acts.indexOf(act) + 1}`;
  });
  closeDialog();
}

export async function deleteAct(actId: string): Promise<void> {
  const isSure = await ask({
    title: 'Delete ACT?',
    message: 'All layers and shots in this ACT will be deleted. You can still undo this afterwards (Ctrl+Z).',
    yes: 'Delete',
    danger: true,
    skipKey: UNASKED_KEY,
  });
  if (!isSure) return;
  const project = openProject();
  edit('Delete Act', () => (project.acts = project.acts.filter(({ id }) => id !== actId)));
  toast('ACT DELETED');
}

const freeLetter = ({ layers }: BoardAct): string =>
  [...'ABCD'].find((letter) => layers.every(({ lt }) => lt !== letter)) ?? 'X';

export function newLayer(act: BoardAct): BoardLayer {
  const lt = freeLetter(act);
  return { id: uid(), lt, title: `LAYER ${lt}`, name: 'New Layer', note: '', shots: [] };
}

/** A layer for files that come into an act, or into a film without any. */
export function layerForFiles(actId: string): string {
  const act = findAct(actId) ?? newAct();
  const layer = newLayer(act);
  edit('Add Layer', () => {
    act.layers.push(layer);
    if (!findAct(act.id)) openProject().acts.push(act);
  });
  return layer.id;
}

export function addLayer(actId: string): void {
  const act = findAct(actId);
  if (!act) return;
  const layer = newLayer(act);
  edit('Add Layer', () => act.layers.push(layer));
  reveal(document.getElementById(`layer-${layer.id}`));
  toast('LAYER ADDED');
}

export function editLayerMeta(layerId: string): void {
  const layer = findLayer(layerId);
  if (!layer) return;
  openForm('Layer edit', html`
    ${textField('lm-lt', 'Layer ID (A/B/C/D)', layer.lt, 2)}
    ${textField('lm-title', 'Badge Label', layer.title)}
    ${textField('lm-name', 'Name', layer.name)}
    ${textField('lm-note', 'Notiz', layer.note)}`, 'saveLayerMeta', layerId);
}

function saveLayerMeta(layerId: string): void {
  const layer = findLayer(layerId);
  if (!layer) return;
  const { lt, ...words } = typedIn({ lt: 'lm-lt', title: 'lm-title', name: 'lm-name', note: 'lm-note' });
  edit('Edit layer', () => {
    Object.assign(layer, words, lt && { lt: lt.toUpperCase() });
    layer.title ||= `LAYER ${layer.lt}`;
  });
  closeDialog();
}

export async function deleteLayer(layerId: string): Promise<void> {
  if (!findLayer(layerId) || !(await ask({ title: 'Delete layer?', yes: 'Delete', danger: true }))) return;
  edit('Delete Layer', () => {
    const { acts } = openProject();
    for (const act of acts) act.layers = act.layers.filter(({ id }) => id !== layerId);
    repairAnchors(acts);
  });
  toast('LAYER DELETED');
}

publish({
  editProjectMeta, saveProjectMeta,
  addAct, toggleAct, editActMeta, saveActMeta, deleteAct,
  addLayer, editLayerMeta, saveLayerMeta, deleteLayer,
});
