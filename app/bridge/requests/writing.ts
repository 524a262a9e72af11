import type { ApplyMode, CraftedPrompt, GeneratedAnswer, InsertsToPlace, MotionPrompt, MotionWish, PlacedInserts, RefinedDescription, ScriptBegun, ScriptBible, ShotDescription, StoryboardWish, SuggestedSize, TitledShots, TitleWish, WrittenPreset } from '../../ai/types.ts';
import type { GeneratedStoryboard } from '../../project/generated.ts';
import type { Answer } from '../../core/answers.ts';
import type { DirectorPreset, DirectorPresetDraft } from '../../film/directorPrompts/presetTypes.ts';
import type { ImportedStoryboard } from '../../intake/storyboardPdf/types.ts';
import { request } from './channel.ts';

/** Director presets and everything language models write. */
export const WRITING_REQUESTS = {
  listPrompts: request<() => DirectorPreset[]>('prompts:list'),
  getPrompt: request<(id: string) => DirectorPreset | null>('prompts:get'),
  savePrompt: request<(id: string | null, preset: DirectorPresetDraft) => Answer<{ id: string }>>('prompts:save'),
  deletePrompt: request<(id: string) => Answer>('prompts:delete'),
  generatePrompt: request<(style: string, model?: string) => WrittenPreset>('prompts:generate'),
  suggestCameraType: request<(description: string) => SuggestedSize>('ai:suggestCameraType'),
  refineShotDesc: request<(wish: { desc: string; direction?: string }) => RefinedDescription>('ai:refineShotDesc'),
  scriptBible: request<(wish: { scriptText: string }) => ScriptBible>('ai:scriptBible'),
  describeShot: request<(shot: { code?: string; style?: string; src?: string }) => ShotDescription>('ai:describeShot'),
  titleShots: request<(wish: TitleWish) => TitledShots>('ai:titleShots'),
  videoPrompt: request<(wish: MotionWish) => MotionPrompt>('ai:videoPrompt'),
  craftShotPrompt: request<(wish: { shotId: string; hint?: string }) => CraftedPrompt>('shot:craftPrompt'),
  placeInserts: request<(acts: InsertsToPlace[]) => PlacedInserts>('ai:placeInserts'),
  aiGenerateStoryboard: request<(wish: StoryboardWish) => GeneratedAnswer>('ai:generateStoryboard'),
  countScriptInFilm: request<(script: string) => number>('ai:countScriptInFilm'),
  findScriptBegun: request<(script: string) => ScriptBegun | null>('ai:findScriptBegun'),
  scriptInHand: request<(script: string) => { since?: number; error: string }>('ai:scriptInHand'),
  aiApplyToProject: request<(storyboard: GeneratedStoryboard, mode: ApplyMode, script?: string) => Answer<{ mode?: 'newProject' }>>('ai:applyToProject'),
  aiCreateNewFromStoryboard: request<(storyboard: GeneratedStoryboard, script?: string) => Answer<{ id: number; folderPath: string }>>('ai:createNewProjectFromStoryboard'),
  importStoryboardPdf: request<(isAgreed?: boolean) => ImportedStoryboard>('storyboardPdf:import'),
};
