/*
 * Serves a list of selectable looks and the prompt text behind each, from a table that is fixed
 * when the module loads. app/film/looks/promptStyles.ts exports the same names and has the same
 * keys and labels, with wording of its own, so the import path decides which text reaches a
 * prompt. filmLook.ts imports the one in its own folder, and therefore a change of words here does
 * not show in effectiveStylePrefix. Control is simple: the table fills a map once, lookText reads
 * the map, and listStyleLooks reads the table.
 */
import { oneLine } from '../core/values.ts';

/**
 * Leaves out the prompt text, which LOOKS adds to its entries by an intersection type, so that
 * code handling a list of looks depends on key and label alone. To get from a listed look to its
 * text, pass the key to lookText; the label will not always do. 'Drama' happens to work once
 * lowered, but 'True Crime' becomes 'true crime', which is not the key 'truecrime', and gives the
 * empty text.
 */
export type StyleLook = { key: string; label: string };

/**
 * Notes of a cinematographer on light, lens, grain and colour, put into every image and clip prompt of a film. They
 * never say who or what is in the picture: whatever is named here would appear in every shot.
 */
const LOOKS: readonly (StyleLook & { text: string })[] = [
  {
    key: 'drama',
    label: 'Drama',
    text: `
      Dramatic feature film: soft motivated light from one side and deep shade on the other, so that faces are modelled
      and never flat; spherical 50 to 85mm primes near wide open, the background falling away gently; warm highlights,
      olive and umber shadows, restrained saturation, true skin; blacks that keep their detail; fine organic 35mm grain`,
  },
  {
    key: 'truecrime',
    label: 'True Crime',
    text: `
      Prestige true-crime documentary: overcast daylight or a single weak practical, low key, large areas left in shadow;
      anamorphic lens at a shallow stop, light haze between camera and subject; desaturated teal and slate grey, pale skin,
      cold police blue as the only accent at night; dull highlights without gloss; 16mm grain; sober, never sensational`,
  },
  {
    key: 'doku',
    label: 'Documentary',
    text: `
      Observational documentary: only the light that was there, its mixed colour temperatures left in; a working zoom in
      the middle of its range, medium depth of field; neutral, slightly muted colour, soft contrast, a window allowed to
      clip; unretouched skin; a little sensor noise; nothing lit, arranged or beautified`,
  },
  {
    key: 'anime',
    label: 'Anime',
    text: `
      Hand-drawn 2D anime: cel shading in two or three flat tones with hard shadow edges, ink outlines of varying weight,
      backgrounds painted in gouache; graphic light with a strong rim and long geometric shadows; a limited palette with
      one luminous accent colour; clean line and flat colour, no photographic texture, no film grain, no 3D render`,
  },
  {
    key: 'horror',
    label: 'Horror',
    text: `
      Atmospheric horror: one motivated hard source and no fill, more than half of the frame in black; light from the side
      or from below that cuts edges instead of showing surfaces; wide anamorphic lens, thin haze in the beam; cold
      cyan-grey shadows, bloodless skin, deep red as the only saturated colour; a stop underexposed, coarse high-speed
      grain`,
  },
  {
    key: 'action',
    label: 'Action',
    text: `
      Action film: hard directional key and a strong rim that separates the figure from the background; 24 to 40mm lenses
      close to the subject, deep focus so that the geography stays readable; fast shutter, crisp edges; steel-blue shadows
      against amber practical light, dense clean blacks; sweat, dust and scuffed metal rendered tactile; fine grain`,
  },
  {
    key: 'comedy',
    label: 'Comedy',
    text: `
      Comedy: bright high-key light from large soft sources, open shadows, every face readable; 28 to 40mm lenses with deep
      focus from foreground to background; a friendly, clear palette of cream, sky blue and tomato red, slightly lifted
      saturation, healthy skin; crisp, clean picture, hardly any grain`,
  },
  {
    key: 'commercial',
    label: 'Car Commercial',
    text: `
      High-end automotive commercial: reflections do the lighting, long softbox streaks that run along curved surfaces and
      draw their form; blue hour or low sun, wet dark ground that mirrors the light; 35 to 85mm, razor-sharp; graphite and
      midnight blue against one warm gold accent; dense clean blacks, highlights held without clipping; spotless, no
      grain`,
  },
  {
    key: 'advertising',
    label: 'Advertising',
    text: `
      Contemporary advertising: generous soft daylight with gentle fill and clean white balance; 35 to 50mm, just shallow
      enough to lift the subject off its background; fresh true colours with one clear accent, natural healthy skin, a
      crisp highlight on every surface; tidy and uncluttered, bright without washing out, no grain, no moody shadow`,
  },
  {
    key: 'tvseries',
    label: 'TV Series',
    text: `
      Prestige television series: soft motivated key at a steady contrast, practical lamps in the depth of the room; 32 to
      75mm on a large sensor, medium depth of field; neutral-cool shadows, warm skin, moderate saturation, smooth highlight
      roll-off; very fine grain; the same exposure and palette from scene to scene`,
  },
  {
    key: 'fantasy',
    label: 'Fantasy',
    text: `
      Epic fantasy film: low magic-hour sun breaking through mist, the distance stacked in paler and paler layers; painterly
      colour, copper and old gold against moss green and far blue; soft contrast, deep focus on wide views and a gentle
      fall-off up close; stone, wool, leather and bark with hand-made texture; light grain; a real place, not a game render`,
  },
  {
    key: 'dravo',
    label: 'Dravo Warm',
    text: `
      Warm naturalistic commercial: late-afternoon daylight through large windows, bounced once and left alone; 35 to 50mm
      at a moderate stop; honey, linen and pale wood tones, gently desaturated, lifted blacks, mild contrast, no
      teal-and-orange; skin as it is, lines and freckles included; a trace of fine grain`,
  },
  {
    key: 'ossilane',
    label: 'Ossilane Symmetry',
    text: `
      Perfectly symmetrical, dead-centred frame: camera level and square to the back wall, the vanishing point in the exact
      middle; characters stand on the centre line or mirrored left and right of it, facing the lens or in clean profile;
      wide-angle lens, deep focus; flat frontal light with hardly a shadow; pastel palette of powder pink, mint, butter
      yellow and pale blue with one brick-red accent; matte painted surfaces, fine grain`,
  },
];

/**
 * Computed once, so a lookup costs no more than trimming and lowering the key. A new look needs
 * only an entry in LOOKS: it is then both listed and found. Its key must be written in lower case,
 * because lookText lowers the key it is given: 'TVSeries' is looked up as 'tvseries'. A key that
 * is missing here is no error but gives the empty text, so a misspelt one shows only in a prompt
 * that lacks its look.
 */
const TEXTS: ReadonlyMap<string, string> = new Map(LOOKS.map(({ key, text }) => [key, oneLine(text)]));

/**
 * The order of LOOKS is the order of the answer, so moving an entry there moves it in the list.
 * Each call maps afresh, and the caller owns what it gets. A field added to the entries of LOOKS
 * stays inside this module until it is also named in this mapping and in StyleLook.
 */
export const listStyleLooks = (): StyleLook[] => LOOKS.map(({ key, label }) => ({ key, label }));

/** What a look adds to a prompt; the empty text for a key that names none. */
export const lookText = (key: string): string => TEXTS.get(key.trim().toLowerCase()) ?? '';
