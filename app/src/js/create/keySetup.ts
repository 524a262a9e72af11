/*
 * Lets the user enter the key of one provider, tests it, stores it and loads the models that it
 * gives access to. The sheet keeps the typed text in its data; setupTest reads it from there and
 * passes it to storeKey. The order is fixed: test, save, load models, then draw the sheet again
 * with the new state. Each stage can fail with its own message, and a later one runs only if those
 * before it succeeded.
 */
import { answering } from '../../../core/answers.ts';
import { html } from '../../../core/escape.ts';
import type { KeyTest } from '../../../providers/types.ts';
import { api } from '../common/api.ts';
import { hasKeyFor, type Feature } from '../common/neededKeys.ts';
import { publish } from '../common/operations.ts';
import { loadModels } from './models.ts';
import { openedSheet, openSheet } from './sheets/frame.ts';
import { S } from './state.ts';
import { T } from './texts/index.ts';
import { isBusy, toast, whileBusy } from './work.ts';

/** The one key that the desk needs to make stills and clips. */

const PROVIDER = 'atlas';

/**
 * The name must match the input's name attribute in the sheet, and setupTest reads the key under
 * it.
 */
type KeyData = { key: string };

function openSetupSheet(): void {
  // Whoever has another service's key alone is sent here for clips.
  const { length } = S.models.filter(({ provider }) => provider === PROVIDER);
  // Whether the desk counts as connected is judged by the number of loaded models of this
  // provider, not by asking for a stored key. The field starts empty even when a key is stored.
  openSheet<KeyData>({
    title: 'EINRICHTUNG',
    meta: length ? 'BEREIT' : 'SCHRITT 1 VON 1',
    body: [html`
      <div class="centred">
        <h3>Ein Schlüssel, dann läuft es.</h3>
        <p class="note">ZEMRO erzeugt Bilder und Videos über deinen eigenen Anbieter-Zugang. Der Schlüssel bleibt verschlüsselt auf diesem Rechner.</p>
        <label class="label" for="su-key">ATLAS CLOUD · SCHLÜSSEL</label>
        <input class="input" id="su-key" name="key" type="password" placeholder="atlas-…" autocomplete="off" spellcheck="false"
          data-input="sheetField" data-a0="@t" data-keydown="setupTest" data-key="Enter">
        <p class="${length ? 'good' : 'note'}" role="status">${length ? `● VERBUNDEN · ${length} BILDMODELLE` : '○ NOCH KEIN SCHLÜSSEL HINTERLEGT'}</p>
        <p class="note"><span>Weitere Anbieter, Speicherorte und alles Übrige stehen in WORKSPACE unter</span> <b>Einstellungen</b>.</p>
      </div>`],
    keys: [
      { label: 'ZURÜCK', icon: 'chevron-left', act: 'closeSheet', tip: 'Zurück zum Pult (Esc)' },
      { label: 'PRÜFEN', icon: 'refresh', act: 'setupTest', hot: !length, tip: 'Schlüssel speichern und beim Anbieter nachfragen' },
      { label: 'EINSTELLUNGEN', icon: 'folder', act: 'toSettings', tip: 'Die vollen Einstellungen öffnen' },
    ],
    data: { key: '' },
  }).element.querySelector('input')!.focus();
}

/** A key that the service refuses never takes the place of a stored one. Answers what went wrong. */
async function storeKey(key: string): Promise<string> {
  // Testing hands over the key itself, so nothing has to be saved first. An empty text as the
  // result means success; setupTest relies on that.
  const tested = await answering<KeyTest>(() => api.testProviderKeyValue(PROVIDER, key));
  // Has to be checked before the general refusal: a service out of reach says nothing about the
  // key, so the user is told that it is not saved yet instead of that it is wrong.
  if (!tested.ok && 'isUnreached' in tested) return `Der Dienst wurde nicht erreicht, der Schlüssel ist noch nicht gesichert: ${tested.error}`;
  if (!tested.ok) return tested.error ? `Der Schlüssel wurde nicht angenommen: ${tested.error}` : 'Der Schlüssel wurde nicht angenommen.';
  const saved = await answering(() => api.saveProviderKey(PROVIDER, key));
  return saved.ok ? '' : T('Der Schlüssel ließ sich nicht speichern: ') + saved.error;
}

async function setupTest(): Promise<void> {
  const sheet = openedSheet<KeyData>();
  if (!sheet || isBusy()) return;
  // Spaces and line ends that came along with pasting are cut off before the key is tested and
  // saved.
  const key = sheet.data.key.trim();
  if (!key) return toast('Erst den Schlüssel einsetzen.');
  // Gives loadModels the form of an answer with ok, so that a failed load can be told apart from a
  // success below.
  const loading = async () => {
    await loadModels();
    return { ok: true as const };
  };
  const [problem, loaded] = await whileBusy('Speichere und prüfe den Schlüssel …', async () => {
    const problem = await storeKey(key);
    // loaded is undefined exactly when there is a problem, which the check after the await uses.
    return [problem, problem ? undefined : await answering(loading)] as const;
  });
  // The sheet stays as it is, so the typed key can be corrected and tried again.
  if (!loaded) return toast(problem);
  // Opened anew to show the changed number of models and an empty field. Whoever closed the sheet
  // during the test does not get it back.
  if (sheet.isOpen()) openSetupSheet();
  // At this point the key is saved, whatever happens with the list, and both other messages say
  // so. The number here counts all of S.models, while the sheet counts only those of PROVIDER.
  if (!loaded.ok) toast(T('Der Schlüssel sitzt, aber die Modell-Liste kam nicht: ') + loaded.error);
  else toast(S.models.length ? `Verbunden — ${S.models.length} Bildmodelle.` : 'Der Schlüssel sitzt, aber es kam kein einziges Modell zurück.');
}

/** Asks for the keys that are not stored here but in the settings. */
export const hasTextKey = (feature: Feature, title: string): Promise<boolean> =>
  hasKeyFor(feature, { title, message: 'In den Einstellungen kannst du ihn hinterlegen.', yes: 'EINSTELLUNGEN', no: 'ABBRECHEN' });

publish({ openSetupSheet, setupTest });
