import type { SignedInUser, User } from './types.ts';

export type AccountRow = User & { password: string; must_change_pw: number };

export type ProjectLink = {
  id: number;
  folder_path: string;
  display_name: string;
  display_color: string;
  last_opened: string;
  created_at: string;
};

export type LinkLook = { display_name?: string; display_color?: string };

/** The accounts, project links and settings of this machine. Every change is on disk when it returns. */
export type Database = {
  isFirstRun(): boolean;
  createInitialAdmin(username: string, password: string, email: string): number;
  login(username: string, password: string): SignedInUser | null;
  getUsers(): User[];
  createUser(username: string, password: string, role?: string, email?: string): number;
  deleteUser(id: number): void;
  changePassword(id: number, password: string, mustChange?: boolean): void;
  setEmail(id: number, email: string): void;
  getUserByEmail(email: string): AccountRow | null;
  listProjectLinks(): ProjectLink[];
  getProjectLink(id: number): ProjectLink | null;
  linkProject(folder: string, name?: string, colour?: string): number;
  updateProjectLink(id: number, look: LinkLook): void;
  updateProjectLinkMeta(id: number, look: LinkLook): void;
  unlinkProject(id: number): void;
  getSetting(key: string): string | null;
  getSetting(key: string, fallback: string): string;
  setSetting(key: string, value: string | number | boolean): void;
  /** From now on nothing is written any more: the full reset has removed the file. */
  retire(): void;
};
