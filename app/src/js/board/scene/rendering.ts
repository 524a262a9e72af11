/*
 * Runs the editor's three actions that end in a file or a picture: saving, rendering into the
 * shot, and handing a render on as the base of a realistic picture. Both renders save the scene
 * first, then capture it through the shot's camera, and go no further once a step fails. The
 * actions share one guard, which hands them the stage that was open at the start. Since the editor
 * may close or the shot be deleted during a wait, they look both up again before relying on them.
 */
import { answering, messageOf } from '../../../../core/answers.ts';
import { api } from '../../common/api.ts';
import { oneAtATime } from '../../common/oneAtATime.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { findShot } from '../lookups.ts';
import { takeStill } from '../newStill.ts';
import { openEditImageGen } from '../stills/rebuild/index.ts';
import { closeSceneEditor } from './opening.ts';
import { saveScene } from './saving.ts';
import { sheet } from './sheet.ts';
import { stage, type Stage } from './stage.ts';

/** What becomes of a scene: its file, the picture of its shot, or the base of a picture. */

const REALISTIC =
  'Photorealistic cinematic render of THIS exact scene — keep the camera angle, framing, composition, object placement and ' +
  'proportions identical. Add realistic materials, lighting, shadows and fine detail; remove any greybox / placeholder / untextured look.';

/** One at a time: a second click would write a second picture. */
const working = oneAtATime(async (work: (mine: Stage) => Promise<unknown>): Promise<void> => {
  if (!stage) return toast('SAVE ERROR: the 3D scene is not running.');
  const buttons = sheet.querySelectorAll<HTMLButtonElement>('.scn-actions > button');
  for (const button of buttons) button.disabled = true;
  try {
    await work(stage);
  } finally {
    // In `finally`, so that work which throws doesn't leave the buttons disabled.
    for (const button of buttons) button.disabled = false;
  }
});

function capture({ view }: Stage): string | undefined {
  try {
    return view.capture();
  } catch (error) {
    toast(`Render failed: ${messageOf(error)}`);
    return undefined;
  }
}

const tellGone = (): void => toast('Nothing rendered: the shot was deleted meanwhile.');

async function renderToShot(mine: Stage): Promise<void> {
  // A shot never shows a picture whose scene is not on disk.
  if (!(await saveScene(mine))) return;
  const code = findShot(mine.shotId)?.code;
  if (code === undefined) return tellGone();
  const picture = capture(mine);
  // `capture` has already told the user why there is no picture.
  if (!picture) return;
  const { isSchematic } = mine.world;
  const saved = await answering(() =>
    api.saveImageFromDataUrl(picture, `${code}${isSchematic ? '_schema' : '_render'}`, mine.shotId, 'scenes'),
  );
  if (!saved.ok) return toast(`Render save fail: ${saved.error || 'the image could not be written'}`);
  // Writing the picture took time, so the shot is looked up again. If it is gone the file stays,
  // and the notice says where.
  const shot = findShot(mine.shotId);
  if (!shot) return toast(`⚠ The shot was deleted meanwhile. Its picture is at ${saved.relativePath}`);
  const model = isSchematic ? 'SCENE-SCHEMA' : 'SCENE-RENDER';
  await takeStill(`Render 3D scene into "${code}"`, shot, { path: saved.relativePath, kind: 'scene', model });
  toast(`✓ ${isSchematic ? 'SCHEMATIC' : 'RENDER'} → SHOT`);
  // Another scene may be open by now, and must not be closed in place of this one.
  if (stage === mine) await closeSceneEditor();
}

async function renderToRealistic(mine: Stage): Promise<void> {
  if (!(await saveScene(mine))) return;
  if (!findShot(mine.shotId)) return tellGone();
  // Before the editor closes: a close that is declined loses nothing.
  const baseDataUrl = capture(mine);
  if (!baseDataUrl) return;
  await closeSceneEditor();
  // A stage that is still there means the editor did not close, so the picture editor is not
  // opened over it.
  if (!stage) await openEditImageGen(mine.shotId, { baseDataUrl, instruction: REALISTIC });
}

publish({
  saveSceneOnly: () => working(saveScene),
  renderSceneToShot: () => working(renderToShot),
  renderSceneToRealistic: () => working(renderToRealistic),
});
