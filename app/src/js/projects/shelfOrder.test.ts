/*
 * Checks searching, sorting and resuming on four films, listed in none of the orders under test.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ProjectCard } from '../../../project/types.ts';
import { filteredSortedProjects, resumeTarget } from './shelfOrder.ts';

/**
 * Holds just the fields that the functions read, hence the cast.
 */
const film = (id: number, display_name: string, folder_path: string, shot_count: number, last_opened: string, exists = true) =>
  ({ id, display_name, folder_path, shot_count, last_opened, exists }) as ProjectCard;

const films = [
  film(2, 'ämter', '/films/Harbour', 0, '2026-03-02 10:00:00'),
  film(4, 'Zebra', '/films/zebra', 12, '2026-03-01 10:00:00'),
  film(1, 'Gone', '/usb/gone', 40, '2026-04-01 10:00:00', false),
  film(3, 'Bridge', '/films/bridge', 12, ''),
];

test('a search finds names and folders whatever the case, and every order has its own first film', () => {
  // The order toString exists on every plain object but is no order here, so it must fall back to
  // opened. Films 4 and 3 both have 12 shots and keep the order they came in. The NFD case spells
  // Ä as two characters.
  const cases: [search: string, order: string, ids: number[]][] = [
    ['', 'opened', [1, 2, 4, 3]],
    ['   ', 'toString', [1, 2, 4, 3]],
    ['', 'name', [2, 3, 1, 4]],
    ['', 'shots', [1, 4, 3, 2]],
    ['', 'created', [4, 3, 2, 1]],
    [' HARB ', 'opened', [2]],
    ['Ämter'.normalize('NFD'), 'opened', [2]],
    ['/films', 'created', [4, 3, 2]],
    ['nothing', 'name', []],
  ];
  for (const [search, order, ids] of cases) {
    assert.deepEqual(filteredSortedProjects(films, search, order).map(({ id }) => id), ids, `${search}|${order}`);
  }
});

test('work resumes with the film opened last that is still there', () => {
  // Film 1 was opened later but is gone, so 2 is next.
  assert.equal(resumeTarget(films)?.id, 2);
  assert.equal(resumeTarget(films.filter(({ exists }) => !exists)), undefined);
});
