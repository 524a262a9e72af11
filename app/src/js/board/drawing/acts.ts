import { html } from '../../../../core/escape.ts';
import type { BoardAct, BoardLayer } from '../state.ts';
import { cardKey, renderCard } from './card.ts';
import type { Piece } from './pieces.ts';

/** The accent of an act follows its place in the film. */
export const ACT_PALETTE: readonly string[] = Object.freeze([
  '#4F8FFF', '#00C2A8', '#7C6BFF', '#E0729A', '#E0A33E', '#6FB84A', '#C77DFF', '#3FB6D8',
]);

export const renderAct = (act: BoardAct, index: number): Piece => ({
  key: `act ${act.id}`,
  markup: html`<section class="act" id="act-${act.id}" style="--act-c:${ACT_PALETTE[index % ACT_PALETTE.length]}">
    <header class="act-header"><h2>${act.title}</h2></header>
    <div class="act-layers"></div>
  </section>`.toString(),
  parts: act.collapsed ? [] : act.layers.map(renderLayer),
});

const renderLayer = (layer: BoardLayer): Piece => ({
  key: `layer ${layer.id}`,
  markup: html`<section class="layer layer-${layer.lt || 'A'}" id="layer-${layer.id}">
    <header class="layer-header"><h3>${layer.title} ${layer.name}</h3></header>
    <div class="shots" id="sw-${layer.id}"></div>
  </section>`.toString(),
  parts: layer.shots.map((shot) => ({ key: cardKey(shot.id), markup: renderCard(shot) })),
});
