/** A sheet, printed up to its edges. */
export type Paper = { size: 'A4' | 'Letter'; landscape: boolean };
