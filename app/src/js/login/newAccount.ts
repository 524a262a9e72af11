/*
 * Draws the sheet for a new account, either for the first one on this machine or for a further
 * user, and creates the account from it. Both cases share one course and differ by a `Sheet`
 * record, which gives the words, the operation and the call to make. The sheet has to be drawn
 * before it is shown or read, since its fields and its error line exist only from then on. A
 * created account leads straight into the studio.
 */
import { answering, type Answer } from '../../../core/answers.ts';
import { html } from '../../../core/escape.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { accountFault } from './accountRules.ts';
import { leaveForStudio } from './leave.ts';

/**
 * What sets the two kinds of account apart; `drawSheet` takes the words and the operation from it,
 * `createAccount` the call and the fallback message.
 */
type Sheet = {
  lead: string;
  /** The operation of its main key. */
  operation: 'doSetup' | 'doRegister';
  caption: string;
  /**
   * Called as a bare function, without `api` as its `this`.
   */
  create(name: string, password: string, email: string): Promise<Answer>;
  /** Said when a failure brings no words of its own. */
  failed: string;
};

const SETUP: Sheet = {
  lead: 'Welcome. The first account is the administrator: it can let others in and help them with forgotten passwords. It stays on this machine.',
  operation: 'doSetup',
  caption: 'CREATE ACCOUNT',
  create: api.setupAdmin,
  failed: 'Setup failed.',
};

const REGISTRATION: Sheet = {
  lead: 'Your account is stored encrypted on this machine. You start as a regular user.',
  operation: 'doRegister',
  caption: 'CREATE & SIGN IN',
  create: api.register,
  failed: 'Registration failed.',
};

const valueOf = (id: string): string => byId<HTMLInputElement>(id).value;
const say = (message: string): void => void (byId('account-error').textContent = message);

/**
 * The setup alone has the licence tick, and the registration alone a way back to the sign-in.
 * Enter in the email field submits only a registration; in the setup that field names no
 * operation.
 */
function drawSheet({ lead, operation, caption }: Sheet): void {
  const isSetup = operation === 'doSetup';
  byId('account').innerHTML = String(html`
    <div class="sheet" role="dialog" aria-labelledby="account-title">
      <header><h2 id="account-title">CREATE ACCOUNT</h2><span>THIS MACHINE</span></header>
      <p>${lead}</p>
      <div class="sheet-fields">
        <label class="field">
          <span>NAME</span>
          <input class="input" id="account-name" placeholder="Mira" spellcheck="false" autocomplete="off" />
        </label>
        <label class="field">
          <span>EMAIL <small>· FOR PASSWORD HELP</small></span>
          <input
            class="input" id="account-email" type="email" placeholder="name@example.com" autocomplete="off"
            data-keydown="${isSetup ? '' : operation}" data-key="Enter"
          />
        </label>
        <label class="field">
          <span>PASSWORD <small>· AT LEAST 8 CHARACTERS</small></span>
          <input class="input" id="account-password" type="password" autocomplete="off" />
        </label>
        <label class="field">
          <span>REPEAT PASSWORD</span>
          <input
            class="input" id="account-repeat" type="password" autocomplete="off"
            data-keydown="${operation}" data-key="Enter"
          />
        </label>
      </div>
      ${isSetup &&
      html`<label class="tick">
        <input id="account-accept" type="checkbox" data-keydown="${operation}" data-key="Enter" />
        <span>I accept the <button class="link" data-click="openEula">license agreement</button></span>
      </label>`}
      <footer>
        <p class="error-text" id="account-error" role="alert"></p>
        ${!isSetup && html`<button class="button" data-click="switchToLogin">BACK</button>`}
        <button class="button accent" id="create-account" data-click="${operation}">${caption}</button>
      </footer>
    </div>`);
}

/**
 * Needs `drawSheet` to have run, as the error line and the name field are part of what it draws.
 */
function showSheet(): void {
  byId('sign-in').hidden = true;
  byId('account').hidden = false;
  say('');
  byId('account-name').focus();
}

/** The first account replaces the sign-in for good. */
export function showSetup(): void {
  drawSheet(SETUP);
  showSheet();
}

/**
 * Draws the sheet but leaves it hidden; what appears now is `new-here`, and the sheet itself waits
 * for `switchToRegister`.
 */
export function offerRegistration(): void {
  drawSheet(REGISTRATION);
  byId('new-here').hidden = false;
}

/**
 * Doesn't draw anew, so what was typed is still there after a trip back to the sign-in.
 */
export const switchToRegister = showSheet;

export function switchToLogin(): void {
  byId('account').hidden = true;
  byId('sign-in').hidden = false;
  byId('user').focus();
}

async function createAccount({ caption, create, failed }: Sheet): Promise<void> {
  const key = byId<HTMLButtonElement>('create-account');
  // Missing on the registration sheet, hence a lookup that may answer null. Below, `undefined ===
  // false` is then false, and no licence is asked for.
  const accept = document.getElementById('account-accept') as HTMLInputElement | null;
  const name = valueOf('account-name').trim();
  const password = valueOf('account-password');
  // The first fault found is the one told: name, then password, then licence. The name counts
  // without the blanks around it, so " Al " has 2 characters and is refused, while blanks in a
  // password count.
  const fault =
    accountFault(name, password, valueOf('account-repeat')) ||
    (accept?.checked === false ? 'Please accept the license agreement.' : '');
  say(fault);
  // Enter in a field gets here without the button, so a disabled button alone wouldn't stop a
  // second account from being asked for while the first is under way.
  if (fault || key.disabled) return;
  key.textContent = 'CREATING …';
  key.disabled = true;
  const answer = await answering(() => create(name, password, valueOf('account-email').trim()));
  if (answer.ok) await leaveForStudio();
  else say(answer.error || failed);
  key.textContent = caption;
  key.disabled = false;
}

export const doSetup = (): Promise<void> => createAccount(SETUP);
export const doRegister = (): Promise<void> => createAccount(REGISTRATION);
