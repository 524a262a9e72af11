/*
 * Answers the requests about the signed-in person: first setup, registering, signing in and out,
 * the remembered sign-in and the own password. Accounts live in studio.database, the current
 * person in studio.session and the remembered sign-in in a file of its own, and the handlers keep
 * the three in step. Work that can fail runs inside answering, which turns a thrown error into a
 * refusal carrying its message. A session begins only after database.login has accepted the
 * password, also right after an account was created.
 */
import { answering, refuse, type Answer } from '../core/answers.ts';
import { textOrEmpty } from '../core/values.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { readSetting } from '../settings/settings.ts';
import type { Studio } from '../studio.ts';
import { forgetSignIn, readSavedSignIn, saveSignIn } from './savedSignIn.ts';
import { beginSession, leaveProject } from '../session.ts';
import type { SignedInUser } from './types.ts';

type AccountMember =
  | 'isFirstRun' | 'canSelfRegister' | 'setupAdmin' | 'register' | 'login' | 'logout'
  | 'getSession' | 'getSavedCreds' | 'loginWithSaved' | 'changeOwnPassword';

/** Signs out, also when the remembered sign-in could not be removed; the answer tells. */
export async function signOut(studio: Studio): Promise<Answer> {
  // Started but not awaited yet, so that the session is already empty while running jobs come to
  // their end.
  const left = leaveProject(studio);
  studio.session.current = null;
  // Wrapped on its own: a file that cannot be removed becomes the answer, and the steps below
  // still run.
  const answer = await answering<Answer>(() => {
    forgetSignIn(studio);
    return { ok: true };
  });
  // The login page waits for this, so the next person cannot sign in while work on the film is
  // going on.
  await left;
  await studio.show('login');
  return answer;
}

export function accountHandlers(studio: Studio): Handlers<AccountMember> {
  const { database, session } = studio;

  // A refused sign-in returns null and leaves the current session as it was.
  function signIn(username: string, password: string): SignedInUser | null {
    const user = database.login(username, password);
    if (user) beginSession(session, user);
    return user;
  }

  const canSelfRegister = (): boolean => readSetting(studio, 'allowSelfRegistration') === '1';

  return {
    isFirstRun: () => database.isFirstRun(),
    canSelfRegister: () => !database.isFirstRun() && canSelfRegister(),

    setupAdmin: (username, password, email) =>
      answering(() => {
        const id = database.createInitialAdmin(textOrEmpty(username), textOrEmpty(password), textOrEmpty(email));
        // Trimmed like the name that was just stored. A name that is no text does not get this
        // far, because the line above throws for it.
        const user = signIn(username.trim(), password);
        return user ? { ok: true, id, user } : refuse('Invalid credentials');
      }),

    register: (username, password, email) =>
      answering(() => {
        if (database.isFirstRun()) return refuse('Use the First-Run setup, not register.');
        if (!canSelfRegister()) {
          return refuse('Self-registration is disabled on this machine. Ask your admin to create your account.');
        }
        const name = textOrEmpty(username).trim();
        if (name.length < 3) return refuse('Username must be at least 3 characters.');
        if (textOrEmpty(password).length < 8) return refuse('Password must be at least 8 characters.');
        // The UNIQUE column would let 'ANN' stand beside 'ann'. This comparison refuses it, also
        // for letters beyond ASCII such as 'JÖRG' and 'Jörg'.
        if (database.getUsers().some((user) => user.username.toLowerCase() === name.toLowerCase())) {
          return refuse('That username is already taken.');
        }
        database.createUser(name, password, 'user', textOrEmpty(email).trim());
        const user = signIn(name, password);
        return user ? { ok: true, user } : refuse('Account created but auto-login failed. Please log in manually.');
      }),

    login: (username, password, remember) =>
      answering(() => {
        // Does not use signIn, because the saved file is dealt with between the check and the
        // session: if that throws, no new session begins.
        const user = database.login(textOrEmpty(username), textOrEmpty(password));
        if (!user) return refuse('Invalid credentials');
        // Runs with or without remember, so signing in without it ends an earlier remembered
        // sign-in.
        forgetSignIn(studio);
        if (remember) saveSignIn(studio, username, password);
        beginSession(session, user);
        return { ok: true, user };
      }),

    getSession: () => session.current,

    getSavedCreds() {
      const saved = readSavedSignIn(studio);
      // The password stays out of the answer; null passes through when nothing is saved.
      return saved && { username: saved.username, hasSaved: true };
    },

    loginWithSaved: () =>
      answering(() => {
        const saved = readSavedSignIn(studio);
        if (!saved) return refuse('No saved login');
        const user = signIn(saved.username, saved.password);
        if (user) return { ok: true, user };
        forgetSignIn(studio);
        return refuse('Saved login is no longer valid');
      }),

    changeOwnPassword: (password) =>
      answering(() => {
        if (!session.current) return refuse('Not authenticated');
        if (textOrEmpty(password).length < 8) return refuse('Password must be at least 8 characters.');
        // Comes before the change: if the saved sign-in cannot be removed, the old password stays
        // in force.
        forgetSignIn(studio);
        database.changePassword(session.current.id, password);
        session.current.mustChangePw = false;
        return { ok: true };
      }),

    logout: () => answering(() => signOut(studio)),
  };
}
