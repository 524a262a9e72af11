import type { Answer } from '../../core/answers.ts';
import type { Project } from '../../project/records.ts';
import type {
  BackupEntry, LinkedProject, NewProject, Opening, OpenOptions, OpenProject, ProjectCard, ProjectMeta, RenamedProject,
  Results, Saving, ScanResult, StorageChoice, StoragePaths, TemplateSummary,
} from '../../project/types.ts';
import { request } from './channel.ts';

/** The library of films, storage folders and the open film. */
export const PROJECTS_REQUESTS = {
  getStoragePaths: request<() => StoragePaths>('storage:getPaths'),
  pickStorageFolder: request<(current?: string) => string | null>('storage:pickFolder'),
  setDefaultProjectDir: request<(path: string) => StorageChoice>('storage:setDefaultProjectDir'),
  setLib3DDir: request<(path: string, migrate?: boolean) => StorageChoice>('storage:setLib3DDir'),
  listProjects: request<() => ProjectCard[]>('projects:list'),
  pickAndLink: request<() => Answer<LinkedProject>>('projects:pickAndLink'),
  createNewProject: request<(film: NewProject) => Answer<{ id: number; folderPath: string }>>('projects:createNew'),
  listProjectTemplates: request<() => TemplateSummary[]>('projects:listTemplates'),
  installSampleProject: request<() => Answer<{ id: number; folderPath: string }>>('projects:installSample'),
  openProject: request<(link: number, options?: OpenOptions) => Opening>('projects:open'),
  openProjectForce: request<(link: number, options?: OpenOptions) => Opening>('projects:openForce'),
  /** Whether work on the open film would end with the opening of another, or with the session. */
  isAtWork: request<(next?: number) => boolean>('projects:isAtWork'),
  unlinkProject: request<(link: number) => Answer>('projects:unlink'),
  updateProjectMeta: request<(link: number, meta: ProjectMeta) => RenamedProject>('projects:updateMeta'),
  listDrives: request<() => string[]>('projects:listDrives'),
  scanDrives: request<(roots: string[], options?: { maxDepth?: number }) => Answer<ScanResult>>('projects:scanDrives'),
  linkExistingFolder: request<(folder: string) => Answer<LinkedProject>>('projects:linkExisting'),
  loadProject: request<() => OpenProject | { error: string }>('project:load'),
  /** Null when there is more to load than results, or when another film is open. */
  loadResults: request<(folder: string, rev: string) => Results | null>('project:loadResults'),
  /** A long film comes faster as the bytes of its JSON text. */
  saveProject: request<(project: (Project & { _folder?: string }) | Uint8Array | Blob, rev?: string) => Saving>('project:save'),
  /** What a page has changed in the film of this folder. It is merged with what others write there without a pause. */
  saveChanges: request<(folder: string, changes: string) => Answer>('project:saveChanges'),
  listBackups: request<() => BackupEntry[]>('project:listBackups'),
  restoreBackup: request<(name: string) => Answer<{ data: OpenProject }>>('project:restoreBackup'),
  getProjectFolder: request<() => string | null>('file:getProjectFolder'),
};
