import type { Channel } from './channel.ts';
import { ACCOUNTS_REQUESTS } from './accounts.ts';
import { ASSISTANT_REQUESTS } from './assistant.ts';
import { CAST_REQUESTS } from './cast.ts';
import { CLIPS_REQUESTS } from './clips.ts';
import { CUT_REQUESTS } from './cut.ts';
import { EXPORTS_REQUESTS } from './exports.ts';
import { GRADING_REQUESTS } from './grading.ts';
import { IMAGES_REQUESTS } from './images.ts';
import { INTAKE_REQUESTS } from './intake.ts';
import { JOBS_REQUESTS } from './jobs.ts';
import { PROJECTS_REQUESTS } from './projects.ts';
import { SETTINGS_REQUESTS } from './settings.ts';
import { SHELL_REQUESTS } from './shell.ts';
import { VOICES_REQUESTS } from './voices.ts';
import { WRITING_REQUESTS } from './writing.ts';

/**
 * Every request a page can make: the member of `api`, its channel, its arguments and its answer, in a table for each
 * feature. The pages' `api` and the main process's registry of handlers both come from here.
 */
export const REQUESTS = Object.freeze({
  ...ACCOUNTS_REQUESTS,
  ...SHELL_REQUESTS,
  ...SETTINGS_REQUESTS,
  ...PROJECTS_REQUESTS,
  ...INTAKE_REQUESTS,
  ...WRITING_REQUESTS,
  ...IMAGES_REQUESTS,
  ...CLIPS_REQUESTS,
  ...CAST_REQUESTS,
  ...GRADING_REQUESTS,
  ...EXPORTS_REQUESTS,
  ...CUT_REQUESTS,
  ...VOICES_REQUESTS,
  ...ASSISTANT_REQUESTS,
  ...JOBS_REQUESTS,
});

export type Member = keyof typeof REQUESTS;

type CallOf<M extends Member> = (typeof REQUESTS)[M] extends Channel<infer Call extends (...args: never[]) => unknown> ? Call : never;

/** What answers a request: called with its arguments as the page passed them. */
export type Handler<M extends Member> = (
  ...args: Parameters<CallOf<M>>
) => ReturnType<CallOf<M>> | Promise<ReturnType<CallOf<M>>>;

export type Handlers<M extends Member = Member> = { [Name in M]: Handler<Name> };

export type RequestApi = {
  [Name in Member]: (...args: Parameters<CallOf<Name>>) => Promise<ReturnType<CallOf<Name>>>;
};
