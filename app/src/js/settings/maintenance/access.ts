import { messageOf } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { byId } from '../../common/elements.ts';
import { mayLeaveFilm } from '../../common/leavingFilm.ts';
import { publish } from '../../common/operations.ts';
import { ask } from '../../common/questions.ts';
import { toast } from '../../common/toast.ts';

/** Who may have an account here, and who is remembered. */

export async function loadSelfRegistration(): Promise<void> {
  byId<HTMLInputElement>('self-registration').checked = await api.canSelfRegister().catch(() => true);
}

publish({
  async toggleSelfRegistration(box: HTMLInputElement) {
    const allowed = box.checked;
    const trouble = await api
      .setDefault('allowSelfRegistration', allowed ? '1' : '0')
      .then((answer) => (answer.ok ? '' : answer.error), messageOf);
    if (trouble) {
      box.checked = !allowed;
      return toast(`✕ Could not change self-registration: ${trouble}`);
    }
    toast(`✓ Self-registration ${allowed ? 'enabled' : 'disabled'}`);
  },

  async signOutAndForget() {
    if (!(await ask({ title: 'Sign out and forget the saved login on this device?', yes: 'Sign out' }))) return;
    if (!(await mayLeaveFilm())) return;
    const answer = await api.signOutAndForget();
    if (!answer.ok) toast(`FAILED: ${answer.error}`);
  },
});
