/*
 * Starts the page with the shelf of films: whoever has a session is greeted and sees the films,
 * and the assistant joins last; without a session the page gives way to the sign-in.
 */
import './common/window.ts';
import './common/csp-delegate.ts';
import './common/fileDialog.ts';
import './common/tooltip.ts';
import './common/underWay.ts';
import './common/updatePill.ts';
import { messageOf } from '../../core/answers.ts';
import { api } from './common/api.ts';
import { joinAssistant } from './common/assistant/index.ts';
import { closeDialogsByClick } from './common/dialog.ts';
import './projects/adding.ts';
import { offerAdministration } from './projects/administration.ts';
import './projects/editing.ts';
import './projects/findLost.ts';
import { greet } from './projects/header.ts';
import { notice } from './common/toast.ts';
import './projects/opening.ts';
import { loadProjects } from './projects/shelf.ts';
import './whatsNew/index.ts';

closeDialogsByClick();

try {
  const user = await api.getSession();
  if (user) {
    greet(user);
    offerAdministration(user);
    await loadProjects();
    // It can make films here, and works on the one that was open last.
    await joinAssistant({
      // Mostly empty answers, as no film is open on this page: nothing waits to be saved and no
      // shots are selected. Only `reload` does real work and reads the shelf anew.
      flush: async () => ({ ok: true }), begin: () => undefined, finish: async () => undefined, reload: loadProjects, showAnew: () => undefined, selection: () => [],
    });
  } else await api.navigate('login');
} catch (error) {
  notice(`INIT ERROR: ${messageOf(error)}`);
}
