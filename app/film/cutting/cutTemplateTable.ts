/** How a cut breathes. All durations are in seconds. */
export type CutTemplate = {
  /**
   * The name for people, which may differ from the key: `doku` is shown as Documentary and
   * `commercial` as Car Commercial. listCutTemplates hands out both side by side. Lookups in
   * cutStyleFor compare keys only, ignoring case and outer blanks, so "TrueCrime" finds a style
   * and "True Crime" with its space does not.
   */
  label: string;
  /** The shortest and the longest a silent shot may stand. */
  min: number;
  /**
   * Not a hard ceiling: an authored duration above it raises it, so a 12 second shot second in an
   * action cut comes to 12 * 0.7 * 1.257 = 10.56 although `max` is 4. Spoken and locked shots skip
   * the range altogether. The ceiling and the clip's footage are applied after `min`, so a short
   * clip can leave a shot below the floor.
   */
  max: number;
  /** The scale on each shot's authored duration. */
  mod: number;
  /** How far lengths vary from shot to shot, 0 to 1. */
  rhythm: number;
  /** Breathing time of a spoken line whose length is estimated. */
  voPad: number;
  /** The tail after a measured voice; absent: `voPad`. */
  voTail?: number;
  /**
   * One kind for the whole film; applyCutTemplate returns it once, not per join. In the table
   * `cut` goes with a `tDur` of 0 and the other two with a positive one, and a new entry should
   * keep that pairing, because a `tDur` of 0 is passed on as it is, whatever the kind.
   */
  transition: 'cut' | 'crossfade' | 'dipblack';
  /** The overlap of a transition. */
  tDur: number;
  /** The sound's fade at the joins. */
  audioFade: number;
  /** Whether the finished film's loudness is evened out. */
  normalize: boolean;
  /** What the breakdown of a script is told about the feel of the cut. */
  hint: string;
  /** Learned from a reference film: relative shot lengths from the film's beginning to its end, and its tempo. */
  pacing?: number[];
  /**
   * Shot lengths follow `pacing`, not this number. The curve is stretched over the film and read
   * between its points: [1.2, 0.8] over three silent shots gives 1.2, 1 and 0.8, so 3 seconds each
   * become 3.6, 3 and 2.4 in an otherwise uniform style. Fewer than two points count as a flat 1.
   * No entry of the table sets either field.
   */
  bpm?: number;
};

