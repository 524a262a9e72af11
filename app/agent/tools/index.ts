/*
 * Gathers the tool functions of the neighbouring modules into two frozen tables, keyed by the name
 * a tool is called by. Groups such as intakeTools bring their own names and are spread in, while
 * single functions get theirs here. Where two spread groups share a name, the later one silently
 * wins, so names have to differ between groups. The freeze holds the entries of both tables at run
 * time.
 */
import { castTools } from './cast.ts';
import { generateVideos, lipsyncShots } from './clips.ts';
import { importDrawings } from './drawings.ts';
import { exportTools } from './exporting.ts';
import { filmTools } from './film.ts';
import { intakeTools } from './intake.ts';
import { otherFilmTools } from './otherFilms.ts';
import { pictureTools } from './pictures.ts';
import { attachScreenplay, importScript, listScriptScenes } from './scripts.ts';
import { lookingTools } from './looking.ts';
import { generateImages } from './stills.ts';
import { editShotImage } from './stillEdits.ts';
import { generateCharacterSheet, generateLocationSheet } from './sheets.ts';
import { shotTools } from './shots.ts';
import { styleTools } from './styles.ts';
import { textTools } from './texts.ts';
import { generateVoiceovers } from './voices.ts';
import type { FreeTools, PaidTools } from './tool.ts';

/** What the assistant can do besides reading the film, by the name it asks for it: one file for each subject. */
export const FREE_TOOLS: FreeTools = Object.freeze({
  ...textTools,
  ...shotTools,
  ...castTools,
  ...filmTools,
  ...styleTools,
  ...lookingTools,
  ...pictureTools,
  ...intakeTools,
  ...otherFilmTools,
  ...exportTools,
  list_script_scenes: listScriptScenes,
  attach_screenplay: attachScreenplay,
});
/**
 * One module can feed both tables: import_script stands here, while attach_screenplay and
 * list_script_scenes from the same scripts module are free.
 */
export const PAID_TOOLS: PaidTools = Object.freeze({
  generate_images: generateImages,
  edit_shot_image: editShotImage,
  generate_videos: generateVideos,
  lipsync_shots: lipsyncShots,
  generate_voiceovers: generateVoiceovers,
  generate_character_sheet: generateCharacterSheet,
  generate_location_sheet: generateLocationSheet,
  import_script: importScript,
  import_storyboard_pdf: importDrawings,
});
