const FLASH_MS = 1500;
const REFRESH_MS = 30_000;

let savedAt = 0;

const timeOfDay = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });

function fmtSaveTime(time: number): string {
  const seconds = (Date.now() - time) / 1000;
  if (seconds < 5) return 'just now';
  if (seconds < 60) return `${Math.floor(seconds)}s ago`;
  return seconds < 3600 ? `${Math.floor(seconds / 60)}m ago` : timeOfDay.format(time);
}

function show(state: string, text: string): void {
  const indicator = document.getElementById('save-indicator');
  if (!indicator) return;
  indicator.dataset.state = state;
  indicator.textContent = text;
}

const showAge = (from: string): void => {
  if (document.getElementById('save-indicator')?.dataset.state === from) {
    show('saved-idle', `✓ Saved ${fmtSaveTime(savedAt)}`);
  }
};

/** Any other word than the four clears the indicator. */
export function setSaveStatus(state: string): void {
  const indicator = document.getElementById('save-indicator');
  if (indicator) indicator.className = `save-indicator ${state}`;
  if (state === 'saving') show('saving', '◌ Saving…');
  else if (state === 'waiting') show('waiting', '◌ Saving… the drive does not answer');
  else if (state === 'error') show('error', '✕ Save error');
  else if (state === 'saved') {
    savedAt = Date.now();
    show('saved-flash', '✓ Saved just now');
    setTimeout(showAge, FLASH_MS, 'saved-flash');
  } else show('', '');
}

setInterval(showAge, REFRESH_MS, 'saved-idle');
