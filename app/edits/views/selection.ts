import { readNumber, shortened, type Dict } from '../../core/values.ts';
import { taggedCast } from '../../film/cast/presence.ts';
import { voDialogueOf } from '../../film/speech/dialogue.ts';
import { namedBy, namingNone, shotHasImage } from '../../film/shots/paidWork.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Project, ScriptScene, Shot, VoiceLine } from '../../project/records.ts';
import { numberOfScene, sceneFinder, scenesByNumber } from '../../project/scenes.ts';
import { shotNames, type ShotName } from '../../project/shotNames.ts';
import { namesIn } from '../reading.ts';
import type { Known } from '../types.ts';
import { sourceIn, type Source, type SourceText } from './sourceText.ts';
import { directionsOf, spaceIn, type Directions, type Space } from './space.ts';

/** The shots somebody names or has marked, with what a model needs to write for them or to judge their stills. */

type Marked = Pick<Known, 'selectedShotIds'>;

/** Names win over marks. */
function meantBy(project: Project, names: readonly string[], { selectedShotIds }: Marked) {
  if (names.length) return { source: 'codes', isMeant: namedBy(project, names) } as const;
  const marked = new Set(selectedShotIds);
  return marked.size ? ({ source: 'selection', isMeant: ({ id }: Shot) => marked.has(id) } as const) : undefined;
}

function unknownTold(project: Project, names: readonly string[], shots: readonly Shot[]): { unknownCodes?: string[] } {
  const unknownCodes = namingNone(project, names, shots);
  return unknownCodes.length ? { unknownCodes } : {};
}

export const SELECT_CAP = 60;

export type SelectedShot = SourceText & ShotName & Space & Directions & {
  title?: string;
  /** In full: it is what is to be rewritten. */
  prompt: string;
  hasImage: boolean;
  characters: { name: string; look: string; refCount: number }[];
  refImageCount: number;
  cine?: string;
  vo?: string;
  /** Who says it, or who says which line of a dialogue. */
  speaker?: string;
  lines?: VoiceLine[];
  sceneNum?: number;
};

export type Selection = {
  source: 'codes' | 'selection' | 'all';
  count: number;
  shots: SelectedShot[];
  /** By number, so that a scene comes along once for all of its shots. */
  scenes: Record<string, Pick<ScriptScene, 'slug' | 'text'>>;
  scenesNote: string;
  withoutSourceText?: number;
  sourceTextNote?: string;
  truncated?: true;
  totalMatched?: number;
  unknownCodes?: string[];
  note?: string;
};

