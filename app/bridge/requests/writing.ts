import type { Answer } from '../../core/answers.ts';
import type { Dict } from '../../core/values.ts';
import type { DirectorPreset, DirectorPresetDraft } from '../../film/presetTypes.ts';
import { request, type Ask } from './channel.ts';

/** Director presets and everything language models write. */
export const WRITING_REQUESTS = {
  listPrompts: request<() => DirectorPreset[]>('prompts:list'),
  getPrompt: request<(id: string) => DirectorPreset | null>('prompts:get'),
  savePrompt: request<(id: string | null, preset: DirectorPresetDraft) => Answer<{ id: string }>>('prompts:save'),
  deletePrompt: request<(id: string) => Answer>('prompts:delete'),
  generatePrompt: request<(style: string, model?: string) => Answer<Dict>>('prompts:generate'),
  suggestCameraType: request<(description: string) => Answer<Dict>>('ai:suggestCameraType'),
  refineShotDesc: request<Ask>('ai:refineShotDesc'),
  scriptBible: request<Ask>('ai:scriptBible'),
  describeShot: request<Ask>('ai:describeShot'),
  titleShots: request<Ask>('ai:titleShots'),
  videoPrompt: request<Ask>('ai:videoPrompt'),
  craftShotPrompt: request<(wish: { shotId: string; hint?: string }) => Answer<Dict>>('shot:craftPrompt'),
  placeInserts: request<(acts: unknown[]) => Answer<Dict>>('ai:placeInserts'),
  aiGenerateStoryboard: request<Ask>('ai:generateStoryboard'),
  aiApplyToProject: request<(storyboard: Dict, mode: string, script?: string) => Answer<Dict>>('ai:applyToProject'),
  aiCreateNewFromStoryboard: request<(storyboard: Dict, script?: string) => Answer<Dict>>('ai:createNewProjectFromStoryboard'),
  importStoryboardPdf: request<Ask>('storyboardPdf:import'),
};
