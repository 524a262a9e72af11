/**
 * What lies between a script's text and its breakdown by a language model. Pages and the main
 * process load the same rules, so that both cut a text alike.
 */
export { chunkTargetChars, splitScriptIntoChunks } from './chunks.ts';
export { detectFilms, parseDurationHint, type DetectedFilm } from './films.ts';
export { scriptParts, type ScriptPart } from './parts.ts';
export { listScenes, pickScenes, sceneTexts, splitIntoScenes, type SceneListEntry } from './scenes.ts';
export { mergeStoryboards, stampSceneNumbers } from './storyboards.ts';
