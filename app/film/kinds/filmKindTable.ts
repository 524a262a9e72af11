export type KindSetting = 'preset' | 'look' | 'cut';

export type FilmKind = {
  label: string;
  /** Ids in the catalogues of presets, looks and cut templates; empty: set nothing. */
  preset: string;
  look: string;
  cut: string;
  blurb: string;
  /** What people call the kind, in lower case. */
  words: readonly string[];
  /** Why a setting is only the nearest there is, said to the user. */
  substituted?: Partial<Record<KindSetting, string>>;
};

/** The order decides which kind wins when a text names several. */
export const FILM_KINDS = Object.freeze({
  horror: {
    label: 'Horror',
    preset: 'zolt-horror-dop',
    look: 'horror',
    cut: 'horror',
    blurb: 'Dunkel, lange Dread-Holds, harte Schnitte im Schock.',
    words: ['horror', 'grusel', 'gruselfilm', 'scary', 'creepy', 'slasher', 'thriller', 'sci-fi-horror'],
  },
  action: {
    label: 'Action',
    preset: 'action-combat',
    look: 'action',
    cut: 'action',
    blurb: 'Kurze Shots, harte Schnitte, kühler Kontrast.',
    words: ['action', 'kampf', 'fight', 'combat', 'chase', 'verfolgung', 'actionfilm'],
  },
  drama: {
    label: 'Drama',
    preset: 'classic-drama',
    look: 'drama',
    cut: 'drama',
    blurb: 'Lange Einstellungen, warmes Naturlicht, Blenden statt harter Schnitte.',
    words: ['drama', 'charakterdrama', 'spielfilm', 'feature', 'character'],
  },
  truecrime: {
    label: 'True Crime',
    preset: 'true-crime-dop',
    look: 'truecrime',
    cut: 'truecrime',
    blurb: 'Kalt, dokumentarisch, methodisch.',
    words: ['true crime', 'truecrime', 'kriminalfall', 'crime', 'kriminal', 'doku-krimi'],
  },
  documentary: {
    label: 'Dokumentarfilm',
    preset: 'documentary-verite',
    look: 'doku',
    cut: 'doku',
    blurb: 'Vorhandenes Licht, unposierte Kadrierung, ruhiger Schnitt.',
    words: ['doku', 'dokumentation', 'dokumentarfilm', 'documentary', 'verite', 'reportage'],
  },
  anime: {
    label: 'Anime',
    preset: 'anime-stylized',
    look: 'anime',
    cut: 'anime',
    blurb: 'Cel-Shading, extreme Winkel, Key-Frame-Rhythmus.',
    words: ['anime', 'manga', 'zeichentrick', 'cartoon', 'animation'],
  },
  carcommercial: {
    label: 'Auto-Werbung',
    preset: 'car-commercial',
    look: 'commercial',
    cut: 'commercial',
    blurb: 'Hochglanz-Reflexionen, sehr kurze Beats, Hero-Reveal.',
    words: ['auto', 'car', 'automobil', 'fahrzeug', 'carcommercial', 'autowerbung', 'car commercial'],
  },
  advertising: {
    label: 'Werbung (allgemein)',
    preset: 'advertising-commercial',
    look: 'advertising',
    cut: 'advertising',
    blurb: 'Schneller Aufhänger, dann Produkt und Reaktion atmen lassen.',
    words: ['werbung', 'werbefilm', 'werbespot', 'spot', 'commercial', 'advertising', 'ad', 'produktfilm'],
  },
  'advertising-luxury': {
    label: 'Werbung — Luxus',
    preset: 'advertising-luxury',
    look: 'advertising',
    cut: 'advertising',
    blurb: 'Zurückgenommen, editorial, wenige sehr ruhige Bilder.',
    words: ['luxus', 'luxury', 'premium', 'edel', 'hochwertig', 'parfum', 'uhren', 'mode'],
  },
  musicvideo: {
    label: 'Musikvideo',
    preset: 'music-video',
    look: 'action',
    cut: 'action',
    blurb: 'Bildstark und schnell — ZEMRO hat keinen eigenen Musikvideo-Look.',
    words: ['musikvideo', 'music video', 'musicvideo', 'clip', 'song', 'band', 'mv'],
    substituted: {
      look: 'Es gibt keinen eigenen Musikvideo-Look; „action" ist der nächstliegende (kontrastreich, kinetisch).',
      cut:
        'Es gibt keine eigene Musikvideo-Schnittvorlage; „action" kommt dem Beat-Schnitt am nächsten. ' +
        'Die Längen selbst gehören auf den Takt gesetzt.',
    },
  },
  musical: {
    label: 'Musical',
    preset: 'oklahoma-musical',
    look: 'drama',
    cut: 'drama',
    blurb: 'Bühnenhaft erzählt, lange Nummern.',
    words: ['musical', 'bühne', 'buehne', 'stage', 'oklahoma', 'gesangsnummer'],
    substituted: {
      look: 'Es gibt keinen eigenen Musical-Look; „drama" ist der nächstliegende (warm, klassisch komponiert).',
      cut: 'Es gibt keine eigene Musical-Schnittvorlage; „drama" hält die Nummern lang genug.',
    },
  },
  tvseries: {
    label: 'Serie',
    preset: 'classic-drama',
    look: 'tvseries',
    cut: 'tvseries',
    blurb: 'Durchgehender Serienlook, ausgewogener Rhythmus.',
    words: ['serie', 'series', 'tv', 'staffel', 'episode', 'folge', 'tvserie', 'streaming'],
    substituted: {
      preset:
        'Es gibt keine eigene Serien-Regievorlage; „Classic Drama" zerlegt am ähnlichsten. ' +
        '(Ohne diese Angabe würde still die HORROR-Vorlage greifen — das ist die Vorgabe im Projektschema.)',
    },
  },
  comedy: {
    label: 'Komödie',
    preset: 'classic-drama',
    look: 'comedy',
    cut: 'comedy',
    blurb: 'Helles Licht, freundliche Palette, Timing auf die Pointe.',
    words: ['komödie', 'komoedie', 'comedy', 'lustig', 'humor', 'sitcom', 'witzig'],
    substituted: {
      preset:
        'Es gibt keine eigene Komödien-Regievorlage; „Classic Drama" zerlegt am ähnlichsten. ' +
        '(Ohne diese Angabe würde still die HORROR-Vorlage greifen.)',
    },
  },
  fantasy: {
    label: 'Fantasy',
    preset: 'classic-drama',
    look: 'fantasy',
    cut: 'fantasy',
    blurb: 'Große Vistas, Magic Hour, malerische Farbe.',
    words: ['fantasy', 'fantasie', 'märchen', 'maerchen', 'mythos', 'magie', 'elfen', 'mittelalter'],
    substituted: {
      preset:
        'Es gibt keine eigene Fantasy-Regievorlage; „Classic Drama" zerlegt am ähnlichsten. ' +
        '(Ohne diese Angabe würde still die HORROR-Vorlage greifen.)',
    },
  },
  neutral: {
    label: 'Neutral / unentschieden',
    preset: 'neutral-structural',
    look: '',
    cut: 'uniform',
    blurb: 'Nur Struktur, kein aufgezwungener Look — gut, wenn der Stil noch offen ist.',
    words: [
      'neutral', 'egal', 'weiß nicht', 'weiss nicht', 'unentschieden', 'offen', 'struktur', 'erstmal ohne',
    ],
  },
} as const satisfies Record<string, FilmKind>);

export type KindKey = keyof typeof FILM_KINDS;
