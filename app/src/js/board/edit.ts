import { render } from './drawing/index.ts';
import { pushHistory } from './history.ts';
import { save } from './persistence/index.ts';

/**
 * Changes the film as one step that can be undone, shows it and has it saved. What the change leaves is what a load would
 * make of it: whatever the next load corrects would count as the work of others, and no step back would take it away.
 */
export function edit<T>(action: string, change: () => T): T {
  pushHistory(action);
  const answer = change();
  render();
  void save();
  return answer;
}
