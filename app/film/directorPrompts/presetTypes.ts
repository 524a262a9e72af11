/** One director style for the breakdown of a script. */
export type DirectorPreset = {
  id: string;
  name: string;
  description: string;
  color: string;
  systemPrompt: string;
  /** Written by the user, not built in. */
  custom: boolean;
};

export type DirectorPresetDraft = Pick<DirectorPreset, 'name' | 'systemPrompt'> &
  Partial<Pick<DirectorPreset, 'description' | 'color'>>;
