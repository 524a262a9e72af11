import type { Dict } from '../../core/values.ts';
import type { ToolDeclaration } from '../types.ts';

/** A field as a model reads it. Bounds and defaults stand in its words; the tools themselves hold to them. */
type Field = Dict & { isRequired?: true };
type Fields = Readonly<Record<string, Field>>;

const field = (type: string, description?: string): Field => ({ type, ...(description && { description }) });

export const text = (description?: string): Field => field('string', description);
export const number = (description?: string): Field => field('number', description);
export const yesNo = (description?: string): Field => field('boolean', description);
export const oneOf = (values: readonly string[], description?: string): Field => ({ ...text(description), enum: values });
export const texts = (description?: string): Field => ({ ...field('array', description), items: { type: 'string' } });
export const numbers = (description?: string): Field => ({ ...field('array', description), items: { type: 'number' } });
export const records = (description: string, fields: Fields): Field => ({ ...field('array', description), items: record(fields) });
export const required = (given: Field): Field => ({ ...given, isRequired: true });

/** A record that takes no other fields. */
function record(fields: Fields): Dict {
  const properties = Object.fromEntries(Object.entries(fields).map(([name, { isRequired: _, ...told }]) => [name, told]));
  const needed = Object.keys(fields).filter((name) => fields[name]!.isRequired);
  return { type: 'object', properties, ...(needed.length && { required: needed }), additionalProperties: false };
}

/** The description comes in sentences, so that each of its rules can be found. */
export const tool = <Name extends string>(name: Name, sentences: readonly string[], fields: Fields = {}): ToolDeclaration<Name> => ({
  name,
  description: sentences.join(' '),
  input_schema: record(fields),
});

/** Never left to chance: a description in German makes a weaker picture. */
export const PROMPT_LANGUAGE = oneOf(
  ['en', 'de'],
  'Normally leave this out: prompts are English, and a German one is refused. "de" only when the user explicitly asked for German prompts.',
);
