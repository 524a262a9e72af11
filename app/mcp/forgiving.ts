import { z, type ZodRawShape } from 'zod';
import { isDict } from '../core/values.ts';
import { namesWithin } from '../edits/reading.ts';

/**
 * Some clients send every argument there is, and leave empty what nobody has asked for; others write numbers and lists as
 * texts, or several names in one. What would be refused counts as what it can only mean, also within the records of a list.
 */

type Field = ZodRawShape[string];
type Issue = z.core.$ZodIssue;

const accepts = (field: Field, value: unknown): boolean => z.safeParse(field, value).success;

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** What a value may be, without "optional" and each of a union by itself. */
function formsOf(field: Field): Field[] {
  if (field instanceof z.ZodOptional) return formsOf(field.unwrap());
  return field instanceof z.ZodUnion ? field.options.flatMap(formsOf) : [field];
}

const isRecord = (field: Field): field is z.ZodObject => field instanceof z.ZodObject;
const isList = (field: Field): field is z.ZodArray => field instanceof z.ZodArray;

function asMeant(field: Field, value: unknown): unknown {
  if (accepts(field, value)) return value;
  const forms = formsOf(field);
  const within = (read: unknown): unknown => {
    if (Array.isArray(read)) {
      const list = forms.find(isList);
      return list ? read.map((item) => asMeant(list.element, item)) : read;
    }
    const record = isDict(read) && forms.find(isRecord);
    return record ? Object.fromEntries(Object.entries<Field>(record.shape).map(([name, own]) => [name, givenFor(own, read[name])])) : read;
  };
  if (typeof value !== 'string') return within(value);
  return [parsed(value), namesWithin(value)].map(within).find((meant) => meant !== undefined && accepts(field, meant)) ?? value;
}

/** What stands under a name. There, an empty value that means nothing counts as left out. */
function givenFor(field: Field, value: unknown): unknown {
  const isEmpty = value === '' || value === null;
  return isEmpty && !accepts(field, value) ? undefined : asMeant(field, value);
}

/** Of a record a union tells only that it has none of its forms. The form that it comes near to names the field. */
function closer(issue: Issue): Issue[] {
  const near = issue.code === 'invalid_union' ? issue.errors.find((issues) => issues.some(({ path }) => path.length)) : undefined;
  return near ? near.flatMap(closer).map((one) => ({ ...one, path: [...issue.path, ...one.path] })) : [issue];
}

export const forgiving = (schema: ZodRawShape): ZodRawShape =>
  Object.fromEntries(
    Object.entries(schema).map(([name, field]) => {
      const read = z.preprocess((value, { addIssue }) => {
        const meant = givenFor(field, value);
        for (const issue of z.safeParse(field, meant).error?.issues.flatMap(closer) ?? []) addIssue({ ...issue });
        return meant;
      }, field);
      return [name, accepts(field, undefined) ? read.optional() : read];
    }),
  );
