import { html } from '../../../../core/escape.ts';
import type { BoardShot } from '../state.ts';
import { badgeTextFor } from './numbering.ts';

export const cardKey = (shotId: string): string => `card ${shotId}`;

export const renderCard = (shot: BoardShot): string =>
  html`<article class="card t-${shot.type}" data-sid="${shot.id}">
    <span class="badge">${badgeTextFor(shot).short}</span>
    <p class="card-heading">${shot.title || shot.desc}</p>
  </article>`.toString();
