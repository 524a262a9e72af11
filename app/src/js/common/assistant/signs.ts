import { html, type Markup } from '../../../../core/escape.ts';
import type { IconName } from '../iconDrawings.ts';

/** The signs that the panel's words begin with, drawn like the studio's other icons: not every system has them. */
const SIGNS: Readonly<Record<string, IconName>> = Object.freeze({
  '🔧': 'wrench',
  '🤔': 'chat',
  '📊': 'info',
  '🎨': 'palette',
  '⏳': 'clock',
  '✅': 'check',
  '✋': 'x',
  '⏹': 'stop',
  '📋': 'doc',
  '🔍': 'search',
  '⚠️': 'warn',
  '↻': 'refresh',
});

/** Whoever copies the words still gets the sign. */
export function signed(words: string): Markup {
  const [sign = ''] = words.split(' ', 1);
  if (!Object.hasOwn(SIGNS, sign)) return html`${words}`;
  return html`<i class="agent-sign glyph i-${SIGNS[sign]}">${sign}</i>${words.slice(sign.length)}`;
}
