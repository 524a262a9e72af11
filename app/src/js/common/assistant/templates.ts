/** What can be asked for by one click, in the user's own voice. None of it makes anything yet. */
export const AGENT_TEMPLATES = Object.freeze({
  intake: {
    label: '📋 Start a new film',
    prompt:
      'I want to start a new film. Call project_readiness first, then ask me everything you need in ONE message, as a short bullet list ' +
      'with the most important first; begin with the one question about what kind of film this is. From my answer set the director style, ' +
      'the look and the cut rhythm, and tell me which three you have set. Do not generate anything yet.',
  },
  analyze: {
    label: '🔍 What now?',
    prompt:
      'Analyse this project with analyze_project and tell me concretely where it stands, what the single best next step is, and why. ' +
      'Point out anything that is missing or out of order. Do not do anything yet, only suggest a direction.',
  },
  images: {
    label: 'Images only',
    prompt: 'For now I only want to make the images. Look at the project and tell me what you would do and what you need from me.',
  },
  video: {
    label: 'Video only',
    prompt:
      'I want to turn the shots into videos. Look at where things stand, and explain what that takes and what you need from me. ' +
      'Do not do anything yet.',
  },
  script: {
    label: 'Read the script (then stop)',
    prompt: 'Read the script, or look at where the project stands, and explain the next steps to me. Do not do anything yet.',
  },
  film: {
    label: 'Whole film',
    prompt:
      'I want to finish the whole film: script → images → video → cut → sound → subtitles. Get an overview of the project and propose a plan ' +
      'for the order of the work. Do not do anything yet, ask me first.',
  },
  charref: {
    label: 'Character reference',
    prompt:
      'Look at the characters and their reference images with list_characters, and check which character is in which shots. Anchor the right ' +
      'character reference directly in the prompts of those shots with set_shot_prompt, so that the cast looks the same across the film, and ' +
      'show me briefly what has changed. Do not generate anything yet, ask me first.',
  },
});

/**
 * Follows the table by itself: an added entry becomes a valid key and also a chip in the panel.
 * The type is gone at run time, though, and the key comes back from an attribute of the chip,
 * which is why the click handler checks that the table owns it before reading the prompt. A click
 * on the chip for "images", for example, sends that entry's prompt as a user message without
 * pictures and leaves a draft in the field alone; during a turn it does nothing. The keys "intake"
 * and "analyze" are also read by name for the greeting, so they can't be renamed here alone.
 */
export type TemplateKey = keyof typeof AGENT_TEMPLATES;
