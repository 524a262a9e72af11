/** What is wrong with a new password; nothing when it will do. */
export function passwordFault(password: string, repeat: string): string {
  if (password.length < 8) return 'Password must be at least 8 characters.';
  return password === repeat ? '' : 'Passwords do not match.';
}

export const accountFault = (name: string, password: string, repeat: string): string =>
  name.length < 3 ? 'Username must be at least 3 characters.' : passwordFault(password, repeat);
