import { html } from '../../../../core/escape.ts';
import { SHOT_TEMPLATES, type ShotTemplate } from '../../../../film/shots/shotTemplates.ts';
import { boardShots, shotPlaces } from '../../../../project/boardOrder.ts';
import { codesApart } from '../../../../project/codesApart.ts';
import { newShot } from '../../../../project/newShot.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { cardOf, reveal } from '../drawing/index.ts';
import { edit } from '../edit.ts';
import { findLayer, nameOfLayer } from '../lookups.ts';
import { board, openProject } from '../state.ts';

type Target = { layerId: string };

/** The layer of the first selected shot, else the first of the board. */
function usualLayer(): string | undefined {
  const { acts } = openProject();
  const [selected] = board.selection;
  const place = shotPlaces({ acts }).find(({ shot }) => shot.id === selected);
  return (place?.layer ?? acts.flatMap(({ layers }) => layers)[0])?.id;
}

const row = ({ id, name, desc, shots }: ShotTemplate) => html`
  <button class="shot-template" data-click="pickShotTemplate" data-a0="s:${id}">
    <span>
      <strong>${name}</strong>
      <small>${desc}</small>
      <span class="template-shots">${shots.map(({ cameraType }) => html`<b>${cameraType || '·'}</b>`)}</span>
    </span>
    <span class="template-count"><strong>${shots.length}</strong><small>SHOTS</small></span>
  </button>`;

export function openShotTemplatesModal(layerId = usualLayer()): void {
  if (!layerId) return toast('Create an act + layer first');
  const layer = findLayer(layerId);
  if (!layer) return toast('Layer not found');
  openDialog<Target>({
    title: 'INSERT SHOT TEMPLATE',
    body: html`
      <p>Inserting into <b>${nameOfLayer(layer)}</b>. Existing shots in the layer stay where they are — new ones are
        appended at the end.</p>
      ${SHOT_TEMPLATES.map(row)}`,
    footer: html`<button class="button" data-click="closeDialog">Cancel</button>`,
    data: { layerId },
  });
}

function pickShotTemplate(templateId: string): void {
  const template = SHOT_TEMPLATES.find(({ id }) => id === templateId);
  const dialog = topDialog<Target>();
  const layer = findLayer(dialog?.data.layerId ?? '');
  if (!template || !layer) return;
  const { name } = template;
  const shots = template.shots.map((shot) => newShot({ ...shot, model: '—', status: 'missing' }));
  codesApart(shots, boardShots(openProject()));
  edit(`Insert ${shots.length}-shot template "${name}"`, () => {
    layer.shots.push(...shots);
    openProject().acts.find(({ layers }) => layers.includes(layer))!.collapsed = false;
  });
  dialog?.close();
  reveal(cardOf(shots[0]!.id));
  toast(`✓ Added ${shots.length} shots from "${name}" to ${nameOfLayer(layer)}`);
}

publish({ openShotTemplatesModal, pickShotTemplate });
