/*
 * Keeps accounts, project links and settings in an SQLite database that lives in memory and is
 * written to one file as a whole. openDatabase loads or creates the image, brings its tables up to
 * date and returns methods that share the same memory copy. Reads go straight to that copy; every
 * write goes through change, which saves the new image before it returns and goes back to the last
 * saved one if that fails. readRecords gives a second process a read-only view of links and
 * settings. Finding, checking and replacing the file is left to databaseFile.ts.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { compareSync, hashSync } from 'bcryptjs';
import initSqlJs, { type BindParams, type Database as Memory } from 'sql.js';
import { isStored, openImage, readImage, writeImage } from './databaseFile.ts';
import type { SignedInUser, User } from './types.ts';

/**
 * Carries the password hash, unlike the User rows that getUsers hands out.
 */
export type AccountRow = User & { password: string; must_change_pw: number };

export type ProjectLink = {
  id: number;
  folder_path: string;
  display_name: string;
  display_color: string;
  last_opened: string;
  created_at: string;
};

/**
 * A field left out is not kept as it was but set to its default: an update with just a name also
 * sets the colour back to LINK_COLOUR.
 */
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
  setEmail(id: number, email?: string): void;
  getUserByEmail(email: string): AccountRow | null;
  listProjectLinks(): ProjectLink[];
  getProjectLink(id: number): ProjectLink | null;
  linkProject(folder: string, name?: string, colour?: string): number;
  updateProjectLink(id: number, look: LinkLook): void;
  /** Leaves the time of the last opening alone, so that a renamed card keeps its place. */
  updateProjectLinkMeta(id: number, look: LinkLook): void;
  unlinkProject(id: number): void;
  getSetting(key: string): string | null;
  getSetting(key: string, fallback: string): string;
  setSetting(key: string, value: string | number | boolean): void;
  /**
   * The full reset has removed the file: from now on changes fail, and nobody can sign in,
   * until the studio starts anew.
   */
  retire(): void;
};

export const DATABASE_FILE = 'zolt_storyboard.db';

/**
 * The cost of bcrypt is a power of two, here 1024 rounds. Each hash records its own cost, so
 * another value would affect new passwords and leave the stored ones valid.
 */
const HASH_COST = 10;
const LINK_COLOUR = '#00F0FF';

