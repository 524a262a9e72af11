/*
 * Keeps a fixed table of looks and answers two questions about it: which ones can be offered, and
 * what text one of them adds to a prompt. On loading, the table is turned into a map from key to
 * text, and lookText reads only that map. filmLook.ts relies on the empty answer for an unknown
 * key: by it, it tells whether the genre of a cut is also a look and whether a wanted look can be
 * ordered. It then joins the text behind the author's own style words. Nothing here changes after
 * loading, so the functions may be called in any order.
 */
import { oneLine } from '../../core/values.ts';

/**
 * The part of a look that can be listed. The key is what lookText finds the prompt text by, and
 * the label is only for showing, so a label can be reworded freely. A key cannot: a film whose
 * lookStyle still holds the old one would get the empty text from lookText, without an error.
 */
export type StyleLook = { key: string; label: string };

/**
 * Notes of a cinematographer on light, lens, grain and colour, put into every image and clip prompt of a film, from the
 * landscape to the eye. They never say who or what is in the picture: a window named here would appear in every shot.
 */
const LOOKS: readonly (StyleLook & { text: string })[] = [
  {
    key: 'drama',
    label: 'Drama',
    text: `
      Dramatic feature film: soft motivated light from one side and deep shade on the other, modelled and never flat;
      spherical 35 to 85mm primes, the background falling away gently; warm highlights against cooler, quiet shadows,
      restrained saturation, true skin tones; blacks that keep their detail; fine organic 35mm grain`,
  },
  {
    key: 'truecrime',
    label: 'True Crime',
    text: `
      Prestige true-crime documentary: low key, large areas left in shadow, flat grey light by day and one weak source
      by night; anamorphic lens at a shallow stop, light haze between camera and subject; desaturated teal and slate
      grey, pale skin tones, a cold signal blue as the only accent; dull highlights without gloss; 16mm grain; sober,
      never sensational`,
  },
  {
    key: 'doku',
    label: 'Documentary',
    text: `
      Observational documentary: only the light that was there, its mixed colour temperatures left in; a working zoom in
      the middle of its range, medium depth of field; neutral, slightly muted colour, soft contrast, the brightest spot
      allowed to clip; unretouched skin; a little sensor noise; nothing lit, arranged or beautified`,
  },
  {
    key: 'anime',
    label: 'Anime',
    text: `
      Hand-drawn 2D anime: cel shading in two or three flat tones with hard shadow edges, ink outlines of varying
      weight, backgrounds painted in gouache; graphic light with a strong rim and long geometric shadows; a limited
      palette with one luminous accent colour; clean line and flat colour, no photographic texture, no film grain, no 3D
      render`,
  },
  {
    key: 'horror',
    label: 'Horror',
    text: `
      Atmospheric horror: one motivated hard source and no fill, more than half of the frame in black; light from the
      side or from below that cuts edges instead of showing surfaces; wide anamorphic lens, thin haze in the beam; cold
      cyan-grey shadows, bloodless skin, deep red as the only saturated colour; a stop underexposed, coarse high-speed
      grain`,
  },
  {
    key: 'action',
    label: 'Action',
    text: `
      Action film: hard directional key and a strong rim that cuts the subject out of its background; 24 to 40mm lenses,
      deep focus so that the geography stays readable; fast shutter, crisp edges; high contrast, steel-blue shadows
      against one hot accent, dense clean blacks; rough, tactile surfaces; fine grain`,
  },
  {
    key: 'comedy',
    label: 'Comedy',
    text: `
      Comedy: bright high-key light from large soft sources, open shadows, everything readable at a glance; 28 to 40mm
      lenses with deep focus from foreground to background; a friendly, clear palette of cream, sky blue and tomato red,
      slightly lifted saturation, healthy skin; crisp, clean picture, hardly any grain`,
  },
  {
    key: 'commercial',
    label: 'Car Commercial',
    text: `
      High-end automotive commercial: reflections do the lighting, long soft streaks that run along curved surfaces and
      draw their form; dark surfaces mirror the light; 35 to 85mm, razor-sharp; graphite and midnight blue against one
      warm gold accent; dense clean blacks, highlights held without clipping; spotless, no grain`,
  },
  {
    key: 'advertising',
    label: 'Advertising',
    text: `
      Contemporary advertising: generous soft light with gentle fill and clean white balance, airy by day and still open
      by night; 35 to 50mm, just shallow enough to lift the subject off its background; fresh true colours with one
      clear accent, natural skin tones, a crisp highlight on every surface; tidy and uncluttered, bright without washing
      out, no grain, no moody shadow`,
  },
  {
    key: 'tvseries',
    label: 'TV Series',
    text: `
      Prestige television series: soft motivated key at a steady contrast, light and shade alternating into the depth;
      32 to 75mm on a large sensor, medium depth of field; neutral-cool shadows, warm skin, moderate saturation, smooth
      highlight roll-off; very fine grain; the same exposure and palette from scene to scene`,
  },
  {
    key: 'fantasy',
    label: 'Fantasy',
    text: `
      Epic fantasy film: soft golden light by day, one warm glow against deep blue by night, the distance stacked in
      paler and paler layers; painterly colour, copper and old gold against moss green and far blue; soft contrast, deep
      focus on wide views and a gentle fall-off up close; weathered, hand-made texture on everything; light grain; a
      real place, not a game render`,
  },
  {
    key: 'dravo',
    label: 'Dravo Warm',
    text: `
      Warm naturalistic commercial: one broad, soft source, bounced once and left alone, warm by day and by night; 35 to
      50mm at a moderate stop; honey, linen and pale wood tones, gently desaturated, lifted blacks, mild contrast, no
      teal-and-orange; surfaces as they are, never smoothed; a trace of fine grain`,
  },
  {
    key: 'ossilane',
    label: 'Ossilane Symmetry',
    text: `
      Perfectly symmetrical, dead-centred frame: camera level and square to the back wall, the vanishing point in the
      exact middle; whatever the action places in the frame sits on the centre line or mirrored left and right of it,
      square to the lens or in clean profile; wide-angle lens, deep focus; flat frontal light with hardly a shadow; pastel palette of powder pink,
      mint, butter yellow and pale blue with one brick-red accent; matte painted surfaces, fine grain`,
  },
];

/**
 * Passed through oneLine because the template literals carry their own line breaks and
 * indentation. Keys in the table have to be lower case and without spaces around them, since
 * lookText trims and lowers what it is asked for but not what is stored: ' Horror ' finds
 * 'horror', while an entry keyed 'Horror' could not be found at all. If two entries shared a key,
 * the later text would win here, though both would be listed.
 */
const TEXTS: ReadonlyMap<string, string> = new Map(LOOKS.map(({ key, text }) => [key, oneLine(text)]));

/**
 * Builds new objects in the order of the table, so a caller can sort or change its list without
 * touching LOOKS. Copying key and label by name also keeps the long text out: returning the
 * entries themselves would satisfy the type, but the text would still travel with them.
 */
export const listStyleLooks = (): StyleLook[] => LOOKS.map(({ key, label }) => ({ key, label }));

/** What a look adds to a prompt; the empty text for a key that names none. */
export const lookText = (key: string): string => TEXTS.get(key.trim().toLowerCase()) ?? '';
