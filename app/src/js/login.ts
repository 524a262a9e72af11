import './common/window.ts';
import { messageOf } from '../../core/answers.ts';
import { api } from './common/api.ts';

const NACH_DEM_ANMELDEN = 'projects';

const byId = <T extends HTMLElement>(id: string): T => document.getElementById(id) as T;
const error = byId('error');

const firstRun = await api.isFirstRun();
if (firstRun) byId('title').textContent = 'Create the first account';

byId('form').addEventListener('submit', (event) => {
  event.preventDefault();
  const name = byId<HTMLInputElement>('user').value.trim();
  const password = byId<HTMLInputElement>('password').value;
  const signIn = firstRun ? api.setupAdmin(name, password, '') : api.login(name, password);
  void signIn
    .then(async (answer) => (answer.ok ? await api.navigate(NACH_DEM_ANMELDEN) : answer))
    .then(
      (refused) => (error.textContent = refused?.error ?? ''),
      (failure: unknown) => (error.textContent = messageOf(failure)),
    );
});
