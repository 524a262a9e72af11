import type { Answer } from '../core/answers.ts';

export type Role = 'admin' | 'user';

/** An account as a sign-in answers it. */
export type SignedInUser = { id: number; username: string; role: string; mustChangePw: boolean };

/** Who is signed in, and which film is open. A new record at every sign-in. */
export type Session = SignedInUser & { projectFolder?: string; projectLinkId?: number };

export type SignIn = Answer<{ user: SignedInUser }>;

/** An account as administrators see it. */
export type User = { id: number; username: string; email: string; role: string; created_at: string };

export type NewAccount = { username: string; password: string; email?: string; role?: string };

/** The answer to a forgotten password, which tells nobody whether the address is known. */
export type ResetReply =
  | { ok: true; sent: true; message: string }
  | { ok: false; unavailable: true; message: string };