export function selectedShots(project: Project, input: Dict, marked: Marked): Selection {
  const nameOf = shotNames(project);
  const sourceOf = sourceIn(project);
  const spaceOf = spaceIn(project);
  const screenplay = scenesByNumber(project.ai.script);
  const sceneOf = sceneFinder(project.ai.script);
  const rowOf = (shot: Shot): SelectedShot => {
    // Scenes come along once for all of their shots.
    const { scene: _, ...source } = sourceOf(shot);
    const characters = taggedCast(project, shot).map(({ name, description, references }) => ({
      name: name || 'Character',
      look: shortened(description, 220),
      refCount: references.length,
    }));
    const [cine, vo, speaker] = [shot.cine, shot.vo, shot.voSpeaker].map((text) => text?.trim());
    const dialogue = vo && voDialogueOf(shot);
    return {
      ...nameOf(shot),
      ...(shot.title && { title: shot.title }),
      prompt: shot.desc,
      hasImage: shotHasImage(shot),
      characters,
      refImageCount: characters.reduce((sum, { refCount }) => sum + refCount, shot.references.length),
      ...source,
      ...(cine && { cine }),
      ...spaceOf(shot),
      ...directionsOf(shot),
      ...(vo && { vo }),
      ...(dialogue ? { lines: dialogue } : vo && speaker && { speaker }),
      // Nobody may look up the scene of another shot under it.
      ...(shot.sceneNum && (sceneOf(shot) ?? !screenplay.has(shot.sceneNum)) && { sceneNum: shot.sceneNum }),
    };
  };

  const names = namesIn(input, 'codes');
  const { source, isMeant } = meantBy(project, names, marked) ?? { source: 'all', isMeant: () => true };
  const meant = boardShots(project).filter(isMeant);
  const shots = meant.slice(0, SELECT_CAP).map(rowOf);
  const scenes = shots.flatMap(({ sceneNum }) => screenplay.get(sceneNum ?? NaN) ?? []);
  const withoutText = shots.filter(({ noSourceText }) => noSourceText).length;
  const notes = [
    shots.length < meant.length &&
      `Showing the first ${shots.length} of ${meant.length} shots. Work in batches: pass an explicit \`codes\` list or ` +
        'select shots on the board to target the rest.',
    !screenplay.size &&
      'No screenplay is stored for this project (imported before scripts were kept, or built by hand), so `scenes` is ' +
        "empty — write the prompts from each shot's existing text.",
  ].filter(Boolean);
  return {
    source,
    count: shots.length,
    shots,
    scenes: Object.fromEntries(scenes.map((scene) => [numberOfScene(scene), { slug: scene.slug, text: scene.text }])),
    scenesNote:
      "The SCREENPLAY text for each shot is in `scenes`, keyed by the shot's `sceneNum` — look it up there instead of " +
      'expecting it inline, and write each prompt from that source text.',
    ...(withoutText && {
      withoutSourceText: withoutText,
      sourceTextNote:
        `${withoutText} of these ${shots.length} shots carry NO source text (\`noSourceText\`). Their \`prompt\` was ` +
        'written from the drawing alone, and a drawing shows how a frame is composed but never what happens in it. Do ' +
        'not sharpen those prompts and do not render them until the text exists — ask the user for the shot list ' +
        '(import_shot_list, free) or take it down with set_shot_story.',
    }),
    ...(shots.length < meant.length && { truncated: true, totalMatched: meant.length }),
    ...unknownTold(project, names, meant),
    ...(notes.length && { note: notes.join(' ') }),
  };
}

/** A model has to look at each still. */
export const REVIEW_CAP = 6;
const USUAL_REVIEW = 4;

export type ReviewTarget = Space & Directions & ShotName & Source & {
  id: string;
  src: string;
  desc: string;
  characters: string[];
  /** The drawing that the still should follow. */
  sketch: string;
  compositionLock: boolean;
};

export type Review = {
  source: 'codes' | 'selection' | 'none';
  targets: ReviewTarget[];
  total: number;
  note?: string;
  withoutImage?: string[];
  unknownCodes?: string[];
};

/** Nobody means the whole film by naming nothing. */
export function imageReviewTargets(project: Project, codes: unknown, selectedShotIds: readonly string[], limit?: unknown): Review {
  const names = namesIn({ codes }, 'codes');
  const meant = meantBy(project, names, { selectedShotIds });
  if (!meant) return { source: 'none', targets: [], total: 0 };

  const nameOf = shotNames(project);
  const spaceOf = spaceIn(project);
  const sourceOf = sourceIn(project);
  const wish = readNumber(limit);
  const most = Math.min(REVIEW_CAP, Math.max(1, wish > 0 ? Math.floor(wish) : USUAL_REVIEW));
  const shots = boardShots(project).filter(meant.isMeant);
  const pictured = shots.filter(shotHasImage);
  const withoutImage = shots.filter((shot) => !shotHasImage(shot)).map((shot) => nameOf(shot).code);
  const rest = pictured.slice(most).map((shot) => nameOf(shot).code);
  return {
    source: meant.source,
    targets: pictured.slice(0, most).map((shot) => ({
      id: shot.id,
      ...nameOf(shot),
      src: shot.src,
      desc: shot.desc,
      ...sourceOf(shot),
      characters: taggedCast(project, shot).map(({ name }) => name.trim()).filter(Boolean),
      sketch: shot.references.find((path) => path.trim())?.trim() ?? '',
      compositionLock: shot.compositionLock === true,
      ...spaceOf(shot),
      ...directionsOf(shot),
    })),
    total: pictured.length,
    ...(rest.length && { note: `Showing ${most} of ${pictured.length} — call again with \`shots\` for the rest: ${rest.slice(0, SELECT_CAP).join(', ')}` }),
    ...(withoutImage.length && { withoutImage }),
    ...unknownTold(project, names, shots),
  };
}
