import { openPictureBytes } from '../../files/picture.ts';
import type { ContentBlock, ImageBlock } from '../types.ts';

/** As long as the text of a picture may be. */
const MOST_BASE64 = 5 * 1024 * 1024;
/** With many pictures in one request, none may be larger. */
const EDGE = 2000;

async function smaller(block: ImageBlock): Promise<ContentBlock> {
  const { data } = block.source;
  if (data.length <= MOST_BASE64) return block;
  try {
    const picture = await openPictureBytes(Buffer.from(data, 'base64'), 'an attached picture');
    const jpeg = await picture.resize({ width: EDGE, height: EDGE, fit: 'inside', withoutEnlargement: true }).jpeg({ quality: 85 }).toBuffer();
    return { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: jpeg.toString('base64') } };
  } catch {
    return { type: 'text', text: '[This picture could not be read.]' };
  }
}

/** Pictures that are too large for the service are made smaller; it would refuse the whole conversation. */
export const withSmallPictures = <Block extends ContentBlock>(blocks: readonly Block[]): Promise<Block[]> =>
  Promise.all(blocks.map(async (block) => (block.type === 'image' ? ((await smaller(block as ImageBlock)) as Block) : block)));
