import { asText, listOrEmpty, textOrEmpty, valueAt } from '../core/values.ts';
import type { JsonAnswer } from './request.ts';

/** Why a service refused, with the marks that tell a busy service from a wrong request. */
export type ServiceError = Error & { status: number; type: string; code: string };

/** Where services put the sentence that explains a refusal; what is no JSON at all is quoted. */
const PLACES = [['error', 'message'], ['detail', 'message'], ['detail'], ['message'], ['raw']];

export function serviceError({ statusCode, body }: Pick<JsonAnswer, 'statusCode' | 'body'>): ServiceError {
  const message = PLACES.map((place) => textOrEmpty(valueAt(body, ...place))).find(Boolean) ?? `HTTP ${statusCode}`;
  return Object.assign(new Error(message.slice(0, 300)), {
    status: statusCode,
    type: textOrEmpty(valueAt(body, 'error', 'type')),
    code: textOrEmpty(valueAt(body, 'error', 'code')),
  });
}

/** The fields of a request that a service could not read, each with its reason; empty when it names none. */
export const wrongFields = (body: unknown): string =>
  listOrEmpty(valueAt(body, 'detail') as unknown[])
    .slice(0, 4)
    .map((fault) => {
      const place = valueAt(fault, 'loc');
      const field = Array.isArray(place) ? place.map(String).join('.') : asText(place);
      return `${field || '?'}: ${asText(valueAt(fault, 'msg')) || 'invalid'}`;
    })
    .join(' | ');
