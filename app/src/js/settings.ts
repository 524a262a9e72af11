/*
 * Starts the settings page. Several modules are imported for their effect alone; the others supply
 * the functions in steps, which fill the sections of the page. All the steps are started in one go
 * and none waits for another, so they may finish in any order and must not rely on each other.
 */
import './common/window.ts';
import './common/csp-delegate.ts';
import './common/fileDialog.ts';
import './common/tooltip.ts';
import './common/underWay.ts';
import './settings/frame.ts';
import { messageOf } from '../../core/answers.ts';
import { joinAssistant } from './common/assistant/index.ts';
import { toast } from './common/toast.ts';
import { showVersion } from './settings/about/index.ts';
import './settings/about/bugReport.ts';
import { closeDialogsByClick } from './common/dialog.ts';
import { fillDefaults, loadImageModels } from './settings/defaults.ts';
import { showKeys } from './settings/keys.ts';
import { loadSelfRegistration } from './settings/maintenance/access.ts';
import { loadCrashLogs } from './settings/maintenance/crashLogs.ts';
import './settings/maintenance/reset.ts';
import './settings/maintenance/updates.ts';
import { mcpRefresh } from './settings/mcp.ts';
import './settings/presetGenerator.ts';
import { loadPresets } from './settings/presets.ts';
import { loadShotTypes } from './settings/shotTypes.ts';
import { loadStoragePaths } from './settings/storage.ts';

closeDialogsByClick();

// Each on its own: a drive that doesn't answer must not keep the keys from showing.
const steps = [
  showKeys, fillDefaults, loadImageModels, loadPresets, loadStoragePaths,
  loadShotTypes, loadSelfRegistration, loadCrashLogs, mcpRefresh, showVersion, joinAssistant,
];
// The catch belongs to each step, so a rejected one shows its own message and the rest carry on.
for (const step of steps) step().catch((error: unknown) => toast(`INIT ERROR: ${messageOf(error)}`));
