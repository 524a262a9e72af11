/*
 * Measures how long ensureThumbs takes for a folder of 300 JPEG stills, and sets the median beside
 * a bare sharp pipeline over the same files. One picture is rendered and copied under the other
 * names, so both sides decode identical bytes. The studio side throws its .thumbs folder away
 * before a run, while the bare side writes over its own results. The last figure leaves .thumbs in
 * place and so times the call when the work is already done.
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { limited } from '../../app/core/limited.ts';
import { ensureThumbs } from '../../app/intake/media/thumbs.ts';
import { compared, figure, median, timed } from './figures.ts';

const STILLS = 300;
const AT_ONCE = 6;
const RUNS = 5;

/** The thumbnails of a film's stills, beside the picture library alone with as many at once. */
export async function thumbnails(): Promise<void> {
  const film = mkdtempSync(join(tmpdir(), 'zemro-thumbs-'));
  // Noise, softened by the blur, gives the JPEG detail to decode. Plain black would compress to
  // almost nothing.
  const noise = { type: 'gaussian', mean: 120, sigma: 25 } as const;
  const still = sharp({ create: { width: 2848, height: 1600, channels: 3, background: '#000', noise } }).blur(1.2);
  await still.jpeg({ quality: 88 }).toFile(join(film, '0.jpg'));
  const items = Array.from({ length: STILLS }, (_, index) => ({ id: String(index), src: `${index}.jpg` }));
  // Starts at 1, because 0.jpg is the source and cpSync refuses to copy a file onto itself.
  for (const { src } of items.slice(1)) cpSync(join(film, '0.jpg'), join(film, src));

  const bare = join(film, 'bare');
  mkdirSync(bare);
  const alone = async (): Promise<void> => {
    const inTurn = limited(AT_ONCE);
    const make = (src: string): Promise<unknown> =>
      sharp(join(film, src))
        .autoOrient()
        .resize({ width: 512, height: 512, fit: 'inside', withoutEnlargement: true })
        .jpeg({ quality: 78, mozjpeg: true })
        .toFile(join(bare, src));
    await Promise.all(items.map(({ src }) => inTurn(() => make(src))));
  };
  const studio = async (): Promise<void> => {
    // Otherwise the second run would find what the first one made.
    rmSync(join(film, '.thumbs'), { recursive: true, force: true });
    const made = await ensureThumbs(film, items, () => false);
    if (Object.keys(made).length !== STILLS) throw new Error('Thumbnails are missing.');
  };

  // In turns, so that what else the machine does meanwhile slows both.
  const times: { studio: number[]; alone: number[] } = { studio: [], alone: [] };
  for (let run = 0; run < RUNS; run++) {
    times.studio.push(await timed(1, studio));
    times.alone.push(await timed(1, alone));
  }
  compared(`${STILLS} thumbnails`, median(times.studio), 'the picture library alone', median(times.alone));
  figure('the same once they exist', await timed(RUNS, () => ensureThumbs(film, items, () => false)));
  rmSync(film, { recursive: true, force: true });
}
