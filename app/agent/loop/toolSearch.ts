import { textOrEmpty, type Dict } from '../../core/values.ts';

/**
 * With all tools at hand a model picks the wrong one more often. Claude gets the few that most turns need and a search
 * for the others: they stay out of the cached beginning of a request, which is then the same from call to call.
 */

const SUCHER_TYP = 'tool_search_tool_regex_20251119';
export const SUCHER: Dict = Object.freeze({ type: SUCHER_TYP, name: 'tool_search_tool_regex' });

/** Never put behind the search. */
export const KERN: readonly string[] = Object.freeze(['propose_plan', 'analyze_project', 'project_status', 'list_shots', 'generate_images']);

/** With fewer, there is nothing to search. */
export const MIND_WERKZEUGE = 10;

const KANN_SUCHEN = /^claude-(fable-5|mythos-5|opus-(5|4-8|4-7|4-6|4-5)|sonnet-(5|4-6|4-5)|haiku-(5-5|4-5))/;

export type ToolPlan = {
  tools: Dict[];
  aktiv: boolean;
  /** The tools that are at hand from the start. */
  fest: string[];
  verzoegert: number;
  /** Why there is no search; empty when there is one. */
  grund: '' | 'modell' | 'zu-wenige' | 'openai';
};

export const kannSuchen = (model: string): boolean => KANN_SUCHEN.test(model.trim());

/** The service runs it itself. */
export const istServerWerkzeug = (tool: Dict): boolean => Boolean(tool.type) && !tool.input_schema;

const nameOf = (tool: Dict): string => textOrEmpty(tool.name) || textOrEmpty(tool.type);

function putOff(tool: Dict): Dict {
  const { cache_control: _, ...rest } = tool;
  return { ...rest, defer_loading: true };
}

export function planTools(tools: readonly Dict[], model: string, { kern = KERN }: { kern?: readonly string[] } = {}): ToolPlan {
  const all = [...tools];
  const without = (grund: ToolPlan['grund']): ToolPlan => ({ tools: all, aktiv: false, fest: [], verzoegert: 0, grund });
  if (!kannSuchen(model)) return without('modell');
  if (all.length < MIND_WERKZEUGE) return without('zu-wenige');
  const stays = new Set(all.filter((tool) => istServerWerkzeug(tool) || kern.includes(nameOf(tool))));
  // The service wants at least one tool that needn't be searched.
  if (!stays.size) stays.add(all[0]!);
  return {
    tools: [SUCHER, ...all.map((tool) => (stays.has(tool) ? tool : putOff(tool)))],
    aktiv: true,
    fest: [...stays].map(nameOf),
    verzoegert: all.length - stays.size,
    grund: '',
  };
}

const SUCH_HINWEIS = `

YOUR TOOLBOX IS LARGER THAN WHAT YOU SEE. Only the most-used tools are loaded up front; everything else is reachable through \`tool_search_tool_regex\`. Search before you tell the user that something is not possible, and never say that you have no tool for something without having searched for it first. The names are grouped, so one pattern finds a whole group:
  list_.* — reading anything: shots, characters, locations, voices, models, versions, sketches, presets, mood board
  set_shot_.* — changing one shot: prompt, title, camera, motion, story, duration, beat, characters, location, references, VO
  generate_.* — spending money: images, videos, voice-overs, character sheet, location sheet
  import_.* — bringing material in: script, storyboard PDF, shot list, images as shots, characters or locations from another film
  review_.* — looking at what was produced and judging it against the sketch
  get_project_context, get_work_journal, project_readiness — the film's world, what was done in it before, what is still to be asked
  set_look, set_cut_template, set_director_preset, set_image_model, set_project_context, set_project_brief — setting up the film as a whole
  add_shots, delete_shots, reorder_shots — changing the shot list itself
  edit_shot_image, flip_shot_image, use_shot_version, export_film, export_character_sheets
  assign_voice, set_film_grade, set_character, delete_character, add_character_reference, create_project, prune_empty_acts, attach_screenplay, lipsync_shots, create_director_preset, read_reference_image
When a search finds nothing, widen the pattern once (for example \`.*subtitle.*\`) before you conclude that a tool does not exist.`;

/** Promised only where the search is really offered. */
export const suchHinweis = (aktiv: boolean): string => (aktiv ? SUCH_HINWEIS : '');
