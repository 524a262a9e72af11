import type { TestContext } from 'node:test';
import { SERVICES, type Services } from '../../app/core/services.ts';
import { shownBy } from '../../app/generation/shotGen/history.ts';
import type { Shown } from '../../app/generation/types.ts';
import { placeOfShot } from '../../app/project/boardOrder.ts';
import { loadProject, saveProject } from '../../app/project/projectFile/index.ts';
import type { Shot } from '../../app/project/records.ts';
import { saveProviderKey } from '../../app/settings/keyVault.ts';
import { openFilm } from './openFilm.ts';
import { startProviders } from './providers.ts';
import { testStudio } from './studio.ts';

/** A studio with an open film, keys, and stand-ins for the services that sell stills, clips and voices. */
export async function filmAtWork(t: TestContext, shots: object[], film: object = {}, services: Partial<Services> = {}) {
  const providers = await startProviders(t);
  const studio = await testStudio(t, { services: { ...SERVICES, ...providers.services, ...services } });
  for (const id of ['atlas', 'kie', 'elevenlabs']) saveProviderKey(studio, id, 'a-key');
  const folder = await openFilm(studio);
  await saveProject(folder, { name: 'Film', ...film, acts: [{ id: 'a', layers: [{ id: 'l', shots }] }] });
  const shotNow = async (id = 'one'): Promise<Shot> => placeOfShot(await loadProject(folder), id)!.shot;
  /** Shots as somebody who orders sees them now. */
  const seen = async (...ids: string[]): Promise<Shown[]> => {
    const film = await loadProject(folder);
    return ids.map((id) => shownBy(placeOfShot(film, id)?.shot ?? { id, src: '', srcLast: '', video: '' }));
  };
  return { providers, studio, folder, shotNow, seen };
}
