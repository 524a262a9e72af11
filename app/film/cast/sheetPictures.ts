/** The sheet of a person or a place that a picture belongs to, also one from another film; nothing for photos. */
export const sheetIn = (path: string): string | undefined => /^(?:ai-generated|characters)\/((?:char|loc)sheet-[a-z0-9-]+)_[^/]+$/.exec(path)?.[1];

/** Whether a picture is a sheet composed of all views. */
export const isCoverSheet = (path: string): boolean => /_sheet\.[^.]+$/i.test(path);

/** Whether somebody looks like a photo, from which all their sheets are made. */
export const hasOwnPhoto = (references: readonly string[]): boolean => references.some((path) => !sheetIn(path) && !isCoverSheet(path));
