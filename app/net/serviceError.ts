import { textOrEmpty, valueAt } from '../core/values.ts';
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
