import { accountHandlers } from '../accounts/accountHandlers.ts';
import { administrationHandlers } from '../accounts/administrationHandlers.ts';
import { passwordResetHandlers } from '../accounts/passwordReset.ts';
import { notBuiltYet } from '../core/answers.ts';
import { catalogueHandlers } from '../film/catalogueHandlers.ts';
import { mediaHandlers } from '../intake/media/mediaHandlers.ts';
import { modelHandlers } from '../intake/models/modelHandlers.ts';
import { sceneHandlers } from '../intake/scenes.ts';
import { scriptPickHandlers } from '../intake/script/pickScript.ts';
import { soundHandlers } from '../intake/sounds.ts';
import { libraryHandlers } from '../project/library/libraryHandlers.ts';
import { storageHandlers } from '../project/library/storageHandlers.ts';
import { openHandlers } from '../project/openHandlers.ts';
import { sharingHandlers } from '../project/sharingHandlers.ts';
import { mcpHandlers } from '../settings/mcpControl.ts';
import { presetHandlers } from '../settings/presetHandlers.ts';
import { settingsHandlers } from '../settings/settingsHandlers.ts';
import { shellHandlers } from '../shell/handlers.ts';
import { updateHandlers } from '../shell/updateCheck.ts';
import type { Studio } from '../studio.ts';
import { REQUESTS, type Handlers, type Member } from './requests.ts';

const unbuilt = Object.fromEntries(Object.keys(REQUESTS).map((member) => [member, notBuiltYet])) as unknown as Handlers;

/** Who answers each request. */
export const allHandlers = (studio: Studio): Handlers => ({
  ...unbuilt,
  ...shellHandlers(studio),
  ...updateHandlers(studio),
  ...accountHandlers(studio),
  ...administrationHandlers(studio),
  ...passwordResetHandlers(studio),
  ...settingsHandlers(studio),
  ...mcpHandlers(studio),
  ...presetHandlers(studio),
  ...catalogueHandlers,
  ...openHandlers(studio),
  ...libraryHandlers(studio),
  ...storageHandlers(studio),
  ...sharingHandlers(studio),
  ...mediaHandlers(studio),
  ...soundHandlers(studio),
  ...modelHandlers(studio),
  ...sceneHandlers(studio),
  ...scriptPickHandlers(studio),
});

const isMember = (name: string): name is Member => Object.hasOwn(REQUESTS, name);

/** Answers requests by name, as they come from a page. */
export function createRegistry(studio: Studio): (member: string, args: unknown[]) => unknown {
  const handlers = allHandlers(studio);
  return (member, args) => {
    if (!isMember(member)) throw new Error(`There is no request ${member}.`);
    return (handlers[member] as (...args: unknown[]) => unknown)(...args);
  };
}
