import assert from 'node:assert/strict';
import { test } from 'node:test';
import { standIn } from '../support/standIn.ts';
import { startApp } from '../support/startApp.ts';

test('from the first account to a forgotten password', async (t) => {
  const relay = await standIn(t, () => ({ status: 204 }));
  const app = await startApp({ build: { mailRelay: relay.address } });
  t.after(() => app.dispose());

  const arrives = (page: string) =>
    app.page.waitForFunction((path) => location.pathname === path && 'api' in window, {}, `/${page}.html`);
  const fill = (id: string, text: string) => app.page.locator(`#${id}`).fill(text);
  const click = (control: string) => app.page.locator(control).click();
  const says = (id: string, text: string) =>
    app.page.waitForFunction((name, words) => document.getElementById(name)?.textContent === words, {}, id, text);
  const leaveSplash = async () => {
    await arrives('splash');
    await app.page.mouse.click(300, 300);
  };
  const signIn = async (name: string, password: string) => {
    await fill('user', name);
    await fill('password', password);
    await app.page.keyboard.press('Enter');
  };
  const whoIsIn = async () => {
    const session = await app.api('getSession');
    return [session?.username, session?.role];
  };
  const signOut = async () => {
    // The page that asks is gone before the answer.
    void app.api('logout').catch(() => undefined);
    await arrives('login');
  };

  // Nobody has an account yet.
  await leaveSplash();
  await fill('account-name', ' Mi ');
  await click('#create-account');
  await says('account-error', 'Username must be at least 3 characters.');
  await fill('account-name', ' Mira ');
  await fill('account-password', 'first light');
  await fill('account-repeat', 'first light');
  await app.page.keyboard.press('Enter');
  await says('account-error', 'Please accept the license agreement.');
  await click('#account-accept');
  await click('#create-account');
  await arrives('create');
  assert.deepEqual(await whoIsIn(), ['Mira', 'admin']);
  await signOut();

  await signIn('Mira', 'last light');
  await says('error', 'Invalid credentials');
  await click('#remember');
  await signIn('mira', 'first light');
  await arrives('create');

  await app.restart();
  await leaveSplash();
  await arrives('create');
  await signOut();

  await click('#new-here button');
  await fill('account-name', 'Jonas');
  await fill('account-email', 'jonas@example.com');
  await fill('account-password', 'golden hour');
  await fill('account-repeat', 'golden hour');
  await click('#create-account');
  await arrives('create');
  assert.deepEqual(await whoIsIn(), ['Jonas', 'user']);
  await signOut();

  await click('[data-click=openForgot]');
  await fill('reset-email', 'jonas@example.com');
  await app.page.keyboard.press('Enter');
  await app.page.locator('.sent').wait();
  await click('.modal [autofocus]');
  const { code } = JSON.parse(relay.asked.at(-1)!.body) as { code: string };
  await signIn('Jonas', code);
  await fill('new-password', 'blue hour');
  await app.page.keyboard.press('Escape');
  await app.page.keyboard.press('Enter');
  await says('new-password-error', 'Passwords do not match.');
  await fill('new-password-repeat', 'blue hour');
  await app.page.keyboard.press('Enter');
  await arrives('create');
  await signOut();

  await signIn('Jonas', code);
  await says('error', 'Invalid credentials');
  await signIn('Jonas', 'blue hour');
  await arrives('create');
  assert.equal(relay.asked.length, 1);
});
