/*
 * Lets an admin list, create, change and delete accounts. offerAdministration takes the session
 * first and keeps its id, so that the rows drawn later can leave out the delete button of that
 * account. The buttons name an operation in data-click and carry its arguments in data-a0 and
 * onwards; the operations published at the end receive them. Those that save read the fields of
 * the open dialog, start a request and hand it to change, which closes the dialog, draws the list
 * anew and reports.
 */
import type { Session, User } from '../../../accounts/types.ts';
import type { Answer } from '../../../core/answers.ts';
import { html, type Markup } from '../../../core/escape.ts';
import { api } from '../common/api.ts';
import { openDialog, topDialog } from '../common/dialog.ts';
import { byId } from '../common/elements.ts';
import { oneAtATime } from '../common/oneAtATime.ts';
import { publish } from '../common/operations.ts';
import { ask } from '../common/questions.ts';
import { fieldText } from './fields.ts';
import { notice } from '../common/toast.ts';

/** Nobody is offered to delete the account they work with. */
let ownId = 0;

/**
 * Has to run before the list is drawn: while ownId is still 0, the row of the account in use would
 * get a delete button as well.
 */
export function offerAdministration({ id, role }: Session): void {
  ownId = id;
  byId('admin').hidden = role !== 'admin';
}

/**
 * The prefix of an argument gives its type: n:7 reaches the operation as the number 7, s:ann as
 * the text ann. The address travels in the row, so editEmail can fill its field without another
 * request.
 */
const userRow = ({ id, username, email, role }: User): Markup => html`
  <li>
    <div>
      <strong>${username}</strong>
      <p>${email || '— no email —'}</p>
    </div>
    <span class="badge ${role === 'admin' && 'accent'}">${role.toUpperCase()}</span>
    <button class="button" data-click="editEmail" data-a0="n:${id}" data-a1="s:${username}" data-a2="s:${email}">EMAIL</button>
    <button class="button" data-click="changePw" data-a0="n:${id}" data-a1="s:${username}">PW</button>
    ${id !== ownId &&
    html`<button
      class="button quiet danger icon" data-click="deleteUser" data-a0="n:${id}" data-a1="s:${username}"
      data-tip="Delete" aria-label="Delete ${username}"
    >✕</button>`}
  </li>
`;

/**
 * Draws the whole list from a fresh answer. If the request fails, the assignment is not reached
 * and the old rows stay.
 */
async function loadUsers(): Promise<void> {
  byId('user-list').innerHTML = (await api.getUsers()).map(userRow).join('');
}

async function showAdmin(): Promise<void> {
  byId('accounts').hidden = false;
  await loadUsers();
  // Scrolling waits for the rows, since the end of the section moves down as they are put in.
  byId('accounts').scrollIntoView({ behavior: 'smooth', block: 'end' });
}

/**
 * The id rides on the button and comes back as the argument of the operation, so no variable has
 * to remember which account is being edited. Creating a user has no id yet: it passes 0, which
 * confirmCreateUser ignores.
 */
const foot = (caption: string, operation: string, id: number): Markup => html`
  <button class="button" data-click="closeDialog">Cancel</button>
  <button class="button accent" data-click="${operation}" data-a0="n:${id}">${caption}</button>
`;

const emailField = (label: string, email: string): Markup => html`
  <label class="field">
    <span>${label}</span>
    <input class="input" id="account-email" type="email" value="${email}" placeholder="name@example.com" autocomplete="off" />
  </label>
`;

const passwordField = (label: string): Markup => html`
  <label class="field">
    <span>${label}</span>
    <input class="input" id="account-password" type="password" autocomplete="new-password" />
  </label>
`;

/**
 * Not trimmed, unlike fieldText: blanks at either end are part of the password.
 */
const typedPassword = (): string => byId<HTMLInputElement>('account-password').value;

function openCreateUser(): void {
  openDialog({
    title: 'Create user',
    body: html`
      <label class="field"><span>Username</span><input class="input" id="account-name" autocomplete="off" /></label>
      ${emailField('Email (for password reset)', '')} ${passwordField('Password')}
      <label class="field">
        <span>Role</span>
        <select class="input" id="account-role">
          <option value="user">USER</option>
          <option value="admin">ADMIN</option>
        </select>
      </label>
    `,
    footer: foot('CREATE', 'confirmCreateUser', 0),
  });
}

function editEmail(id: number, name: string, email: string): void {
  const body = emailField('Email address (for password reset)', email);
  openDialog({ title: `EMAIL — ${name}`, body, footer: foot('SAVE', 'confirmEmail', id) });
}

function changePw(id: number, name: string): void {
  openDialog({ title: `CHANGE PASSWORD — ${name}`, body: passwordField('New Password'), footer: foot('SAVE', 'confirmPw', id) });
}

/** A refused change leaves its dialog open, to be corrected. */
async function change(request: Promise<Answer>, done: string, refused = ''): Promise<void> {
  // Taken before the wait, so that the dialog closed below is the one the request came from, even
  // if another has opened meanwhile.
  const form = topDialog();
  const answer = await request;
  if (!answer.ok) return notice(`ERROR: ${answer.error || refused}`);
  form?.close();
  await loadUsers();
  notice(done);
}

publish({
  showAdmin,
  openCreateUser,
  editEmail,
  changePw,

  confirmCreateUser: oneAtATime(() =>
    change(
      api.createUser({
        username: fieldText('account-name'),
        password: typedPassword(),
        email: fieldText('account-email'),
        role: fieldText('account-role'),
      }),
      'USER CREATED',
    ),
  ),

  confirmEmail: oneAtATime((id: number) =>
    change(api.setEmail(id, fieldText('account-email')), 'EMAIL SAVED', 'could not save the address'),
  ),

  confirmPw: oneAtATime(async (id: number) => {
    const password = typedPassword();
    // Checked before anything is sent; the dialog stays open for another try.
    if (!password) return notice('PASSWORD MISSING');
    await change(api.changePassword(id, password), 'PASSWORD CHANGED', 'password NOT changed');
  }),

  async deleteUser(id: number, name: string) {
    // A user without a name is asked about by id, so the question still tells which account is
    // meant.
    const isSure = await ask({
      title: `Delete user "${name || id}"?`,
      message: 'Their projects stay on disk, but they lose access.',
      yes: 'Delete',
      danger: true,
    });
    if (isSure) await change(api.deleteUser(id), 'USER DELETED', 'could not delete user');
  },
});