/** The order is the order of every list. */
export const CUT_TEMPLATES = Object.freeze({
  drama: {
    label: 'Drama',
    min: 2.8, max: 10, mod: 1.3, rhythm: 0.12, voPad: 0.9,
    transition: 'crossfade', tDur: 0.6, audioFade: 0.4, normalize: true,
    hint:
      'CUT FEEL — Drama: slow, patient pacing. Hold on faces and reactions; let beats breathe. ' +
      'Few cuts per scene (master + OTS + reaction CUs). Prefer longer shot durations. ' +
      'Dialogue shots stay on screen for the full spoken line.',
  },
  truecrime: {
    label: 'True Crime',
    min: 2.4, max: 8, mod: 1.1, rhythm: 0.16, voPad: 0.8,
    transition: 'dipblack', tDur: 0.45, audioFade: 0.3, normalize: true,
    hint:
      "CUT FEEL — True Crime, edited with a seasoned documentary editor's hand " +
      '(think a prestige streaming docuseries cutter): measured, ominous build, NOT mechanical. ' +
      'Vary the rhythm like a human editor — long patient holds on a face, an object, an empty location, ' +
      'then a deliberate evidence insert that lands on a narration beat. Let silence and the narrator BREATHE; ' +
      'hold a beat after a revelation before cutting. Sit on reactions; cut on the look, the turn, the realisation — ' +
      'never just on the word. Establisher → detail/evidence insert → slow push-in → reaction. ' +
      'Medium-to-long shots leaning long; the occasional sharper cut for a hard fact. ' +
      'Dips to black separate chapters. Every spoken line runs its full length plus a breath.',
  },
  doku: {
    label: 'Documentary',
    min: 3, max: 12, mod: 1.4, rhythm: 0.1, voPad: 0.7,
    transition: 'crossfade', tDur: 0.5, audioFade: 0.4, normalize: true,
    hint:
      'CUT FEEL — Documentary: long observational takes, one beat per shot. Steady and unhurried, B-roll holds. ' +
      'Longer durations, gentle dissolves; interview/voice lines run their full length.',
  },
  anime: {
    label: 'Anime',
    min: 1.2, max: 7, mod: 1.05, rhythm: 0.35, voPad: 0.5,
    transition: 'cut', tDur: 0, audioFade: 0.05, normalize: false,
    hint:
      'CUT FEEL — Anime: contrast long hold-frames (3-4s on a single composition) with bursts of short impact cuts. ' +
      'Hard cuts, dramatic angles. Dialogue shots still hold for the spoken line.',
  },
  horror: {
    label: 'Horror',
    min: 2.2, max: 12, mod: 1.35, rhythm: 0.38, voPad: 0.9,
    transition: 'dipblack', tDur: 0.7, audioFade: 0.5, normalize: true,
    hint:
      'CUT FEEL — Horror: long dread holds that let tension build, then occasional sudden shock cuts. ' +
      'Wide range of shot lengths, leaning LONG. Dips to black; let silence and dialogue sit fully before cutting.',
  },
  action: {
    label: 'Action',
    min: 0.8, max: 4, mod: 0.7, rhythm: 0.28, voPad: 0.4,
    transition: 'cut', tDur: 0, audioFade: 0.04, normalize: false,
    hint:
      'CUT FEEL — Action: fast and kinetic for the fight beats, short shots. ' +
      'Wide for geography → medium for the move → CU for impact. Hard cuts. ' +
      'BUT any line of dialogue still holds long enough to be heard.',
  },
  comedy: {
    label: 'Comedy',
    min: 1.6, max: 6, mod: 1, rhythm: 0.18, voPad: 0.55,
    transition: 'cut', tDur: 0, audioFade: 0.06, normalize: true,
    hint:
      'CUT FEEL — Comedy: hold the beat for the joke, cut on the punchline/reaction. Hard cuts, crisp. ' +
      'Give every spoken line its full delivery — timing is the joke.',
  },
  commercial: {
    label: 'Car Commercial',
    min: 0.6, max: 3.5, mod: 0.6, rhythm: 0.3, voPad: 0.4,
    transition: 'cut', tDur: 0, audioFade: 0.05, normalize: true,
    hint:
      'CUT FEEL — Car Commercial: glossy, rhythmic, escalating. ' +
      'Short beat-hard cuts on product detail, motion, badge, hero reveal. Punchy. ' +
      'Tagline/VO lines hold long enough to register.',
  },
  advertising: {
    label: 'Advertising (general)',
    min: 1, max: 5, mod: 0.8, rhythm: 0.22, voPad: 0.6,
    transition: 'cut', tDur: 0, audioFade: 0.06, normalize: true,
    hint:
      'CUT FEEL — Advertising: fast, clear, optimistic. Hook fast (short cuts up front), then let the product hero, ' +
      'the benefit moment and the reaction BREATHE — those beats are the sell, do not clip them. ' +
      'Hard cuts on the rhythm; slow-motion/speed-ramp only on the enjoyment or effect moment. ' +
      'One idea per shot, nothing decorative. Every VO line and the tagline run their FULL length plus a breath; ' +
      'the brand endframe holds long enough to read the logo and claim.',
  },
  tvseries: {
    label: 'TV Series',
    min: 1.8, max: 7, mod: 1.05, rhythm: 0.18, voPad: 0.7,
    transition: 'crossfade', tDur: 0.4, audioFade: 0.3, normalize: true,
    hint:
      'CUT FEEL — TV Series: balanced episodic pacing. Scene-driven coverage, clear establishers, ' +
      'steady dialogue cutting. Soft crossfades on scene changes; dialogue shots run their spoken length.',
  },
  fantasy: {
    label: 'Fantasy',
    min: 2.4, max: 11, mod: 1.3, rhythm: 0.22, voPad: 0.9,
    transition: 'crossfade', tDur: 0.6, audioFade: 0.4, normalize: true,
    hint:
      'CUT FEEL — Fantasy: epic and immersive. Let sweeping establishers and magic-hour vistas BREATHE ' +
      'with long patient holds, then quicken for a chase, a spell or a fight before settling again. ' +
      'Wide range of shot lengths leaning long; wonder over speed. Soft crossfades on scene changes, ' +
      'hard cuts inside an action beat. Every spoken line of dialogue holds for its full delivery.',
  },
  uniform: {
    label: 'Uniform (no genre)',
    min: 0.5, max: 600, mod: 1, rhythm: 0, voPad: 0.5,
    transition: 'cut', tDur: 0, audioFade: 0, normalize: false,
    hint: '',
  },
} as const satisfies Record<string, CutTemplate>);

/**
 * Taken from the table itself, so a new entry extends it without a second list. That works because
 * `satisfies` checks the entries but keeps their literal keys, where an annotation as Record would
 * widen them to string. The type says nothing about text that arrives at run time: templateOf
 * tests such a key with Object.hasOwn before it casts. A renamed key is therefore no error for old
 * text, which cutStyleFor answers with null and templateOf with the default.
 */
export type CutTemplateKey = keyof typeof CUT_TEMPLATES;

/**
 * Stands in for unknown keys in templateOf and fills the fields that a learned template lacks, so
 * a change to this entry reaches those styles too. With `mod` 1 and `rhythm` 0 it leaves a silent
 * shot at its authored length between 0.5 and 600 seconds, and a learned template of only `mod` 2
 * turns 3 seconds into 6. `satisfies` makes the compiler refuse a key that the table doesn't have.
 */
export const DEFAULT_KEY = 'uniform' satisfies CutTemplateKey;
