/**
 * What a good shot prompt is, and which of its two halves a thing belongs in. Both writers of prompts, the script
 * breakdown and the assistant, read it here. The assistant's texts are English, the breakdown's German, like the
 * instructions they stand in.
 */

const sentences = (...parts: string[]): string => parts.join(' ');

/**
 * CINE_PROMPT_RULE takes this text in as a value, ahead of CINE_RULE, so both constants have to be
 * declared above it: a const that is read before its line has run throws on loading. The parts are
 * joined by single spaces into one line, which is why none of them begins or ends with a space.
 * The German CINE_PROMPT_RULE_IMPORT does not include this text but states points (a) to (c) again
 * in its own words, so a change of substance here has to be carried over there by hand.
 */
export const ACTION_RULE = sentences(
  'THE ACTION half describes what happens in THIS shot, and nothing else:',
  '(a) FRAMING and CAMERA ANGLE, said outright: the shot size and angle (extreme close-up, medium, wide,',
  'over-the-shoulder, low angle, top-down) and where the lens sits relative to the subject;',
  '(b) WHO is in frame and WHAT THEY DO: the exact pose, the movement (who goes from where to where), the expression,',
  'what the eyes do, the tension of the moment;',
  '(c) the SETTING and the MOOD OF THE LIGHT in this place at this moment (direction and quality of the light,',
  'weather, time of day), and the one or two details that make the moment readable.',
  'Be concrete and cinematic, never a vague summary.',
);

/**
 * The counterpart of ACTION_RULE: what is true of the whole film goes here, what is true of one
 * shot goes there. "Low angle" is therefore action, while "40mm anamorphic T2.2" is look. The look
 * is appended to every shot, so a subject named in it would turn up in all of them, which the last
 * sentence rules out. The breakdown is never asked to write this half; CINE_PROMPT_RULE_IMPORT
 * only lists its ingredients as things to keep out of "desc". An ingredient added here, such as
 * another kind of quality word, needs a place in that list too.
 */
export const CINE_RULE = sentences(
  'THE FILM LOOK half is pure craft and stays the same across the film:',
  '(a) MEDIUM and REALISM ANCHOR, e.g. "Ultra-realistic cinematic film still", "real photograph, not a render";',
  '(b) a real CAMERA, LENS and STOP plus the depth of field,',
  'e.g. "ARRI Alexa 65, 40mm anamorphic T2.2, shallow depth of field";',
  '(c) the COLOUR GRADE and palette: which hue the shadows take, which the highlights, how strong the colours are;',
  '(d) a TEXTURE and ANTI-AI tail, e.g. "fine 35mm grain, visible skin pores, stray hairs, worn fabric,',
  'dust on the surfaces, not concept art, not illustration";',
  '(e) a NEGATIVE line at the very end, never omitted, e.g. "NEGATIVE: no glow, no bloom, no lens flare,',
  'no oversaturation, no CGI or plastic skin, no deformed anatomy, no extra limbs or teeth,',
  'no cartoon or stylised look, no text, no watermark".',
  'The look contains no subject and no action: those live in the action half.',
);

/** For a writer of both halves. */
export const CINE_PROMPT_RULE = sentences(
  'Write like a CINEMATOGRAPHER, not a caption — weak, generic prompts are exactly why AI images look plastic.',
  'A prompt has TWO HALVES and they must not bleed into each other.',
  ACTION_RULE,
  CINE_RULE,
  'RICHER IS BETTER inside each half: strip neither of them down; realism and quality words are not filler.',
  'But never write the camera model, the lens and stop, the grade or the NEGATIVE line into the action half:',
  'the film look is appended to every shot automatically, and repeating it there puts the same text into one prompt',
  'twice.',
);

/** For the script breakdown, which writes the action half only. One item of a list of rules. */
export const CINE_PROMPT_RULE_IMPORT = sentences(
  '- BILD-PROMPT ("desc"): der wichtigste Text des Storyboards, denn er geht direkt an das Bildmodell.',
  'Er beschreibt ausschließlich, was in diesem Shot geschieht:',
  '(a) BILDAUSSCHNITT und KAMERAWINKEL, ausdrücklich benannt: Einstellungsgröße und Winkel (extreme close-up, medium,',
  'wide, over-the-shoulder, low angle, top-down) und wo die Kamera im Verhältnis zum Motiv steht;',
  '(b) WER im Bild ist und WAS die Figuren TUN: die genaue Körperhaltung, die Bewegung (wer geht von wo nach wo),',
  'der Gesichtsausdruck, was die Augen tun, die Spannung des Augenblicks;',
  '(c) der SCHAUPLATZ und die LICHTSTIMMUNG dieses Ortes in diesem Augenblick (Richtung und Art des Lichts,',
  'Wetter, Tageszeit) und die ein oder zwei Details, an denen man den Moment erkennt.',
  'Schreibe konkret und filmisch, nie eine vage Zusammenfassung.',
  'WICHTIG: In "desc" stehen kein Kameramodell, kein Objektiv, keine Blende, kein Color Grading,',
  'keine Realismus- oder Qualitätsfloskeln ("ultra-realistic", "photorealistic", "8k", "masterpiece", "film grain")',
  'und keine NEGATIVE-Zeile. Der Filmlook wird einmal für den ganzen Film festgelegt und automatisch an jeden Shot',
  'angehängt; steht er auch in "desc", gerät derselbe Text zweimal in den Prompt, und das Bild wird schlechter.',
  'Was dein Regiestil über Optik, Grade und Korn sagt, zeigst du darum nur in Bildausschnitt, Licht und Stimmung.',
  'TREUE ZUM DREHBUCH geht immer vor: Beschreibe genau die Handlung, die in dieser Szene steht. Erfinde keine Figuren,',
  'Orte oder Handlungen, und lass nichts weg, was der Text ausdrücklich sagt.',
);

/** What covering every line of a script has to mean. One item of a list of rules, on one line. */
export const COVERAGE_RULE = sentences(
  '- SHOT-ABDECKUNG: Jede Zeile des Drehbuchs abzudecken, heißt nicht: eine Zeile, ein Shot.',
  'Sei großzügig: Was das Drehbuch in einem Satz sagt, braucht auf der Leinwand oft mehrere Bilder;',
  'löse es in einzelne Shots auf.',
  '· VERWANDLUNGEN und VORGÄNGE (ein Mensch wird zum Tier, eine Tür öffnet sich, eine Waffe wird gezogen, ein Feuer',
  'bricht aus) bekommen mindestens einen Anfang, eine Mitte (die Wendung selbst, als eigener Shot) und ein Ende,',
  'nie nur ein einziges Bild.',
  '· DIALOG bekommt Schuss und Gegenschuss (wer spricht, wie das Gegenüber reagiert), dazu eine Nahaufnahme des',
  'Gesichts, wenn der Satz Gefühl trägt.',
  '· REAKTIONEN sind eigene Shots: Wer etwas sieht oder hört, bekommt eine eigene Einstellung, die seinen Blick zeigt.',
  '· GEGENSTÄNDE, BLICKE und DETAILS, von denen die Szene ausdrücklich spricht, bekommen ein Insert oder eine',
  'Nahaufnahme.',
  '· Ein NEUER ORT bekommt einen Establisher.',
  'Diese Zwischenbilder stehen nicht wörtlich im Drehbuch; sie zu erkennen, ist Aufgabe der Regie.',
  'Neue Handlung wird dabei nicht erfunden: Es sind andere Blicke auf das, was ohnehin geschieht.',
);
