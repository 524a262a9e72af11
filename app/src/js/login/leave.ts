import { api } from '../common/api.ts';
import { toast } from '../common/toast.ts';

/** Where every way into the studio leads. */
const NACH_DEM_ANMELDEN = 'projects';

export async function leaveForStudio(): Promise<void> {
  const refused = await api.navigate(NACH_DEM_ANMELDEN);
  if (refused) toast(refused.error);
}
