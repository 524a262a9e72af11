import { readNumber, shortened, type Dict } from '../../core/values.ts';
import { shotHasImage, shotHasLine, shotHasVideo } from '../../film/shots/paidWork.ts';
import { boardShots, shotPlaces } from '../../project/boardOrder.ts';
import type { Project, Shot } from '../../project/records.ts';
import { shotNames, type ShotName } from '../../project/shotNames.ts';
import { findShot } from '../../project/shotSlots/index.ts';
import { versionsListe, type VersionRow } from '../../generation/shotGen/history.ts';
import { wordsIn } from '../reading.ts';
import type { Known, Refused } from '../types.ts';
import { spaceIn, type Space } from './space.ts';

/** What a shot is drawn from. Without the author's own words, its prompt is a guess at what happens. */
export type SourceText = { story: string } | { noSourceText: true };

export type ShotRow = SourceText &
  Space &
  ShotName & {
    title?: string;
    desc: string;
    hasImage: boolean;
    hasVideo: boolean;
    hasVO: boolean;
    cameraMove?: string;
    selected?: true;
  };

export type ShotList = {
  /** The act that was asked for, counted from 1. */
  act: number | null;
  count: number;
  selectedCount: number;
  shots: ShotRow[];
  truncated?: true;
  totalMatched?: number;
  note?: string;
};

/** An answer is sent again with each further call of a turn; all shots of a long film would be half a million characters. */
const MAX_ROWS = 300;

const isGiven = (value: unknown): boolean => value != null && !(typeof value === 'string' && value.trim() === '');

export function listShots(project: Project, { act }: Dict, { selectedShotIds }: Pick<Known, 'selectedShotIds'>): ShotList {
  const wanted = isGiven(act) ? readNumber(act) : undefined;
  const marked = new Set(selectedShotIds);
  const spaceOf = spaceIn(project);
  const nameOf = shotNames(project);
  const rowOf = (shot: Shot): ShotRow => ({
    ...nameOf(shot),
    ...(shot.title && { title: shot.title }),
    desc: shortened(shot.desc, 90),
    ...(shot.story ? { story: shortened(shot.story, 160) } : { noSourceText: true }),
    hasImage: shotHasImage(shot),
    hasVideo: shotHasVideo(shot),
    hasVO: shotHasLine(shot),
    ...(shot.cameraMove && { cameraMove: shot.cameraMove }),
    ...spaceOf(shot),
    ...(marked.has(shot.id) && { selected: true }),
  });
  const matched = shotPlaces(project).filter(({ ai }) => wanted === undefined || ai + 1 === wanted);
  const listed = wanted === undefined ? matched.slice(0, MAX_ROWS) : matched;
  const shots = listed.map(({ shot }) => rowOf(shot));
  return {
    act: wanted === undefined || Number.isNaN(wanted) ? null : wanted,
    count: shots.length,
    selectedCount: shots.filter(({ selected }) => selected).length,
    shots,
    ...(shots.length < matched.length && {
      truncated: true,
      totalMatched: matched.length,
      note:
        `Showing the first ${shots.length} of ${matched.length} shots. Pass \`act\` (1 to ${project.acts.length}) to list ` +
        'the shots of one act.',
    }),
  };
}

export type ShotVersions = { shot: string; current: string; versions: VersionRow[]; note: string };

export function listShotVersions(project: Project, input: Dict): ShotVersions | Refused {
  const name = wordsIn(input, 'code') || wordsIn(input, 'shot');
  if (!name) return { error: 'Name the shot, e.g. code: "S11".' };
  const shot = findShot(project, name)?.shot;
  if (!shot) return { error: `No shot with code/id "${name}" — call list_shots for the exact codes.` };
  const versions = versionsListe(shot);
  return {
    shot: shotNames(project)(shot).code,
    current: shot.src,
    versions,
    note: versions.length
      ? `${versions.length} version(s) on disk. Restoring one with use_shot_version costs nothing.`
      : 'no earlier versions recorded for this shot — there is nothing to go back to.',
  };
}

export type ShotSketches = {
  shots: (ShotName & { references: string[]; compositionLock: boolean; hasImage: boolean })[];
  shotsWithoutReference: string[];
  orphanImages: string[];
  counts: { shots: number; withReference: number; orphans: number };
  truncated?: true;
  note: string;
};

const MAX_ORPHANS = 120;

/** The pictures in the film's folder held against the shots that should follow them. */
export function listShotSketches(project: Project, _input: Dict, { projectImages }: Pick<Known, 'projectImages'>): ShotSketches {
  const nameOf = shotNames(project);
  const shots = boardShots(project).map((shot) => ({
    ...nameOf(shot),
    references: shot.references,
    compositionLock: shot.compositionLock === true,
    hasImage: shotHasImage(shot),
  }));
  const used = new Set(shots.flatMap(({ references }) => references));
  const orphans = projectImages.filter((path) => !used.has(path));
  const bare = shots.filter(({ references }) => !references.length).map(({ code }) => code);
  return {
    shots: shots.slice(0, MAX_ROWS),
    ...(shots.length > MAX_ROWS && { truncated: true }),
    shotsWithoutReference: bare,
    orphanImages: orphans.slice(0, MAX_ORPHANS),
    counts: { shots: shots.length, withReference: shots.length - bare.length, orphans: orphans.length },
    note: sketchNote(bare.length, shots.length, orphans.length),
  };
}

function sketchNote(bare: number, shots: number, orphans: number): string {
  if (!bare) return 'Jeder Shot trägt ein Referenzbild.';
  return (
    `${bare} von ${shots} Shots haben KEIN Referenzbild — die rendern aus Text allein, und dann bestimmen die ` +
    'Figurenfotos die Bildaufteilung. ' +
    (orphans
      ? `${orphans} Bilder liegen ungenutzt im Projekt; häng sie mit set_shot_references an die passenden Shots.`
      : '')
  );
}
