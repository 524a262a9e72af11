/** For whoever has had shots deleted or replaced by a tool: the file as it was is kept each time, and Ctrl+Z knows nothing of it. */
export const WAY_BACK = 'Storyboard → "Tools" → "Backups" has the film as it was before.';
