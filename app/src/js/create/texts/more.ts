/** Asked before a film is opened that another window may still be working on. */
export const LOCK_WARNING = [
  'Dieser Film ist noch in einem anderen Fenster offen — oder eine Sperre ist von einem abgestürzten Lauf übriggeblieben.',
  'OK = TROTZDEM ÖFFNEN. Nur wenn sicher kein zweites Fenster daran arbeitet, sonst kann Arbeit verlorengehen.',
  'ABBRECHEN = erst das andere Fenster schließen.',
].join('\n\n');

const LOCK_WARNING_ENGLISH = [
  'This film is still open in another window — or a lock was left behind by a run that crashed.',
  'OK = OPEN ANYWAY. Only do this if you are sure no second window is working on it, otherwise work can be lost.',
  'CANCEL = close the other window first.',
].join('\n\n');

/** What the dictionary lacks. */
export const MORE: Readonly<Record<string, string>> = Object.freeze({
  [LOCK_WARNING]: LOCK_WARNING_ENGLISH,
  'Shot hinzugefügt': 'Shot added',
  ' Ordner gefunden — SUCHEN zeigt sie.': ' folders found — FIND shows them.',
  unbekannt: 'unknown',
});
