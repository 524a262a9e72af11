import type { Answer } from '../../core/answers.ts';
import type {
  ImportedModels, ImportedPack, Lib3dItem, NewMoodBoardItems, PickedMedia, PickedScript, SavedImage, SavedModelThumb,
  SavedScene, SavedSound, ThumbWish,
} from '../../intake/types.ts';
import { request } from './channel.ts';

/** Pictures, sounds, scripts, 3D models and scenes that come in. */
export const INTAKE_REQUESTS = {
  pickImage: request<() => PickedMedia | null>('file:pickImage'),
  pickImages: request<() => PickedMedia[]>('file:pickImages'),
  pickScript: request<() => PickedScript>('file:pickScript'),
  pickFolder: request<() => string[]>('file:pickFolder'),
  pickAudio: request<(shotId: string) => SavedSound | null>('file:pickAudio'),
  importAudio: request<(shotId: string, source: string) => SavedSound | null>('file:importAudio'),
  scanFolder: request<(folder: string, recursive?: boolean) => PickedMedia[]>('file:scanFolder'),
  pickMoodBoardImages: request<(options?: { paths?: string[] }) => NewMoodBoardItems>('moodboard:pickImages'),
  saveImageFromDataUrl: request<(dataUrl: string, baseName?: string, shotId?: string, subfolder?: string) => SavedImage>('image:saveFromDataUrl'),
  ensureThumbs: request<(items: ThumbWish[]) => Record<string, string>>('image:ensureThumbs'),
  list3DLib: request<() => Lib3dItem[]>('lib3d:list'),
  import3DLib: request<() => ImportedModels>('lib3d:import'),
  importPack3D: request<() => ImportedPack>('lib3d:importPack'),
  remove3DLib: request<(name: string) => Answer>('lib3d:remove'),
  save3DThumb: request<(name: string, dataUrl: string) => SavedModelThumb>('lib3d:saveThumb'),
  saveScene: request<(shotId: string, scene: unknown) => SavedScene>('scene:save'),
  loadScene: request<(shotId: string) => unknown>('scene:load'),
};
