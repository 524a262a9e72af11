/*
 * Answers two requests for written prompts. The picture request collects its material from the
 * open project: it finds the shot, picks a sketch or still, checks the file, shrinks it and sends
 * it with cast, look and story to craftShotPrompt. Each refusal guards the step after it, so
 * nothing is sent until all the material is there. The director request needs only a key and a
 * style, and leaves the rest to generateDirectorPrompt.
 */
import { resolve } from 'node:path';
import { filmFolder } from '../session.ts';
import type { Handlers } from '../bridge/requests/index.ts';
import { answering, refuse } from '../core/answers.ts';
import { nonEmptyTexts, textOrEmpty } from '../core/values.ts';
import { isFile } from '../files/exists.ts';
import { isWithin } from '../files/isWithin.ts';
import { castInPicture } from '../film/cast/presence.ts';
import { effectiveLook } from '../film/looks/filmLook.ts';
import { boardShots } from '../project/boardOrder.ts';
import { compressImageForPdf } from '../project/pdfImages.ts';
import { loadProject } from '../project/projectFile/index.ts';
import type { Shot } from '../project/records.ts';
import { loadApiKey } from '../settings/keyVault.ts';
import { readSetting } from '../settings/settings.ts';
import type { Studio } from '../studio.ts';
import { generateDirectorPrompt } from './directorPreset.ts';
import { craftShotPrompt } from './promptSmiths.ts';

/**
 * The folder must be called exactly storyboard, with either kind of slash: refs/storyboard/p1.png
 * fits, storyboard-old/p1.png does not.
 */
const IN_STORYBOARD = /(^|[\\/])storyboard[\\/]/;

/** The sketch of an imported storyboard shows what was meant; a still only what came of it. */
function pictureToRead({ src, references }: Shot): { path: string; from: 'sketch' | 'image' } | undefined {
  const sketch = references.find((path) => IN_STORYBOARD.test(path));
  if (sketch) return { path: sketch, from: 'sketch' };
  // The shot's own src stands ahead of its references, so it is the first choice when no sketch
  // was found.
  const [path] = nonEmptyTexts([src, ...references]);
  return path ? { path, from: 'image' } : undefined;
}

/** Prompts for other models: that of a picture, and that of a director. */
export function craftHandlers(studio: Studio): Handlers<'craftShotPrompt' | 'generatePrompt'> {
  return {
    craftShotPrompt: ({ shotId, hint }) =>
      answering(async () => {
        const apiKey = loadApiKey(studio);
        if (!apiKey) return refuse('No Claude API key set — add it in Settings (the prompt rewrite uses Claude vision).');
        const folder = filmFolder(studio.session);
        if (!folder) return refuse('No project open.');
        const project = await loadProject(folder);
        const shot = boardShots(project).find(({ id }) => id === shotId);
        if (!shot) return refuse('Shot not found.');
        const picture = pictureToRead(shot);
        if (!picture) return refuse('This shot has no image or sketch to read.');
        // An absolute picture.path replaces the folder here, and ".." steps are folded away. That
        // is why the next check looks at the resolved path, before the file is touched.
        const path = resolve(folder, picture.path);
        if (!isWithin(folder, path)) return refuse('The image is outside the project.');
        if (!(await isFile(path))) return refuse(`Image file not found: ${picture.path}`);
        // Faint pencil lines survive at this size only.
        const imageDataUrl = await compressImageForPdf(path, { maxDim: 1568, quality: 90 });
        if (!imageDataUrl) return refuse('The image could not be read (format?).');

        // The look falls back with ||, so an empty look, not just a missing one, gives way to the
        // project's cineDefault.
        const { prompt, usage } = await craftShotPrompt(studio.web, {
          apiKey,
          model: readSetting(studio, 'storyboardReadModel'),
          imageDataUrl,
          castNames: castInPicture(project, shot).map(({ name }) => name),
          look: effectiveLook(project) || project.ai.image?.cineDefault,
          hint: textOrEmpty(hint),
          story: shot.story,
        });
        // An answer can be empty after cleaning: a reply of just "Prompt:" loses its label and
        // leaves nothing.
        if (!prompt) return refuse('The prompt rewrite came back empty — please try again.');
        return { ok: true as const, prompt, usage, from: picture.from };
      }),

    generatePrompt: (style, model) =>
      answering(async () => {
        const apiKey = loadApiKey(studio);
        if (!apiKey) return refuse('No API key. Set one in Settings → API Keys.');
        // A style of nothing but spaces becomes empty here, and generateDirectorPrompt throws on
        // that before it calls the model.
        const styleDescription = textOrEmpty(style).trim();
        return { ok: true as const, ...(await generateDirectorPrompt(studio.web, { apiKey, model, styleDescription })) };
      }),
  };
}
