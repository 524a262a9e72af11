/** Everything that moves the film between the board and its file. */
export { beginAgentEdits, finishAgentEdits } from './agentEdits.ts';
export { setSaveStatus } from './indicator.ts';
export { goProjects, leaveBoard, toCreate, toSettings } from './leaving.ts';
export { flushPendingSave, reloadProjectFromDisk, restoreFromBackup, save, saveAll } from './saving.ts';
