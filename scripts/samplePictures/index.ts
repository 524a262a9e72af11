/**
 * Draws the pictures of the sample film into its folder:
 * `node --import tsx scripts/samplePictures/index.ts`, with the codes of shots to draw only those.
 */
import { mkdir } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { actOne } from './actOne.ts';
import { actThree } from './actThree.ts';
import { actTwo } from './actTwo.ts';
import { begin, HEIGHT, MARGIN, WIDTH } from './brush.ts';
import { studies } from './studies.ts';

const FOLDER = fileURLToPath(new URL('../../app/sample-project/', import.meta.url));
const SIZE = { width: 1024, height: 576 };

const storyboard = { ...actOne, ...actTwo, ...actThree };

async function draw(folder: string, pictures: Record<string, () => string>): Promise<void> {
  await mkdir(FOLDER + folder, { recursive: true });
  const wanted = process.argv.slice(2);
  for (const [name, picture] of Object.entries(pictures)) {
    if (wanted.length && !wanted.includes(name)) continue;
    begin(name);
    await sharp(Buffer.from(picture()))
      .extract({ left: MARGIN, top: MARGIN, width: WIDTH, height: HEIGHT })
      .resize(SIZE)
      .webp({ quality: 62, effort: 6 })
      .toFile(`${FOLDER}${folder}/${name}.webp`);
  }
}

/** The whole film as patches of colour, in its order: where it is cold, and where it is warm. */
async function colourScript(): Promise<void> {
  const [columns, wide, tall] = [4, 240, 180];
  const patches = Object.keys(storyboard).map(async (code, i) => ({
    input: await sharp(await sharp(`${FOLDER}storyboard/${code}.webp`).resize(8, 6, { fit: 'fill' }).png().toBuffer())
      .resize(wide - 8, tall - 8, { fit: 'fill' })
      .toBuffer(),
    left: (i % columns) * wide + 4,
    top: Math.floor(i / columns) * tall + 4,
  }));
  const rows = Math.ceil(patches.length / columns);
  await sharp({ create: { width: columns * wide, height: rows * tall, channels: 3, background: '#0f1820' } })
    .composite(await Promise.all(patches))
    .webp({ quality: 62 })
    .toFile(`${FOLDER}mood-board/colour-script.webp`);
}

await draw('storyboard', storyboard);
await draw('mood-board', studies);
await colourScript();
