/*
 * Answers what only administrators may ask for: managing accounts, removing the stored keys and
 * resetting the whole installation. Every request that changes something passes through asAdmin,
 * which looks at the session when the request arrives and refuses before any work starts. The
 * account requests hand over to the database, whose errors come back as refusals. The full reset
 * works on the files in userData in a fixed order and ends by scheduling a restart.
 */
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { answering, refuse, type Answer } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { isKeptAside } from '../files/keptAside.ts';
import { keyFiles } from '../settings/keyFiles.ts';
import { CARRY_OVER_MARKER } from '../shell/carryOver.ts';
import type { Studio } from '../studio.ts';
import { signOut } from './accountHandlers.ts';
import { DATABASE_FILE } from './database.ts';
import { SAVED_SIGN_IN_FILE } from './savedSignIn.ts';
import { ADMIN_REQUIRED, isAdmin } from '../session.ts';

type AdministrationMember =
  | 'getUsers' | 'createUser' | 'deleteUser' | 'changePassword' | 'setEmail'
  | 'signOutAndForget' | 'clearApiKeys' | 'fullReset';

/** Long enough for the settings page to show its last notice. */
const RESTART_AFTER_MS = 600;

/** Goes with a full reset as far as it can be removed. */
const REMNANTS = ['image-gen.log', 'director-prompts'];

export function administrationHandlers(studio: Studio): Handlers<AdministrationMember> {
  const { database, session, userData } = studio;

  // The work may throw, return or be asynchronous; answering makes one kind of promise of it.
  const asAdmin = <T extends object>(work: () => Answer<T> | Promise<Answer<T>>): Promise<Answer<T>> =>
    answering<Answer<T>>(() => (isAdmin(session) ? work() : refuse(ADMIN_REQUIRED)));

  // Removes the file or folder and tells whether that worked. A name that does not exist counts as
  // removed because of force, so a reset can be repeated after a partial failure.
  function isRemoved(name: string): boolean {
    try {
      rmSync(join(userData, name), { force: true, recursive: true, maxRetries: 3 });
      return true;
    } catch {
      return false;
    }
  }

  return {
    getUsers: () => (isAdmin(session) ? database.getUsers() : []),

    createUser: (account) =>
      asAdmin(() => {
        // The login page asks for both, so nobody could ever use the account.
        if (!account.username || !account.password) return refuse('A user needs a name and a password.');
        // Without a role the database makes a plain user of it.
        return { ok: true, id: database.createUser(account.username, account.password, account.role, textOrEmpty(account.email)) };
      }),

    deleteUser: (id) =>
      asAdmin(() => {
        // Compared as the number the database will take it for, whatever the page sent.
        const target = Number(id);
        if (target === session.current?.id) return refuse('You cannot delete the account you are signed in with.');
        const admins = database.getUsers().filter(({ role }) => role === 'admin');
        // The account in the session was ruled out above, so a last administrator can be the
        // target only when the session's own account is no longer in the table.
        if (admins.length <= 1 && admins.some((admin) => admin.id === target)) {
          return refuse('This is the last admin account — deleting it would lock everyone out of this installation.');
        }
        database.deleteUser(target);
        return { ok: true };
      }),

    changePassword: (id, password) =>
      asAdmin(() => {
        // No third argument, so the person does not have to change this password at the next
        // sign-in.
        database.changePassword(id, password);
        return { ok: true };
      }),

    setEmail: (id, email) =>
      asAdmin(() => {
        database.setEmail(id, textOrEmpty(email));
        return { ok: true };
      }),

    signOutAndForget: () => asAdmin(() => signOut(studio)),

    clearApiKeys: () =>
      asAdmin(() => {
        // A key that was never stored is passed over. Any other failure ends the loop, and its
        // message becomes the refusal.
        for (const name of keyFiles()) rmSync(join(userData, name), { force: true });
        return { ok: true };
      }),

    fullReset: () =>
      asAdmin(() => {
        // The accounts go last: until everything secret is gone, an administrator can try again. An
        // unfinished carry-over would bring earlier ones back.
        const left = [CARRY_OVER_MARKER, SAVED_SIGN_IN_FILE, ...keyFiles()].filter((name) => !isRemoved(name));
        // The database is tried only when nothing before it stayed behind. If it cannot be removed
        // itself, it joins the list, so the refusal below names it.
        if (!left.length && !isRemoved(DATABASE_FILE)) left.push(DATABASE_FILE);
        if (left.length) {
          return refuse(`The reset is not complete: ${left.join(', ')} could not be removed. Close whatever uses it and try again.`);
        }
        // The accounts are still in memory, and the next change would write the file anew. This
        // has to follow the removal and come before anything else can ask for a change.
        database.retire();
        // The results are ignored: by now the accounts and keys are gone, and a log that stays
        // does not make the reset fail.
        [...REMNANTS, ...readdirSync(userData).filter(isKeptAside)].forEach(isRemoved);
        // Delayed, so that the answer can reach the page before the studio goes down.
        setTimeout(() => studio.restart(), RESTART_AFTER_MS);
        return { ok: true };
      }),
  };
}
