/** Models wrap what they are asked for in a fence, with or without the name of a language. */
export const withoutFence = (text: string): string =>
  text.trim().replace(/^```[a-z]*\s*/i, '').replace(/```$/, '').trim();

/** The JSON in an answer: all of it, or the part between the first and the last of these marks; undefined without any. */
export function jsonWithin(text: string, [open, close]: string = '{}'): unknown {
  const clean = withoutFence(text);
  const span = clean.slice(clean.indexOf(open!), clean.lastIndexOf(close!) + 1);
  for (const candidate of [clean, span]) {
    try {
      return JSON.parse(candidate) as unknown;
    } catch {
      // What stands around it may be a sentence.
    }
  }
  return undefined;
}
