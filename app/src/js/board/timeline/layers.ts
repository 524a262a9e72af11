import { count } from '../../../../core/count.ts';
import { html, type Markup } from '../../../../core/escape.ts';
import { openDialog, topDialog } from '../../common/dialog.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { layerInventory } from '../finalCut/shots.ts';
import { openProject } from '../state.ts';
import { storedEdit } from './desk.ts';
import { layersInCut } from './model/storyboard.ts';

/** Which layers of the storyboard are cut: the question before the desk opens. */

type Question = { answer(layers: ReadonlySet<string>): void };

const ticks = (element: HTMLElement): HTMLInputElement[] => [...element.querySelectorAll<HTMLInputElement>('.tl-layers input')];

const form = (chosen: ReadonlySet<string>): Markup => html`
  <div class="with-button">
    <small class="hint">Inserts lie above the shots they belong to. A layer that is left out takes its clips off the timeline.</small>
    <button class="link" data-click="tlTickLayers" data-a0="b:true">all</button>
    <button class="link" data-click="tlTickLayers" data-a0="b:false">none</button>
  </div>
  <div class="tl-layers">${layerInventory(openProject().acts).map(({ title, layers }) => html`
    <fieldset><legend class="label">${title}</legend>
      ${layers.map(({ key, name, count: shots }) => html`<label class="tick">
        <input type="checkbox" value="${key}" ${chosen.has(key) && html`checked`}><span>${name} <small>${count(shots, 'shot')}</small></span></label>`)}
    </fieldset>`)}</div>`;

/** Answers nothing when the user thinks better of it; a single layer is no question. */
export function askLayers(): Promise<ReadonlySet<string> | undefined> {
  const { acts } = openProject();
  const all = layerInventory(acts).flatMap(({ layers }) => layers.map(({ key }) => key));
  if (all.length < 2) return Promise.resolve(new Set(all));
  return new Promise((resolve) => {
    openDialog<Question>({
      title: 'WHICH LAYERS GO INTO THE CUT?',
      body: form(layersInCut(acts, storedEdit())),
      footer: html`<button class="button" data-click="closeDialog">Cancel</button>
        <button class="button accent" data-click="tlTakeLayers" autofocus>Open timeline</button>`,
      data: { answer: resolve },
      onClose: () => resolve(undefined),
    });
  });
}

publish({
  tlTickLayers(isTicked: boolean) {
    for (const tick of ticks(topDialog()!.element)) tick.checked = isTicked;
  },
  tlTakeLayers() {
    const dialog = topDialog<Question>()!;
    const layers = ticks(dialog.element).flatMap(({ checked, value }) => (checked ? [value] : []));
    if (!layers.length) return toast('Tick at least one layer');
    dialog.data.answer(new Set(layers));
    dialog.close();
  },
});
