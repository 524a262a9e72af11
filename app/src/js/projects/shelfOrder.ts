import { folded } from '../../../core/values.ts';
import type { ProjectCard } from '../../../project/types.ts';

type Comparison = (a: ProjectCard, b: ProjectCard) => number;

/** Times are stored as text, date first: the later one is the greater text. */
const latestFirst: Comparison = ({ last_opened: a }, { last_opened: b }) => (a === b ? 0 : a < b ? 1 : -1);

const ORDERS: Readonly<Record<string, Comparison>> = Object.freeze({
  opened: latestFirst,
  name: (a, b) => a.display_name.localeCompare(b.display_name),
  shots: (a, b) => b.shot_count - a.shot_count,
  created: (a, b) => b.id - a.id,
});

/** The films a search finds, in their names and folders, in the chosen order. */
export function filteredSortedProjects(cards: readonly ProjectCard[], search: string, order: string): ProjectCard[] {
  const query = folded(search.trim());
  const comparison = Object.hasOwn(ORDERS, order) ? ORDERS[order] : latestFirst;
  return cards
    .filter((card) => folded(`${card.display_name}\n${card.folder_path}`).includes(query))
    .sort(comparison);
}

/** The film worked on last, among those still there. */
export const resumeTarget = (cards: readonly ProjectCard[]): ProjectCard | undefined =>
  cards.filter(({ exists }) => exists).sort(latestFirst)[0];
