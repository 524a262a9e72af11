import { foreignPicture } from '../../../../core/mediaExtensions.ts';
import { loadPicture } from '../../common/loadPicture.ts';

const read = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('could not read the file'));
    reader.readAsDataURL(file);
  });

/** A picture that the user chose on the page, as a data address. Fails when nobody could see it. */
export async function readPicture(file: File): Promise<string> {
  const address = await read(file);
  if (await loadPicture(address)) return address;
  throw new Error(foreignPicture(file.name) || `“${file.name}” can’t be read as a picture.`);
}
