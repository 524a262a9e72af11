import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CUT_TEMPLATES } from '../cutting/cutTemplates.ts';
import { BUILTIN_PRESETS } from '../directorPrompts/index.ts';
import { checkCoverage, kindFor, resolveKind } from './filmKinds.ts';
import { listStyleLooks, lookText } from '../looks/promptStyles.ts';

test('a film kind is found in anybody’s words', () => {
  const cases: [unknown, string][] = [
    ['', ''], ['  ', ''], [undefined, ''], ['Kurzfilm', ''],
    [' DRAMA ', 'drama'],
    ['Werbespot für ein Auto', 'carcommercial'], ['car commercial', 'carcommercial'], ['commercial', 'advertising'],
    ['Ad für Schuhe', 'advertising'], ['Werbefilmchen', 'advertising'], ['Luxus-Werbung', 'advertising'],
    ['Luxus', 'advertising-luxury'],
    ['Horror-Komödie', 'horror'], ['ein düsterer Thriller', 'horror'], ['a true crime series', 'truecrime'],
    ['weiß nicht', 'neutral'], ['weiss nicht', 'neutral'], ['Sitcom', 'comedy'],
  ];
  for (const [words, kind] of cases) assert.equal(resolveKind(words), kind, String(words));
});

test('a kind brings its settings, and every substitute is said', () => {
  const video = kindFor('Musikvideo');
  assert.deepEqual(video?.settings, { preset: 'music-video', look: 'action', cut: 'action' });
  assert.deepEqual(video?.notes.map((note) => note.split(':')[0]), ['Look', 'Schnitt']);
  const neutral = kindFor('neutral');
  assert.deepEqual(neutral?.settings, { preset: 'neutral-structural', look: '', cut: 'uniform' });
  assert.deepEqual([neutral?.notes, neutral?.substituted], [[], null]);
  assert.equal(kindFor('Kurzfilm'), undefined);
});

test('presets, looks and cut templates agree, and a gap is reported', () => {
  const presets = Object.keys(BUILTIN_PRESETS);
  const looks = listStyleLooks().map((look) => look.key);
  const cuts = Object.keys(CUT_TEMPLATES);
  assert.deepEqual(checkCoverage({ presets, looks, cuts }), []);
  for (const key of looks) assert.notEqual(lookText(key), '', key);

  assert.deepEqual(checkCoverage(), []);
  assert.deepEqual(checkCoverage({ looks, cuts: [...cuts.filter((cut) => cut !== 'doku'), 'western'] }), [
    'documentary: Schnittvorlage "doku" gibt es in cutTemplates nicht',
    'Schnittvorlage "western" hat keinen Look in promptStyles — set_look wuerde sie still ablehnen',
    'Schnittvorlage "western" ist ueber keine Filmart erreichbar',
  ]);
});
