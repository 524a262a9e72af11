/** What a page remembers between visits; without storage it begins afresh every time. */
export function readPreference(key: string): string {
  try {
    return localStorage.getItem(key) ?? '';
  } catch {
    return '';
  }
}

export function preferenceNames(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

export function writePreference(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Only the memory of it is lost.
  }
}

export function forgetPreference(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // What can't be reached can't be remembered either.
  }
}
