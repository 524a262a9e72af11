import type { IconName } from './iconDrawings.ts';
import type { Call } from './surfaces.ts';

/**
 * What can be done on the board, whichever way it is asked for. Menus, keys, the palette and the lists of keys name a
 * command; each may call it by words of its own.
 */
type Command = { label: string; icon: IconName; calls: Call } & ({ keys: string; work: KeysWork } | { keys?: undefined; work?: undefined });

/**
 * Where the keys of a command work: whatever is open, on the board and under most sheets over it, on the board alone, or
 * wherever the film is edited, which the editing timeline does too.
 */
export type KeysWork = 'everywhere' | 'under sheets' | 'on the board' | 'where the film is edited';

const commands = {
  palette: { label: 'Command Palette', icon: 'search', keys: 'Ctrl+K', work: 'everywhere', calls: ['openCommandPalette'] },
  save: { label: 'Save Project', icon: 'save', keys: 'Ctrl+S', work: 'under sheets', calls: ['saveNow'] },
  undo: { label: 'Undo', icon: 'undo', keys: 'Ctrl+Z', work: 'where the film is edited', calls: ['doUndo'] },
  redo: { label: 'Redo', icon: 'redo', keys: 'Ctrl+Y', work: 'where the film is edited', calls: ['doRedo'] },
  selectAll: { label: 'Select All Shots', icon: 'select-box', keys: 'Ctrl+A', work: 'on the board', calls: ['selectAllShots'] },
  grid: { label: 'Grid View', icon: 'grid', keys: 'Ctrl+1', work: 'under sheets', calls: ['setView', 'grid'] },
  center: { label: 'Center View', icon: 'columns', keys: 'Ctrl+2', work: 'under sheets', calls: ['setView', 'center'] },
  tree: { label: 'Tree View', icon: 'list', keys: 'Ctrl+3', work: 'under sheets', calls: ['setView', 'tree'] },
  timeline: { label: 'Timeline View', icon: 'timeline', keys: 'Ctrl+4', work: 'under sheets', calls: ['setView', 'timeline'] },
  moodBoard: { label: 'Mood Board', icon: 'image', keys: 'Ctrl+M', work: 'on the board', calls: ['openMoodBoard'] },
  characters: { label: 'Characters Library', icon: 'users', calls: ['openCharactersLibrary'] },
  newAct: { label: 'New Act', icon: 'plus', calls: ['addAct'] },
  readScript: { label: 'Script → Storyboard', icon: 'robot', calls: ['openAiImport'] },
  makeMissing: { label: 'Generate All Missing', icon: 'refresh', calls: ['openBatchImageGen'] },
  exportJSON: { label: 'Export JSON', icon: 'download', calls: ['exportJSON'] },
  editProject: { label: 'Edit Project', icon: 'pencil', calls: ['editProjectMeta'] },
  settings: { label: 'Open Settings', icon: 'gear', calls: ['toSettings'] },
  projects: { label: 'Back to Projects', icon: 'arrow-left', calls: ['goProjects'] },
} satisfies Record<string, Command>;

export type CommandName = keyof typeof commands;

export const COMMANDS: Readonly<Record<CommandName, Command>> = Object.freeze(commands);
