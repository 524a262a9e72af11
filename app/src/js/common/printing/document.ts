/*
 * Turns a film into one HTML document for printing. `storyboardDocument` fetches the shots with
 * their places, collects the model names once for both the cover's notice and the footers, and
 * then lays out the cover and the sheets of cards. Pictures, date and watermark are handed in
 * through `Printed`, and no state is kept between calls. The markup relies on `STYLES` for its
 * layout, so class names and the variables `--aspect` and `--tone` have to agree with it.
 */
import { html, markup, type Markup } from '../../../../core/escape.ts';
import { hundredths } from '../../../../core/rounding.ts';
import { asText } from '../../../../core/values.ts';
import { lengthLabel, USUAL_SECONDS } from '../../../../core/lengths.ts';
import { shotPlaces, type ShotPlace } from '../../../../project/boardOrder.ts';
import type { Project, Shot } from '../../../../project/records.ts';
import { STYLES } from './styles.ts';

/** The storyboard as one printable document: a cover, and a sheet for every four shots. */

const SHOTS_PER_PAGE = 4;
/**
 * In characters; a name longer than this gets the smaller heading, 24pt instead of 38pt.
 */
const LONG_NAME = 40;

/**
 * Keyed by a shot's status; one that is not listed gets `NO_TONE`.
 */
const TONES: Readonly<Record<string, string>> = Object.freeze({ locked: '#22c55e', wip: '#f59e0b', missing: '#ef4444' });
const NO_TONE = '#8a8a8a';

/** What stands in the place of a model's name where none made the picture or the clip. */
const MADE_BY_HAND = new Set([
  '—', '-', '', 'manual', 'draw', 'drawn', 'import', 'imported clip', 'storyboard', 'video', 'bg', 'scene-render', 'scene-schema', 'greenscreen composite',
]);

export type Printed = {
  project: Project;
  /** Width and height of the frame, such as "2.39:1". */
  aspect: string;
  /**
   * When empty, the sheets carry none. The cover has none in either case.
   */
  watermark: string;
  /** The picture of a shot as a data address; nothing when there is none. */
  pictureOf(shot: Shot): string | undefined;
  /**
   * Printed as it is given, on the cover and in the foot of each sheet.
   */
  date: string;
};

/**
 * A shot without a duration counts with the usual length here, although its card shows no seconds.
 */
const runningTime = (shots: readonly Shot[]): string =>
  lengthLabel(shots.reduce((sum, { duration }) => sum + (duration || USUAL_SECONDS), 0));

/** A clip that was put before another background shows what a model has made, if the shot's clips before it did. */
export function modelsBehind(shots: readonly Pick<Shot, 'model' | 'videoModel' | 'videoVersions'>[]): string[] {
  const names = shots.flatMap(({ model, videoModel, videoVersions }) => {
    const behind = videoModel === 'Greenscreen composite' ? videoVersions.map((version) => version.model) : [];
    // Trimmed before the comparison, so that ' — ' is still recognised as no model.
    return [model, videoModel, ...behind].map((name) => asText(name).trim());
  });
  // Lower case serves only the lookup, so entries of `MADE_BY_HAND` must be in lower case, while
  // names are kept as written. The set keeps the order in which they first appear.
  return [...new Set(names.filter((name) => !MADE_BY_HAND.has(name.toLowerCase())))];
}

/**
 * The cover asks for this only when a model is named for pictures or clips; a text model alone
 * does not bring it up.
 */
const notice = (models: readonly string[], textModel: string): Markup => html`
  <div class="notice">
    <h2>AI-GENERATED CONTENT NOTICE</h2>
    This storyboard contains imagery and/or text generated with third-party AI services.
    Ownership of AI-generated output is governed by the respective service's terms.
    AI-generated images may not be eligible for copyright protection in all jurisdictions absent significant human modification.
    Names and likenesses appearing in generated imagery are fictional unless otherwise stated.
    <code>Imagery: ${models.join('  |  ')}${textModel && `  |  Text: ${textModel}`}</code>
  </div>`;

