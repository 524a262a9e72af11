const LOWEST = -3;
const HIGHEST = 5;

/** Half a step more or less, held to one decimal place and to the ends of the scale. */
export const nextZoom = (level: number, step: number): number =>
  Math.min(HIGHEST, Math.max(LOWEST, Math.round((level + step) * 10) / 10));

/** What a press with Ctrl or Command does to the zoom level: a step, 0 for a reset, null for nothing. */
export function zoomStep({ key, code, shiftKey }: Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>): number | null {
  if (key === '+' || key === '=' || code === 'NumpadAdd') return 0.5;
  if (key === '-' || code === 'NumpadSubtract') return -0.5;
  return (key === '0' || code === 'Numpad0') && !shiftKey ? 0 : null;
}

/** Pointer positions and measured boxes, as lengths that a style of the zoomed page takes. */
export const inStyle = (pixels: number): string => `${pixels / document.documentElement.currentCSSZoom}px`;
