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
  'Trotzdem öffnen?': 'Open it anyway?',
  'Es ist noch etwas in Arbeit': 'Something is not finished yet',
  'ZEMRO arbeitet noch am offenen Film. Was nicht fertig ist, geht beim Wechsel verloren, auch wenn es bezahlt ist.':
    "ZEMRO is still working on the film that is open. Anything unfinished will be lost, even if you've paid for it.",
  OK: 'OK',
  'REST AUFTEILEN': 'SPLIT THE REST',
  'WELCHER FILM?': 'WHICH FILM?',
  'ALLE ZUSAMMEN': 'ALL TOGETHER',
  'Sie teilen sich dann ein Storyboard und eine Länge.': 'They then share one storyboard and one length.',
  'Das Storyboard ist bereit. Im Schritt SKRIPT macht NEU daraus einen Film.': 'The storyboard is ready. In the SCRIPT step, NEW makes a film of it.',
  'Der Entwurf bleibt auf diesem Rechner, bis er in einem Film ist.': 'The draft stays on this computer until it is in a film.',
  '⚠ Die Shots ließen sich nicht beiseitelegen. Sichere sie in einem Film, bevor du ZEMRO schließt.':
    '⚠ The shots could not be kept aside. Save them in a film before you close ZEMRO.',
  'Skripte lesen Claude oder ChatGPT. Dafür fehlt noch ein Schlüssel.': 'Claude or ChatGPT reads scripts. Neither has a key yet.',
  'Figuren-Blätter beschreibt Claude. Dafür fehlt noch ein Schlüssel.': 'Claude describes character sheets. It has no key yet.',
  'Clips brauchen einen Schlüssel von Atlas Cloud oder kie.': 'Clips need a key of Atlas Cloud or kie.',
  'Der Schlüssel ließ sich nicht speichern: ': 'The key could not be stored: ',
  'In den Einstellungen kannst du ihn hinterlegen.': 'You can store one in the settings.',
  'PDF fertig: ': 'PDF done: ',
  'Diese Bilder fehlen darin, weil ihre Dateien nicht mehr da sind: ': 'These pictures are missing in it, since their files are gone: ',
  'Hier hat sich inzwischen etwas geändert — bitte noch einmal ansehen. Bestellt ist nichts.':
    'Something has changed here meanwhile — please look at it again. Nothing was ordered.',
  'Ohne deinen Schnitt ausgeben?': 'Export without your edit?',
  'Dieser Film ist auf der Timeline geschnitten. Hier kommt er in der Reihenfolge des Storyboards heraus, ohne diesen Schnitt und seine Musik. Den geschnittenen Film gibst du im WORKSPACE unter „Editing“ aus.':
    'This film was edited on the timeline. From here it comes in the order of the storyboard, without that edit and its music. The edited film is exported in the WORKSPACE, under “Editing”.',
  'STORYBOARD AUSGEBEN': 'EXPORT THE STORYBOARD',
  'Ohne Sichern verlassen?': 'Leave without saving?',
  'Was du im offenen Blatt eingegeben hast, ist noch nicht gesichert und ginge verloren.':
    'What you have entered in the open sheet is not saved yet, and would be lost.',
  ' nicht begonnen:': ' not begun:',
  ' nicht begonnen.': ' not begun.',
  ' Clip(s) gehörten zu alten Bildern und liegen jetzt bei den Versionen.': ' clip(s) belonged to old pictures and are among the versions now.',
  ' Endbild(er) gehörten zu alten Bildern und liegen jetzt bei den Versionen.': ' last frame(s) belonged to old pictures and are among the versions now.',
  'Abbrechen — berechnet wird es vielleicht trotzdem': 'Stop it — it may be billed all the same',
  'Der Shot hat inzwischen etwas anderes bekommen. Das neue liegt bei seinen Versionen.':
    'The shot was given something else meanwhile. The new one is among its versions.',
  'Der Farbabgleich war am alten Bild gemessen und ist mit ihm weg.': 'The colour match was measured on the old picture, and is gone with it.',
  'Farbabgleich weg, weil am alten Bild gemessen: ': 'Colour match gone, as it was measured on the old picture: ',
  'Der Clip gehörte zum alten Bild und liegt jetzt bei den Versionen.': 'The clip belonged to the old picture and is among the versions now.',
  'Das Endbild gehörte zum alten Bild und liegt jetzt bei den Versionen.': 'The last frame belonged to the old picture and is among the versions now.',
  'Diese Fotos zählen mehr als der Text. Andere Kleidung gehört in den Text der Shots.':
    'These photos count for more than the text. Other clothes belong in the text of the shots.',
  'Nicht unter WER IST DRIN gewählt, darum ohne Foto:': 'Not chosen under WHO IS IN IT, so without a photo:',
  'Unter den Vorlagen ist kein Platz mehr für': 'No room among the references for',
  'Dieses Modell braucht eine Vorlage. Ohne sind:': 'This model needs a reference. There is none for:',
  ' ausgelassen: gelöscht oder inzwischen mit neuem Bild.': ' left out: deleted, or given another picture in the meantime.',
  '⚠ Das Figuren-Blatt ist fertig, ließ sich aber nicht eintragen. Es wartet in WORKSPACE bei den Figuren: ':
    '⚠ The character sheet is done, but could not be added. It waits in WORKSPACE, in the Characters Library: ',
});
