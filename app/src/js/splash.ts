import './common/window.ts';
import { api } from './common/api.ts';

const AUTO_MS = 5000;
let leaving = false;

function advance(): void {
  if (leaving) return;
  leaving = true;
  void api.navigate('login');
}

const meta = document.getElementById('meta')!;
api.getAppVersion().then(
  (version) => version && (meta.textContent = `VERSION ${version}  ·  ${meta.textContent}`),
  () => undefined,
);
document.addEventListener('click', advance);
document.addEventListener('keydown', advance);
setTimeout(advance, AUTO_MS);
