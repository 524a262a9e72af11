import type { NewAccount, ResetReply, Session, SignedInUser, SignIn, User } from '../../accounts/types.ts';
import type { Answer } from '../../core/answers.ts';
import { request } from './channel.ts';

/** Accounts, sign-in and administration. */
export const ACCOUNTS_REQUESTS = {
  isFirstRun: request<() => boolean>('auth:isFirstRun'),
  canSelfRegister: request<() => boolean>('auth:canSelfRegister'),
  setupAdmin: request<(username: string, password: string, email: string) => Answer<{ id: number; user: SignedInUser }>>('auth:setupAdmin'),
  register: request<(username: string, password: string, email: string) => SignIn>('auth:register'),
  login: request<(username: string, password: string, remember?: boolean) => SignIn>('auth:login'),
  logout: request<() => Answer>('auth:logout'),
  getSession: request<() => Session | null>('auth:session'),
  getSavedCreds: request<() => { username: string; hasSaved: true } | null>('auth:savedCredentials'),
  loginWithSaved: request<() => SignIn>('auth:loginWithSaved'),
  forgotPassword: request<(email: string) => ResetReply>('auth:forgotPassword'),
  changeOwnPassword: request<(password: string) => Answer>('auth:changeOwnPassword'),
  getUsers: request<() => User[]>('users:get'),
  createUser: request<(account: NewAccount) => Answer<{ id: number }>>('users:create'),
  deleteUser: request<(id: number) => Answer>('users:delete'),
  changePassword: request<(id: number, password: string) => Answer>('users:changePw'),
  setEmail: request<(id: number, email: string) => Answer>('users:setEmail'),
  signOutAndForget: request<() => Answer>('admin:signOutAndForget'),
  clearApiKeys: request<() => Answer>('admin:clearApiKeys'),
  fullReset: request<() => Answer>('admin:fullReset'),
};
