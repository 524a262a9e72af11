import { render } from './drawing/index.ts';
import { pushHistory } from './history.ts';
import { save } from './persistence/index.ts';

/** Changes the film as one step that can be undone, shows it and has it saved. */
export function edit<T>(action: string, change: () => T): T {
  pushHistory(action);
  const answer = change();
  render();
  void save();
  return answer;
}
