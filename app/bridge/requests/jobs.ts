import type { Answer } from '../../core/answers.ts';
import type { Listed } from '../../jobs/jobs.ts';
import { request } from './channel.ts';

/** What is under way on the open film, whoever has begun it. */
export const JOBS_REQUESTS = {
  jobsNow: request<() => Listed[]>('jobs:now'),
  stopJob: request<(id: string) => Answer>('jobs:stop'),
};
