/** Every format the window shows, by its first bytes: it goes by the content too, whatever the name says. */
export const PICTURE = Object.freeze({
  isIn: (head: Uint8Array): boolean =>
    /^(\x89PNG|\xff\xd8\xff|GIF8|BM|RIFF.{4}WEBP|.{4}ftypavi[fs])/s.test(String.fromCharCode(...head.subarray(0, 16))),
  missing: 'is not a picture ZEMRO can show',
});
