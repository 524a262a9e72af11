import { MODELS } from '../../../llm/claudeModels.ts';
import { messageOf } from '../../../core/answers.ts';
import { html } from '../../../core/escape.ts';
import { currentTheme, applyTheme } from '../common/theme.ts';
import { DEFAULT_QUALITY_BOOST } from '../../../film/imagePrompt/tails.ts';
import { listedAs } from '../../../providers/modelChoice.ts';
import { api } from '../common/api.ts';
import { byId } from '../common/elements.ts';
import { publish } from '../common/operations.ts';
import { options, picker, type Choice } from '../common/options.ts';
import { toast } from '../common/toast.ts';
import { card, line, type Section } from './section.ts';
import { readSettings, storedSettings } from './snapshot.ts';

const READING_MS = 10_000;

const THEMES = [
  ['dark', 'Dark (default)'],
  ['neu', 'DESIGN (light)'],
] as const;

const SIZES = [
  ['2848*1600', '2848×1600 — 16:9 (2K)'],
  ['4096*2304', '4096×2304 — 16:9 (4K)'],
  ['2304*1728', '2304×1728 — 4:3'],
  ['2048*2048', '2048×2048 — 1:1'],
  ['1600*2848', '1600×2848 — 9:16'],
] as const;

const CLAUDE = Object.entries(MODELS).map(([key, { label }]) => [key, label] as const);

export const defaults: Section = {
  id: 'defaults',
  label: 'Default Settings',
  icon: 'gear',
  words: 'default model preset image size resolution claude opus sonnet haiku',
  title: 'Default Settings',
  line: 'Pre-selected options for new projects and quick actions.',
  content: html`
    ${card(
      { title: 'App Theme', icon: 'palette', words: 'theme appearance design dark light color scheme look neumorphic soft 3d real zemro' },
      line('The look of the whole studio. It applies at once and is remembered; the contrast button above the storyboard switches it too.'),
      html`<label class="field"><span>Theme</span>
        <select class="input" id="theme" data-change="saveTheme" data-a0="@tv">${options(THEMES)}</select></label>`,
    )}
    ${card(
      { title: 'Script Analysis', icon: 'doc', words: 'script analysis claude model opus sonnet haiku' },
      line('Which Claude model is used when analyzing scripts.'),
      html`<div class="fields">
        ${picker('def-model', 'Model', options(CLAUDE))} ${picker('def-preset', 'Director Preset')}
      </div>`,
    )}
    ${card(
      { title: 'Image Generation', icon: 'image', words: 'image generation atlas size resolution 4k 16:9 9:16 square' },
      line('Default model and resolution for AI image generation.'),
      html`<div class="fields">
        ${picker('def-img-model', 'Image Model')}
        ${picker('def-img-size', 'Resolution', options(SIZES))}
      </div>`,
      line('The resolution is that of Seedream-class models. Every other model gets the nearest size it knows.'),
    )}
    ${card(
      {
        title: 'Image Quality Booster',
        icon: 'sparkles',
        words: 'image quality booster prompt ultra detailed sharp masterpiece montage split screen single frame panels collage',
      },
      line(
        'Adds a few words to the end of every image prompt, for crisper results. They are neutral, so that drawn looks stay drawn. ' +
          'A guard against split screens and panels is always active.',
      ),
      html`
        <label class="tick"><input type="checkbox" id="qb-on"> Append quality booster to image prompts</label>
        <label class="field"><span>Quality tail</span>
          <textarea class="input" id="qb-text" rows="2" placeholder="${DEFAULT_QUALITY_BOOST}"></textarea>
        </label>`,
      line('Words such as “photorealistic” would fight anime and comic looks. An empty field, saved, restores the default.'),
    )}
    <div class="buttons"><button class="button accent" data-click="saveDefaults">SAVE DEFAULTS</button></div>`,
};

type Control = HTMLInputElement | HTMLSelectElement;

/** The settings by the control that shows each. */
const CONTROLS = {
  defaultModel: 'def-model',
  defaultPreset: 'def-preset',
  defaultImageModel: 'def-img-model',
  defaultImageSize: 'def-img-size',
  imageQualityBoostOn: 'qb-on',
  imageQualityBoost: 'qb-text',
} as const;

type Setting = keyof typeof CONTROLS;

const controlOf = (setting: Setting): Control => byId<Control>(CONTROLS[setting]);

/** Their choices are loaded by themselves. */
const LATER: readonly Setting[] = ['defaultPreset', 'defaultImageModel'];

/** What each control showed by itself. Whatever differs was chosen by the user, and only that is stored. */
const shown = new Map<Setting, string>();

/** Chooses the stored value; one that is offered no longer gives way to the first. */
async function choose(setting: Setting, choices?: readonly Choice[]): Promise<void> {
  const settings = await storedSettings();
  const value = setting === 'defaultModel' ? settings.scriptModel : settings[setting];
  const control = controlOf(setting);
  if (choices) control.innerHTML = options(choices).toString();
  if (typeof value === 'boolean') (control as HTMLInputElement).checked = value;
  else control.value = value;
  if (control instanceof HTMLSelectElement && control.selectedIndex < 0) control.selectedIndex = 0;
  if (choices?.length !== 0) shown.set(setting, valueOf(setting));
}

export async function fillDefaults(): Promise<void> {
  byId<HTMLSelectElement>('theme').value = currentTheme();
  const settings = (Object.keys(CONTROLS) as Setting[]).filter((setting) => !LATER.includes(setting));
  await Promise.all(settings.map((setting) => choose(setting)));
}

export async function loadImageModels(): Promise<void> {
  await choose('defaultImageModel', (await api.listImageModels()).map((model) => [model.key, listedAs(model)]));
}

export const offerPresets = (presets: readonly Choice[]): Promise<void> => choose('defaultPreset', presets);

function valueOf(setting: Setting): string {
  const control = controlOf(setting);
  if (control instanceof HTMLInputElement && control.type === 'checkbox') return String(control.checked);
  return control.value.trim() || (setting === 'imageQualityBoost' ? DEFAULT_QUALITY_BOOST : '');
}

/** Answers what went wrong, if anything did. */
async function store(setting: string, value: string): Promise<string> {
  try {
    const answer = await api.setDefault(setting, value);
    return answer.ok ? '' : answer.error || 'unknown error';
  } catch (error) {
    return messageOf(error);
  }
}

publish({
  async saveTheme(name: string) {
    applyTheme(name);
    const trouble = await store('theme', name);
    toast(trouble ? `Theme preview only — could not save: ${trouble}` : 'Theme saved');
  },

  async saveDefaults() {
    const settings = [...shown.keys()].filter((setting) => valueOf(setting) !== shown.get(setting));
    const troubles: string[] = [];
    for (const setting of settings) {
      const value = valueOf(setting);
      const trouble = await store(setting, value);
      if (trouble) troubles.push(`${setting}: ${trouble}`);
      else shown.set(setting, value);
    }
    await readSettings();
    if (troubles.length) toast(`✕ ${troubles.length} of ${settings.length} defaults NOT saved — ${troubles.join('  ·  ')}`, READING_MS);
    else toast('✓ DEFAULTS SAVED');
  },
});
