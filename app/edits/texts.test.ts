/*
 * Runs the text edits against small films built by filmOf, then checks the answer, the shots or
 * both. The edits change the film in place, so a case that must not see the changes of another
 * starts from a new film. Refusals are matched by their wording, and for prompts and stories the
 * shots are compared too, because a refusal has to come before the first write.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmOf, given } from '../../test/support/edits.ts';
import type { Dict } from '../core/values.ts';
import { boardShots } from '../project/boardOrder.ts';
import { SHOT_LIMITS } from '../project/normalForm/shotLimits.ts';
import { applyBlockingEdits, applyMotionEdits, applyPromptEdits, applyShotStory, applyTitleEdits } from './texts.ts';

/**
 * Two shots share the code S07, so that code cannot tell them apart and answers name them by their
 * ids.
 */
const film = () =>
  filmOf([
    { id: 'a', code: 'S05', desc: 'old', cine: 'grain' },
    { id: 'b', code: 'S07', desc: 'old' },
    { id: 'c', code: 'S07', desc: 'old' },
  ]);

const GERMAN = 'Die Frau steht auf der Brücke und wartet';

test('a text reaches the shots that are meant, however they are named', () => {
  // An empty edits array counts as none, so the code beside it is used. The third case is answered
  // with the id b because S07 stands twice, and its empty prompt gives way to text. In the fourth,
  // S05 is written twice: the later y wins and the shot is reported once, while X lands in
  // notFound without stopping the rest.
  const cases: [input: object, descs: string, updated: string[], notFound?: string[]][] = [
    [{ code: 's05', prompt: ' new ' }, 'new,old,old', ['S05']],
    [{ code: 'A', description: 'new', edits: [] }, 'new,old,old', ['S05']],
    [{ code: 'b', prompt: '', text: 'new' }, 'old,new,old', ['b']],
    [{ edits: [{ code: 's05', prompt: 'x' }, { code: 'X', prompt: 'x' }, { code: 'S05', desc: 'y' }] }, 'y,old,old', ['S05'], ['X']],
  ];
  for (const [input, descs, updated, notFound = []] of cases) {
    const project = film();
    const answer = applyPromptEdits(project, { ...input }, given());
    assert.deepEqual([answer.updated, answer.notFound], [updated, notFound], JSON.stringify(input));
    assert.equal(boardShots(project).map(({ desc }) => desc).join(), descs);
  }
  const kitchen = filmOf([{ id: 'k', code: 'KÜCHE' }]);
  // The decomposed form writes ü as u plus a combining mark, so the match has to survive another
  // case and another Unicode normal form at once.
  assert.deepEqual(applyPromptEdits(kitchen, { code: 'Küche'.normalize('NFD'), prompt: 'new' }, given()).updated, ['KÜCHE']);
});

test('a refused text leaves every shot as it was', () => {
  // Two batches hold a good text for S05 beside a bad one for S07; an edit that wrote while still
  // checking would leave S05 changed. The code constructor is a name that plain objects inherit,
  // and a lookup must not take it for a shot.
  const cases: [input: object, why: RegExp][] = [
    [{}, /^Nothing to set/],
    [{ edits: [{ code: 'S05', prompt: 'x' }, { code: 'S07', prompt: ' ' }] }, /^Empty prompt for: S07\. A prompt must/],
    [{ code: 'constructor', prompt: 'x' }, /^No shot matched code\(s\): constructor\./],
    [{ edits: [{ code: 'S05', prompt: 'x' }, { code: 'S07', prompt: GERMAN }] }, /image prompt for S07 is written in German/],
  ];
  for (const [input, why] of cases) {
    const project = film();
    assert.match(String(applyPromptEdits(project, { ...input }, given()).error), why);
    // A second film() is the untouched state, so the comparison covers every field and not just
    // desc.
    assert.deepEqual(project, film());
  }
});

test('only prompts have to be English, unless the user wants them otherwise', () => {
  // The wish for another language may stand beside a lone code or inside an entry, in capitals or
  // not. The two mixed texts set three and four German words against as many English ones and must
  // pass. Staging and headings are not checked for language.
  const passes = [
    applyPromptEdits(film(), { code: 'S05', prompt: GERMAN, lang: 'DE' }, given()),
    applyMotionEdits(film(), { edits: [{ code: 'S05', motion: GERMAN, lang: 'de' }] }, given()),
    applyMotionEdits(film(), { code: 'S05', prompt: 'der die das and the with' }, given()),
    applyPromptEdits(film(), { code: 'S05', prompt: 'der die das und the a of in' }, given()),
    applyBlockingEdits(film(), { code: 'S05', positions: GERMAN }, given()),
    applyTitleEdits(film(), { code: 'S05', heading: GERMAN }, given()),
  ];
  for (const answer of passes) assert.deepEqual(answer.updated, ['S05']);
  assert.match(String(applyMotionEdits(film(), { code: 'S05', motion: GERMAN }, given()).error), /the motion prompt for S05/);
  // A staging of 601 characters is over the limit and is refused whole, not shortened.
  assert.match(String(applyBlockingEdits(film(), { code: 'S05', positions: 'x'.repeat(601) }, given()).error), /^Too long for: S05/);
});

