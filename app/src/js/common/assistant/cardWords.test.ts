/*
 * Checks the words that cardWords makes of an agent's card: the question put to the user and the
 * line of details below it. The cases stand in one table and run through a single loop, so a new
 * rule needs just a new row. They cover images, videos, edits, character sheets and the two
 * imports, with odd input among them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Dict } from '../../../../core/values.ts';
import { cardWords } from './cardWords.ts';

// The first card carries estCost 9, spent 7 and cap null, and none of them turns up in the
// expected words. That row is what holds the second half of this title.
test('a card names all that a click buys, and shows no amount of money', () => {
  // Ends the question for whatever is generated or edited; the imports end with the other
  // sentence.
  const price = 'This costs money at your provider. Nothing is generated unless you confirm.';
  const importing = 'Uses your API key. Only on confirmation.';
  // Rows with unusual input fix what it falls back to. A count of 'many' reads as 0, a mode of
  // 'everything' as append, and a script without a file name as Skript. The makers { flux: 2,
  // edit: 1 } beside the model flux add just '1 by edit'. The tool 'constructor' and the source
  // 'toString' are names that plain objects inherit, so a bare property lookup would find
  // something; expected are the plain 'items' and no remark on the model. Angle brackets in file
  // names and in whose must come out escaped in the question.
  const cases: [card: Dict, question: string, details: string][] = [
    [
      { tool: 'generate_images', count: 3, model: 'seedream', modelSource: 'anchor', estCost: 9, spent: 7, cap: null },
      `The agent wants to generate <b>3</b> images. ${price}`,
      "Model: seedream (the film's anchored model)",
    ],
    [
      { tool: 'generate_images', count: 2, model: 'flux', unseen: 1 },
      `The agent wants to generate <b>2</b> images. ${price}`,
      'Model: flux — it is shown no pictures: the references and the cast’s photos of 1 shot stay out',
    ],
    [
      { tool: 'generate_images', count: 2, model: 'flux', untagged: ['Mara', 'Tom'] },
      `The agent wants to generate <b>2</b> images. ${price}`,
      'Model: flux · No photo of Mara, Tom goes along where nobody has tagged them',
    ],
    [{ tool: 'generate_images', count: 3, model: 'flux', makers: { flux: 2, edit: 1 } }, `The agent wants to generate <b>3</b> images. ${price}`, 'Model: flux · 1 by edit'],
    [{ tool: 'generate_images', count: 1, model: 'flux', modelSource: 'unpaid' }, `The agent wants to generate <b>1</b> image. ${price}`, "Model: flux — NOT the film's anchored model, for which there is no key"],
    [{ tool: 'generate_videos', count: 2, model: 'veo', seconds: '4–8', resolution: '4k', ratio: undefined }, `The agent wants to generate <b>2</b> videos. ${price}`, 'Model: veo · 4–8 s · 4k'],
    [{ tool: 'generate_videos', count: 1, model: 'veo', ratio: '16:9', isTurned: true }, `The agent wants to generate <b>1</b> video. ${price}`, 'Model: veo · 16:9, though not all stills lie that way'],
    [{ tool: 'edit_shot_image', count: 1, model: 'edit', modelSource: 'cheapest' }, `The agent wants to generate <b>1</b> item. ${price}`, 'Model: edit'],
    [{ tool: 'generate_character_sheet', count: 'many' }, `The agent wants to generate <b>0</b> character-sheet views. ${price}`, ''],
    [
      { tool: 'generate_character_sheet', count: 7, whose: ['new sheet for Lisa', 'further views for <Tom>'] },
      `The agent wants to generate <b>7</b> character-sheet views: new sheet for Lisa, further views for &lt;Tom&gt;. ${price}`,
      '',
    ],
    [{ tool: 'constructor', count: 2, model: 'x', modelSource: 'toString' }, `The agent wants to generate <b>2</b> items. ${price}`, 'Model: x'],
    [
      { tool: 'import_storyboard_pdf', file: '<i>.pdf', pages: 1, mode: 'everything' },
      `The agent wants to import the storyboard PDF <b>&lt;i&gt;.pdf</b> (1 page read with Claude vision, mode: append). ${importing}`,
      '',
    ],
    [
      { tool: 'import_script', chunks: 4, mode: 'replace', preset: ' Noir ', model: 'sonnet', lang: 'de', scenesPicked: 3, sceneTotal: 9 },
      `The agent wants to read the script <b>Skript</b> (4 AI calls, mode: replace). ${importing}`,
      'Style: Noir · Model: sonnet · Descriptions: German · Scenes: 3 of 9',
    ],
    [
      { tool: 'import_script', file: 'a.txt', chunks: 1, mode: 'replace', replaced: 6 },
      `The agent wants to read the script <b>a.txt</b> (1 AI call, mode: replace). <b>6 shots that are there now will be replaced</b>, and the timeline edit with them. ${importing}`,
      '',
    ],
    [
      { tool: 'import_script', file: 'a.txt', chunks: 1, inFilm: 1 },
      `The agent wants to read the script <b>a.txt</b> (1 AI call, mode: append). <b>The film has this script already</b>: scenes whose shots are there would get them twice. ${importing}`,
      '',
    ],
    [{ tool: 'import_script', file: 'a.txt', chunks: 1, lang: 'fr', scenesPicked: 0, sceneTotal: 9 }, `The agent wants to read the script <b>a.txt</b> (1 AI call, mode: append). ${importing}`, ''],
  ];
  for (const [card, question, details] of cases) {
    const words = cardWords(card);
    // The question is turned into a string because it is markup, while details is compared as it
    // is. Both go into one comparison, so a failing row shows the two together.
    assert.deepEqual([words.question.toString(), words.details], [question, details]);
  }
});
