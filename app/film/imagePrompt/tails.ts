/** Worded neutrally: it raises the quality without forcing photographs onto a drawn film. */
export const DEFAULT_QUALITY_BOOST = 'ultra-detailed, sharp focus, high quality, professional, masterpiece';

export const SINGLE_FRAME_HINT =
  'single continuous full-frame image, one uninterrupted frame, no split screen, no multiple panels, no collage, no grid, no film strip';