test('an empty staging or motion is none, and a missing one no wish', () => {
  const shot = { id: 'a', code: 'S05', blocking: 'Mara left', motionPrompt: 'She turns' };
  for (const [edit, field] of [[applyBlockingEdits, 'blocking'], [applyMotionEdits, 'motionPrompt']] as const) {
    const project = filmOf([shot]);
    assert.match(String(edit(project, { code: 'S05' }, given()).error), /^No text for: S05\./);
    // The blank is trimmed to nothing, but its key is there, so it is a wish to clear; without a
    // key, as above, it is an error.
    assert.deepEqual(edit(project, { edits: [{ code: 'S05', text: ' ' }] }, given()).cleared, ['S05']);
    // The key itself must be gone, not left behind with an empty string.
    assert.equal(field in boardShots(project)[0]!, false);
  }
});

test('whoever writes a prompt hears what else goes out with it', () => {
  // S01 has a size and an angle, and the size wins; MASTER is reported for S02, which has no size.
  // S03 has no directions and S04 is not edited, so neither may turn up in stays.
  const project = filmOf([
    { id: 'a', code: 'S01', cameraType: 'CU', view: 'LOW', angle: 'MASTER', blocking: `Mara left${', and a chair'.repeat(9)}` },
    { id: 'b', code: 'S02', angle: 'MASTER', motionPrompt: 'Mara raises her glass' },
    { id: 'c', code: 'S03' },
    { id: 'd', code: 'S04', cameraType: 'CU' },
    { id: 'e', code: 'S05', vantage: 'from a boat', cameraMove: 'push in' },
  ]);
  const { stays, note } = applyPromptEdits(project, { edits: ['S01', 'S02', 'S03', 'S05'].map((code) => ({ code, prompt: 'Nobody' })) }, given());
  const [first, ...others] = stays as Dict[];
  // The staging has 9 + 9 × 13 = 126 characters and comes back cut to about 80, with an ellipsis.
  // The anchored pattern also shows that no motion key is written for a shot without motion.
  assert.match(JSON.stringify(first), /^\{"code":"S01","camera":"CU, LOW","staging":"Mara left, .{60,70}…"\}$/);
  assert.deepEqual(others, [
    { code: 'S02', camera: 'MASTER', motion: 'Mara raises her glass' },
    { code: 'S05', camera: 'from a boat', motion: 'Camera move: push in' },
  ]);
  // An empty motion text does not silence the camera move of the storyboard, and the note has to
  // say so.
  assert.match(String(applyMotionEdits(project, { code: 'S05', text: '' }, given()).note), /camera move of the storyboard.*S05 \(push in\)/);
  assert.match(String(note), /set_shot_camera, set_shot_blocking, set_shot_motion/);
  assert.equal(applyPromptEdits(project, { code: 'S03', prompt: 'Nobody' }, given()).note, undefined);
});

test('a film look comes and goes with the prompt', () => {
  // Blanks around a look are dropped, an empty look removes the shot's own, and an input without
  // cine leaves grain alone.
  const cases: [cine: object, expected: string | undefined][] = [[{ cine: ' fog ' }, 'fog'], [{ cine: '' }, undefined], [{}, 'grain']];
  for (const [cine, expected] of cases) {
    const project = film();
    const answer = applyPromptEdits(project, { code: 'S05', prompt: 'x', ...cine }, given());
    assert.equal(boardShots(project)[0]!.cine, expected);
    assert.deepEqual(answer.cineUpdated, 'cine' in cine ? ['S05'] : undefined);
  }
});

test('a heading is one short line', () => {
  const project = film();
  // Once the blanks are joined, the text is twelve characters over the limit: a heading is
  // shortened where a staging would be refused.
  applyTitleEdits(project, { code: 'S05', title: ` Night \n train ${'x'.repeat(SHOT_LIMITS.title)}` }, given());
  const title = boardShots(project)[0]!.title!;
  assert.deepEqual([title.slice(0, 13), title.length], ['Night train x', SHOT_LIMITS.title]);
});

test("the author's words are cleared only by an empty text", () => {
  const project = filmOf([{ id: 'a', code: 'S05', story: 'hers' }, { id: 'b', code: 'S06', story: 'his' }]);
  const stories = () => boardShots(project).map(({ story }) => story);
  assert.match(String(applyShotStory(project, { code: 'S05' }, given()).error), /No `story` given for: S05/);
  // One entry without a story stops the whole list, so S05 keeps its text although its own entry
  // is complete.
  assert.match(String(applyShotStory(project, { shots: [{ code: 'S05', story: 'x' }, { code: 'S06' }] }, given()).error), /S06/);
  assert.deepEqual(stories(), ['hers', 'his']);
  // The first entry clears, the second finds its shot by id and loses the carriage return, and the
  // one without a code is reported as a question mark.
  const answer = applyShotStory(project, { shots: [{ code: 's05', story: '' }, { code: 'b', story: 'a\r\nb' }, { story: 'x' }] }, given());
  assert.deepEqual(answer, { ok: true, updated: 2, shots: ['S05', 'S06'], notFound: ['?'] });
  assert.deepEqual(stories(), [undefined, 'a\nb']);
  assert.deepEqual(applyShotStory(project, { code: 'X', story: 'x' }, given()).notFound, ['X']);
});