function cover({ project, date }: Printed, shots: readonly Shot[], models: readonly string[]): Markup {
  const { name, subtitle, description, acts, ai } = project;
  const figures = [[shots.length, 'SHOTS'], [acts.length, 'ACTS'], [runningTime(shots), 'TOTAL']] as const;
  return html`<section class="page cover">
    <p class="mark">STORYBOARD</p>
    <h1 class="${name.length > LONG_NAME && 'long'}">${name}</h1>
    ${subtitle && html`<p class="subtitle">${subtitle}</p>`}
    ${description && html`<p class="about">${description}</p>`}
    <div class="figures">${figures.map(([figure, label]) => html`<div><b>${figure}</b><span>${label}</span></div>`)}</div>
    <p class="date">Generated ${date}</p>
    ${models.length > 0 && notice(models, asText(ai?.model).trim())}
  </section>`;
}

/** Drawn, since not every system has a sign for it. */
const NOTE = html`<svg viewBox="0 0 16 16"><path d="M3 1.5h7l3 3v10H3zM5.5 7h5M5.5 9.5h5M5.5 12h3"/></svg>`;

/** Of seconds that come from frames, two places say enough. */
const secondsOf = (duration: number): string => (duration ? `${hundredths(duration)}s` : '');

/**
 * `position` counts from 1 through the whole film and is shown only when the shot has neither code
 * nor number, the third then as "03". Empty parts of the meta line are dropped along with their
 * dots, so a main shot without a duration shows just its act and layer.
 */
function card({ shot, act, layer }: ShotPlace, position: number, pictureOf: Printed['pictureOf']): Markup {
  const { code, num, title, status, type, duration, desc, notes } = shot;
  const picture = pictureOf(shot);
  const meta = [act.title, layer.title, secondsOf(duration), type === 'main' ? '' : asText(type).toUpperCase()];
  return html`<article class="card">
    <div class="frame">
      ${picture ? html`<img class="picture" src="${picture}">` : html`<div class="picture">⊘ NO IMAGE</div>`}
      <span class="number">${code || num || String(position).padStart(2, '0')}</span>
      <span class="status" style="--tone: ${TONES[status] ?? NO_TONE}">${asText(status).toUpperCase()}</span>
    </div>
    <div class="words">
      ${title ? html`<h3>${title}</h3>` : code && html`<h3 class="code">${code}</h3>`}
      <p class="meta">${meta.filter(Boolean).join(' · ')}</p>
      <p class="desc">${desc}</p>
      ${asText(notes).trim() && html`<p class="notes">${NOTE} ${notes}</p>`}
    </div>
  </article>`;
}

/** As large as usual, or as large as a long text can be to stay on the sheet. */
const watermarkOver = (text: string): Markup =>
  html`<div class="watermark" style="font-size: ${Math.min(72, Math.floor(1340 / [...text].length))}px">${text}</div>`;

export function storyboardDocument(printed: Printed): Markup {
  const { project, aspect, watermark, date, pictureOf } = printed;
  const places = shotPlaces(project);
  const models = modelsBehind(places.map(({ shot }) => shot));
  // "2.39:1" gives 2.39 and 1; the defaults fill in only for a part that is missing. A height
  // above the width later picks the portrait grid, four cards side by side, so a square frame
  // keeps two by two.
  const [width = 16, height = 9] = aspect.split(':').map(Number);
  // The index of each sheet's first shot: five shots give 0 and 4. The cover is page 1, so these
  // become "Page 2 of 3" and "Page 3 of 3". A film without shots prints its cover alone.
  const pages = Array.from({ length: Math.ceil(places.length / SHOTS_PER_PAGE) }, (_, index) => index * SHOTS_PER_PAGE);
  const head = [project.name, project.subtitle].filter(Boolean).join(' · ');
  const foot = [project.name || 'STORYBOARD', date, ...(models.length ? ['Contains AI-generated content'] : [])].join(' · ');

  // Browsers don't decode entities inside a style element, so the stylesheet goes in through
  // `markup`: an escaped `>` or quote would break its rules.
  return html`<html lang="en"><head><title>${project.name || 'Storyboard'}</title><style>${markup(STYLES)}</style></head>
    <body style="--aspect: ${width} / ${height}">
    ${cover(printed, places.map(({ shot }) => shot), models)}
    ${pages.map((first, index) => html`<section class="page">
      <header class="head"><b>${head}</b><span>Page ${index + 2} of ${pages.length + 1}</span></header>
      <div class="grid ${height > width && 'portrait'}">
        ${places.slice(first, first + SHOTS_PER_PAGE).map((place, at) => card(place, first + at + 1, pictureOf))}
      </div>
      <footer class="foot">${foot}</footer>
      ${watermark && watermarkOver(watermark)}
    </section>`)}
  </body></html>`;
}
