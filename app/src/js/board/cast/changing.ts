import { toast } from '../../common/toast.ts';
import { theCast } from '../../common/film/asked.ts';
import { saveAll } from '../persistence/index.ts';
import { writeThroughMain } from '../persistence/throughMain.ts';

type Answer = { ok: boolean; error?: string };
type Done<Given extends Answer> = Exclude<Given, { ok: false }>;

type Words = {
  /** What the user does, for the way back. */
  action: string;
  /** What to say where the answer gives no reason. */
  failed: string;
  mark?: string;
};

/** Has the main process change the cast, in the film as it is on disk. Answers nothing when that fails, which is told. */
export async function changeCast<Given extends Answer>(ask: () => Promise<Given>, { action, failed, mark = 'ERROR:' }: Words): Promise<Done<Given> | undefined> {
  const saved = await saveAll();
  if (!saved.ok) return void toast(`SAVE FAILED: ${saved.error || 'unknown'}`);
  const answer = await writeThroughMain(action, theCast, ask);
  if (answer.ok) return answer as Done<Given>;
  toast(`${mark} ${answer.error || failed}`);
  return undefined;
}
