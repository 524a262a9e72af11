/*
 * Measures what a film still lacks before its cut and says what to do first, without changing the
 * film. analyzeProject reads the shots in board order and sorts their labels into lists, one for
 * each kind of gap; the counts, the findings and the ready flag all come from these lists.
 * nextStep gets just the numbers and picks one sentence, so the order of its questions is the
 * order of the work. The wording and weight of each finding stand in FINDINGS and are joined to
 * the details of the film in analyzeProject. An unwritten film leaves early with a short answer.
 */
import { untaggedCast } from '../../film/cast/castTags.ts';
import { recurringCast, type SheetlessCharacter } from '../../film/cast/recurringCast.ts';
import { imageTargets, isEmpty, shotHasImage, shotHasLine, videoTargets, voTargets } from '../../film/shots/paidWork.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Project, Shot } from '../../project/records.ts';
import { shotNames } from '../../project/shotNames.ts';
import { isUnwritten } from '../../project/unwritten.ts';
import { cameraOf } from './space.ts';

/** What stands between a film and its cut, and what to do about it first. */

type Finding = {
  kind: string;
  /** Nothing after it can work or money would be spent twice; the next step of the work; how well the film holds together. */
  severity: 'blocker' | 'next' | 'quality';
  suggestion: string;
  /**
   * The full number, even where the list beside it is cut short: 30 shots without a picture give a
   * count of 30 and 12 codes.
   */
  count?: number;
  shots?: string[];
  /**
   * Plain names, or for people without a sheet the records that recurringCast gives.
   */
  characters?: (string | SheetlessCharacter)[];
  locations?: string[];
  terms?: unknown[];
};

/**
 * The optional fields are missing for an unwritten film, so a reader must tell a missing number
 * from 0.
 */
export type Analysis = {
  shots: number;
  issues: Finding[];
  nextStep: string;
  /**
   * False while a shot is empty or lacks its picture, clip or recording, or while a recurring
   * character has no sheet. The other findings do not hold it back.
   */
  ready: boolean;
  /**
   * Leaves out the shots that have nothing in them; those are counted in the finding empty_shots.
   */
  missingImages?: number;
  readyToAnimate?: number;
  voMissingAudio?: number;
  locations?: string[];
  shotsWithLocation?: number;
  shotsWithoutCamera?: number;
  /**
   * At most 12 codes of shots that have a line but no picture yet.
   */
  linesWithoutImage?: string[];
  charactersWithRefs?: number;
  recurringCastHint?: string;
};

/**
 * Keeps the answer short; counts are taken before the cut.
 */
const MAX_SHOTS = 12;
const MAX_NAMES = 8;

/** Where fewer shots share a room, it is not worth building it first. */
const SHOTS_WORTH_A_ROOM = 3;