/**
 * Runs at every opening, so each statement has to leave existing tables alone. For the same reason
 * a column added here does not reach older files; it needs an entry in LATER_COLUMNS as well.
 * UNIQUE on username compares with case.
 */
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS users (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    username TEXT UNIQUE NOT NULL,
    password TEXT NOT NULL,
    email TEXT DEFAULT '',
    role TEXT NOT NULL DEFAULT 'user',
    created_at TEXT DEFAULT (datetime('now')),
    must_change_pw INTEGER DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS project_links (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    folder_path TEXT UNIQUE NOT NULL,
    display_name TEXT DEFAULT '',
    display_color TEXT DEFAULT '${LINK_COLOUR}',
    last_opened TEXT DEFAULT (datetime('now')),
    created_at TEXT DEFAULT (datetime('now'))
  );
  CREATE TABLE IF NOT EXISTS app_settings (key TEXT PRIMARY KEY, value TEXT);
`;

/**
 * The times have whole seconds, so the order of two links opened within the same second is not
 * settled.
 */
const LINKS = 'SELECT * FROM project_links ORDER BY last_opened DESC';

/** Columns that files of earlier versions lack. */
const LATER_COLUMNS = { email: "TEXT DEFAULT ''", must_change_pw: 'INTEGER DEFAULT 0' };

/**
 * Serves writing statements too, since stepping through one carries it out; change depends on
 * that.
 */
function query<Row>(memory: Memory, sql: string, values: BindParams = []): Row[] {
  const statement = memory.prepare(sql);
  try {
    statement.bind(values);
    const rows: Row[] = [];
    while (statement.step()) rows.push(statement.getAsObject() as Row);
    return rows;
  } finally {
    // A prepared statement holds memory outside the reach of the garbage collector, so it is freed
    // even when a step throws.
    statement.free();
  }
}

/**
 * Throws when the image is unusable, which is how opening finds out about damage.
 */
function bringUpToDate(memory: Memory): void {
  memory.run(SCHEMA);
  const present = new Set(query<{ name: string }>(memory, 'PRAGMA table_info(users)').map(({ name }) => name));
  for (const [name, type] of Object.entries(LATER_COLUMNS)) {
    if (!present.has(name)) memory.run(`ALTER TABLE users ADD COLUMN ${name} ${type}`);
  }
  // Damage further inside the file shows only when its rows are read.
  for (const table of ['users', 'project_links', 'app_settings']) query(memory, `SELECT * FROM ${table}`);
}

/** What another process may know while the studio runs, and writes the file. Without one there is nothing to know. */
export async function readRecords(userData: string): Promise<Pick<Database, 'getSetting' | 'listProjectLinks'>> {
  const bytes = await readImage(join(userData, DATABASE_FILE));
  const sqlite = await initSqlJs();
  const memory = new sqlite.Database(bytes);
  try {
    // Changes the copy in memory and is not written back. It makes the queries below work when the
    // image lacks a table.
    memory.run(SCHEMA);
    const links = query<ProjectLink>(memory, LINKS);
    // Links and settings are both copied out before the memory is closed, so the returned
    // functions keep working. They show the state at the time of reading, not later changes.
    const settings = new Map(query<{ key: string; value: string }>(memory, 'SELECT key, value FROM app_settings').map(({ key, value }) => [key, value]));
    function getSetting(key: string): string | null;
    function getSetting(key: string, fallback: string): string;
    function getSetting(key: string, fallback: string | null = null): string | null {
      return settings.get(key) ?? fallback;
    }
    return { getSetting, listProjectLinks: () => links };
  } finally {
    memory.close();
  }
}

/**
 * Three variables carry the state of an open database: memory is the live copy, written the image
 * last known to be on disk, and retired blocks further changes.
 */
export async function openDatabase(userData: string): Promise<Database> {
  const sqlite = await initSqlJs();
  const path = join(userData, DATABASE_FILE);
  await mkdir(userData, { recursive: true });
  // The callback is the test of an image: if it throws, those bytes do not count as a usable
  // database.
  let memory = await openImage(path, (bytes) => {
    const opened = new sqlite.Database(bytes);
    bringUpToDate(opened);
    return opened;
  });
  // Most starts change nothing, and must work on a full disk too.
  let written = memory.export();
  // A fresh or upgraded image differs from the file and is written at once, so that the later
  // changes start from a file that matches the memory.
  if (!(await isStored(path, written))) writeImage(path, written);
  let retired = false;

  const rows = <Row>(sql: string, ...values: (string | number)[]): Row[] => query<Row>(memory, sql, values);

  // Runs the statement in memory, exports the whole database and writes it. An error in the
  // statement, such as a name already taken, is thrown before the file is touched.
  function change<Row>(sql: string, ...values: (string | number)[]): Row[] {
    if (retired) throw new Error('ZEMRO is about to restart.');
    const changed = rows<Row>(sql, ...values);
    const image = memory.export();
    try {
      writeImage(path, image);
    } catch (error) {
      // Whoever is told that it failed must not find it done, nor have the next change write it.
      memory.close();
      // Goes back to the last image that reached the disk. The other functions read the variable
      // at each call, so they use the new copy from here on.
      memory = new sqlite.Database(written);
      throw error;
    }
    // Moves on only after a successful write, otherwise the way back above would lead to a state
    // the file never had.
    written = image;
    return changed;
  }

  // RETURNING gives the id of the row that was inserted or, after ON CONFLICT, updated. A
  // statement that does neither throws, so there is a first row to read.
  const insert = (sql: string, ...values: (string | number)[]): number =>
    change<{ id: number }>(`${sql} RETURNING id`, ...values)[0]!.id;

  const isFirstRun = (): boolean => rows('SELECT id FROM users LIMIT 1').length === 0;

  function getUserByEmail(email: string): AccountRow | null {
    const address = email.trim();
    // Without this, a blank address would match the first account that has none.
    if (!address) return null;
    return rows<AccountRow>('SELECT * FROM users WHERE LOWER(TRIM(email)) = LOWER(?) ORDER BY id LIMIT 1', address)[0] ?? null;
  }

  /** A reset mails the password of an account to its address, so that nobody else may have the same. */
  function freeAddress(email: string, own?: number): string {
    const holder = getUserByEmail(email);
    // For a new account own is undefined and becomes NaN, which equals no id, so any holder is a
    // conflict. With an id given, an account may keep or rewrite its own address.
    if (holder && holder.id !== Number(own)) throw new Error('Another account has this email address.');
    return email.trim();
  }

  const createUser = (username: string, password: string, role = '', email = ''): number =>
    insert(
      'INSERT INTO users (username, password, role, email) VALUES (?, ?, ?, ?)',
      username, hashSync(password, HASH_COST), role || 'user', freeAddress(email),
    );

  function getSetting(key: string): string | null;
  function getSetting(key: string, fallback: string): string;
  function getSetting(key: string, fallback: string | null = null): string | null {
    const [row] = rows<{ value: string }>('SELECT value FROM app_settings WHERE key = ?', key);
    // Asks for the row and not for its value, so that a stored empty text is returned instead of
    // the fallback.
    return row ? row.value : fallback;
  }

  return {
    isFirstRun,

    createInitialAdmin(username, password, email) {
      const name = username.trim();
      if (name.length < 3) throw new Error('Username must be at least 3 characters');
      if (password.length < 8) throw new Error('Password must be at least 8 characters');
      // Looks for any account at all, not for an administrator in particular.
      if (!isFirstRun()) throw new Error('Admin already exists — use the regular login');
      return createUser(name, password, 'admin', email.trim());
    },

    login(username, password) {
      // The exact name wins over one that differs in case only.
      const [account] = rows<AccountRow>(
        'SELECT * FROM users WHERE username = ? COLLATE NOCASE ORDER BY username = ? DESC, id LIMIT 1',
        username, username,
      );
      // Only the one chosen row is tested. With 'ANN' and 'ann' both present, 'ann' sorts first
      // for the name 'ann' because the comparison gives 1 for it and 0 for the other, so the
      // password of 'ANN' fails there.
      if (!account || !compareSync(password, account.password)) return null;
      return { id: account.id, username: account.username, role: account.role, mustChangePw: Boolean(account.must_change_pw) };
    },

    getUsers: () => rows<User>('SELECT id, username, email, role, created_at FROM users ORDER BY id'),
    createUser,

    deleteUser(id) {
      // An id that is not in the table changes nothing and raises no error.
      change('DELETE FROM users WHERE id = ?', id);
    },

    changePassword(id, password, mustChange = false) {
      const hash = hashSync(password, HASH_COST);
      // Sets the flag with every change: a password given without mustChange also ends an earlier
      // duty to replace it.
      change('UPDATE users SET password = ?, must_change_pw = ? WHERE id = ?', hash, Number(mustChange), id);
    },

    setEmail(id, email = '') {
      // The id goes along, so that the account's present address does not count as taken.
      change('UPDATE users SET email = ? WHERE id = ?', freeAddress(email, id), id);
    },

    getUserByEmail,

    listProjectLinks: () => rows<ProjectLink>(LINKS),
    getProjectLink: (id) => rows<ProjectLink>('SELECT * FROM project_links WHERE id = ?', id)[0] ?? null,

    // For a folder already linked, the row keeps its id and created_at, while name and colour are
    // replaced, by the defaults too if none are given. The time of opening moves it up the list.
    linkProject: (folder, name = '', colour = LINK_COLOUR) =>
      insert(
        `INSERT INTO project_links (folder_path, display_name, display_color) VALUES (?, ?, ?)
         ON CONFLICT (folder_path) DO UPDATE SET display_name = excluded.display_name,
           display_color = excluded.display_color, last_opened = datetime('now')`,
        folder, name, colour,
      ),

    updateProjectLink(id, { display_name = '', display_color = LINK_COLOUR }) {
      change(
        "UPDATE project_links SET display_name = ?, display_color = ?, last_opened = datetime('now') WHERE id = ?",
        display_name, display_color, id,
      );
    },

    updateProjectLinkMeta(id, { display_name = '', display_color = LINK_COLOUR }) {
      change('UPDATE project_links SET display_name = ?, display_color = ? WHERE id = ?', display_name, display_color, id);
    },

    unlinkProject(id) {
      // Removes the entry from the list; the folder itself is not touched.
      change('DELETE FROM project_links WHERE id = ?', id);
    },

    getSetting,

    setSetting(key, value) {
      // Everything is stored as text: 0 becomes '0' and true becomes 'true', and readers have to
      // compare with that.
      change(
        'INSERT INTO app_settings (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
        key, String(value),
      );
    },

    retire() {
      // Runs on the memory directly, because change would write the file that was just removed.
      // With no rows left every login returns null, and isFirstRun turns true, but creating an
      // administrator still fails in change.
      memory.run('DELETE FROM users');
      retired = true;
    },
  };
}
