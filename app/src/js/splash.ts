/*
 * Shows the splash page until a click, a key or the timer moves on to the login page, whichever
 * comes first. The version is added to the page separately and may fail silently.
 */
import './common/window.ts';
import { api } from './common/api.ts';
import { byId } from './common/elements.ts';

const AUTO_MS = 5000;
const EXIT_MS = 250;

let leaving = false;

function advance(): void {
  // Later clicks, keys and the timer still call this, and must not navigate a second time.
  if (leaving) return;
  leaving = true;
  document.body.classList.add('exiting');
  // Gives the page a quarter of a second in its exiting look before it is replaced.
  setTimeout(() => void api.navigate('login'), EXIT_MS);
}

document.addEventListener('click', advance);
document.addEventListener('keydown', advance);
setTimeout(advance, AUTO_MS);

const meta = byId('meta');
api.getAppVersion().then(
  (version) => version && (meta.textContent = `VERSION ${version}  ·  ${meta.textContent}`),
  () => undefined,
);