export function analyzeProject(project: Project): Analysis {
  const shots = boardShots(project);
  // Without this way out, a film with no shots would show no gaps in its shots and could pass as
  // ready. An unwritten film may still hold a blank shot, hence the two wordings.
  if (isUnwritten(project)) {
    return {
      shots: shots.length,
      issues: [],
      nextStep: `The project has no shots yet${shots.length ? ' but an empty one' : ''} — import a script first (import_script), then generate images.`,
      ready: false,
    };
  }

  const nameOf = shotNames(project);
  const labelOf = (shot: Shot): string => nameOf(shot).code;
  // The target functions below answer with ids, while the answer speaks in codes.
  const labels = new Map(shots.map((shot) => [shot.id, labelOf(shot)]));
  // Nobody can draw them, and a run leaves them out.
  const empty = shots.filter((shot) => !shotHasImage(shot) && isEmpty(shot)).map(labelOf);
  // The functions stand in the order of the names on the left: pictures, clips, voices. The lookup
  // relies on each id belonging to a shot of the board.
  const [pictureless, still, silent] = [imageTargets, videoTargets, voTargets].map((targetsOf) =>
    targetsOf(project, 'missing').map((id) => labels.get(id)!),
  ) as [string[], string[], string[]];
  // An empty shot lacks a picture too, but is reported once, as empty: if S01, S02 and S03 have
  // none and S02 is empty, S01 and S03 remain.
  const unpictured = pictureless.filter((label) => !empty.includes(label));
  // A place without a name still has to count, because the next step depends on the length of this
  // list.
  const places = project.locations.map(({ name }) => name || '?');
  const placed = shots.filter(({ locationId }) => locationId).length;
  const unplaced = shots.length - placed;
  const blind = shots.filter((shot) => !cameraOf(shot)).map(labelOf);
  // One reference picture is enough to count as pictured.
  const pictured = project.characters.filter(({ references }) => references.length).map(({ name }) => name || 'Character');
  // The certain ones weigh on ready and are reported as a blocker; candidates are mere words that
  // somebody still has to judge.
  const { certain, candidates, hint } = recurringCast(project);
  const named = untaggedCast(project);
  // Goes through the labels and not through the people, so a shot that names two untagged people
  // is listed once, and in board order.
  const untagged = [...labels.values()].filter((label) => named.some((one) => one.shots.includes(label)));

  // Gives false for an empty list, which drops the finding further down.
  const someShots = (list: string[]) => list.length > 0 && { count: list.length, shots: list.slice(0, MAX_SHOTS) };
  // Pairs each finding with its details, or with false where it does not apply; issues keeps this
  // order. The empty object for noLocation is truthy and so keeps a finding that has no details.
  // It and unplacedShots exclude each other: one needs a film without places, the other at least
  // one place.
  const findings: [Pick<Finding, 'kind' | 'severity' | 'suggestion'>, false | Partial<Finding>][] = [
    [FINDINGS.emptyShots, someShots(empty)],
    [FINDINGS.missingImages, someShots(unpictured)],
    [FINDINGS.readyToAnimate, someShots(still)],
    [FINDINGS.silentLines, someShots(silent)],
    [FINDINGS.untaggedCast, named.length > 0 && { ...someShots(untagged), characters: named.slice(0, MAX_NAMES).map(({ name }) => name) }],
    [FINDINGS.weaveCharacters, pictured.length > 0 && { characters: pictured.slice(0, MAX_NAMES) }],
    [FINDINGS.noLocation, !places.length && {}],
    [FINDINGS.unplacedShots, places.length > 0 && unplaced > 0 && { count: unplaced, locations: places.slice(0, MAX_NAMES) }],
    [FINDINGS.noCamera, someShots(blind)],
    [FINDINGS.noSheet, certain.length > 0 && { characters: certain.slice(0, MAX_NAMES) }],
    [FINDINGS.recurringWords, candidates.length > 0 && { terms: candidates }],
  ];
  // Each issue is a new object made of the fixed text and the details, so the shared entries in
  // FINDINGS stay as they are.
  return {
    shots: shots.length,
    missingImages: unpictured.length,
    readyToAnimate: still.length,
    voMissingAudio: silent.length,
    locations: places,
    shotsWithLocation: placed,
    shotsWithoutCamera: blind.length,
    linesWithoutImage: shots.filter((shot) => shotHasLine(shot) && !shotHasImage(shot)).slice(0, MAX_SHOTS).map(labelOf),
    charactersWithRefs: pictured.length,
    issues: findings.flatMap(([finding, found]) => (found ? { ...finding, ...found } : [])),
    nextStep: nextStep({
      shots: shots.length,
      empty: empty.length,
      places: places.length,
      unplaced,
      images: unpictured.length,
      clips: still.length,
      voices: silent.length,
    }),
    ...(hint && { recurringCastHint: hint }),
    ready: ![empty, unpictured, still, silent, certain].some(({ length }) => length),
  };
}

/**
 * The images leave out the shots counted as empty, so the two numbers can be dealt with
 * separately.
 */
type Gaps = { shots: number; empty: number; places: number; unplaced: number; images: number; clips: number; voices: number };

/** Rooms come before stills: afterwards the same stills would be paid for again. */
function nextStep({ shots, empty, places, unplaced, images, clips, voices }: Gaps): string {
  // With 3 shots, no place and 2 missing pictures the room comes first; with 2 shots this is
  // passed over and the pictures are asked for at once.
  if (images && !places && shots >= SHOTS_WORTH_A_ROOM) {
    return (
      'Set the SPACE up first: build the room(s) with generate_location_sheet and tag the shots (set_shot_location) + ' +
      `their camera sizes (set_shot_camera). Then generate the ${images} missing image(s) — otherwise every shot invents ` +
      'its own room.'
    );
  }
  // Tagging is free and rendering is not, and a still made before the tag would lack the room
  // reference.
  if (images && places && unplaced) {
    return (
      `Tag the ${unplaced} untagged shot(s) to their location (set_shot_location, free) before rendering, so the room ` +
      `reference rides along — then generate the ${images} missing image(s).`
    );
  }
  // Empty shots wait while others can be drawn: 2 empty and 5 missing give a sentence about the 5,
  // and once those are made, one about the 2.
  if (empty && !images) return `Write the ${empty} shot(s) that have nothing in them yet (set_shot_prompt), or delete them: there is nothing to draw.`;
  if (images) return `Generate the ${images} missing image(s) first — they block everything downstream.`;
  // From here on no picture is missing and no shot is empty, so the clips have stills to start
  // from.
  if (clips) return `Animate the ${clips} shot(s) that have a still but no clip yet (generate_videos).`;
  if (voices) return `Record voice-over for the ${voices} shot(s) whose line has no recording, or an outdated one (generate_voiceovers).`;
  // Missing rooms or tags do not prevent this sentence, since they are asked about just while
  // pictures are still to be made.
  return 'Every shot has its image, its clip, and (where there is a line) its voice — the film is ready to cut & export in Editing.';
}

