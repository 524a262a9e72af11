import { api } from '../common/api.ts';

/** Where every way into the studio leads. */
const NACH_DEM_ANMELDEN = 'create';

export const leaveForStudio = (): Promise<void> => api.navigate(NACH_DEM_ANMELDEN);