/**
 * Stands below the function that reads it, which works because the reading happens on a call,
 * after the module has loaded. Object.freeze holds the outer object and not its entries, so
 * details must go into a copy. The satisfies clause checks each entry against Finding and keeps
 * the exact keys, so a misspelt key fails to compile.
 */
const FINDINGS = Object.freeze({
  emptyShots: {
    kind: 'empty_shots', severity: 'blocker',
    suggestion:
      'These shots have neither a description nor a reference picture, so there is nothing to draw. Write them with set_shot_prompt ' +
      '(free), or delete those that the film does not need.',
  },
  missingImages: {
    kind: 'missing_images', severity: 'blocker',
    suggestion:
      'Images are the foundation — a clip is animated FROM a still, so generate the missing images FIRST: ' +
      'generate_images, scope "missing".',
  },
  readyToAnimate: {
    kind: 'ready_to_animate', severity: 'next',
    suggestion: 'These shots have a still but no clip — generate_videos, scope "missing", to animate them.',
  },
  silentLines: {
    kind: 'vo_missing_audio', severity: 'next',
    suggestion: 'These shots carry a spoken line, but no voice-over or one that is outdated — generate_voiceovers to record them.',
  },
  untaggedCast: {
    kind: 'cast_not_tagged', severity: 'quality',
    suggestion:
      'These shots name people who have reference pictures, but nobody has tagged them there, so their photos stay out and every render invents ' +
      'their faces. Tag whoever is SEEN in each shot with set_shot_characters (free) BEFORE its image is made.',
  },
  weaveCharacters: {
    kind: 'weave_characters', severity: 'quality',
    suggestion:
      "For consistency, weave each of these characters' look into the prompt of every shot they appear in (edit with " +
      'set_shot_prompt — free — then re-render).',
  },
  noLocation: {
    kind: 'no_location_sheet', severity: 'quality',
    suggestion:
      'This film has no LOCATION yet. If several shots share a room, build it once with generate_location_sheet (the ' +
      'same space from every angle) and tag those shots with set_shot_location — that is what stops the room drifting ' +
      'from shot to shot. Do this BEFORE generating their images.',
  },
  unplacedShots: {
    kind: 'shots_without_location', severity: 'quality',
    suggestion:
      'These shots are not tagged to any location, so no room reference rides along when they render. Tag the ones that ' +
      'play in an existing location with set_shot_location (free).',
  },
  noCamera: {
    kind: 'shots_without_camera', severity: 'quality',
    suggestion:
      'These shots have no camera size, so a location-tagged shot falls back to the establishing wide instead of the ' +
      'plate that fits. Plan the sizes from the script with set_shot_camera (free): wides for masters, OTS for reverses, ' +
      'CU for the close moments.',
  },
  noSheet: {
    kind: 'recurring_without_sheet', severity: 'blocker',
    suggestion:
      'These are tagged on several shots and have NO reference picture — each render invents the look again, so the same ' +
      'person comes back as a different person. Build a sheet with generate_character_sheet BEFORE rendering those shots; ' +
      'afterwards means paying twice.',
  },
  recurringWords: {
    kind: 'recurring_candidates', severity: 'quality',
    suggestion:
      'These words recur across shot texts and belong to no character and no location. Counting words cannot tell a dog ' +
      'from a street — decide which are really a person, an animal or a specific object whose look must stay the same, ' +
      'build a sheet for those, tag them with set_shot_characters, and say which you picked and which you dismissed.',
  },
}) satisfies Record<string, Finding>;
