/*
 * Plays six outside services over HTTP on the loopback address, told apart by the first segment of
 * the path. A request is read whole, matched to a route, noted in `asked`, perhaps disturbed or
 * held, checked for its key and then answered. Orders that pass the field check become jobs, which
 * polls count down until they fail or name results; those addresses lead back to this server. All
 * state lives in the closure of one call, so servers share nothing, while the services within one
 * share counters, uploads and disturbances.
 */
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import type { Services } from '../../app/core/services.ts';
import { asText, isDict, listOrEmpty, type Dict } from '../../app/core/values.ts';
import { when } from './gate.ts';
import { clip, picture, sound } from './media.ts';
import { wrongFields, type WrongField } from './providerFields.ts';
import type { Told } from './standIn.ts';

/** The services that sell stills, clips and voices, in one local server. They answer as the real ones do. */

type Provider = 'atlas' | 'fal' | 'freepik' | 'kie' | 'kieUploads' | 'elevenlabs';

/**
 * At elevenlabs there is no `id`, because the sound comes back at once. `model` may come from the
 * body or, at fal, freepik and elevenlabs, from the path.
 */
export type Order = {
  provider: Provider;
  model: string;
  /** What the model is given; at kie the record `input`. */
  input: Dict;
  headers: IncomingHttpHeaders;
  /** The job; none where the answer is the result itself. */
  id?: string;
};

export type Upload = { provider: Provider; name: string; type: string; bytes: Buffer; address: string };

/** What a request is about: tests say by it which one they disturb. */
type Step = 'order' | 'poll' | 'result' | 'upload' | 'download' | 'other';

/** An answer in place of the usual one, or the usual one later. */
type Disturbance = Told & {
  /** Nothing is said before this has come to pass. */
  until?: Promise<unknown>;
};

/**
 * `pollsLeft` and `fault` are fixed when the order is taken; changing `polls` later leaves running
 * jobs as they are.
 */
type Job = { order: Order; isClip: boolean; pollsLeft: number; fault?: string };

/**
 * `body` is an empty record for a form, an empty body or JSON that is no record; `form` is null
 * unless the request is multipart.
 */
type Request = { headers: IncomingHttpHeaders; query: URLSearchParams; body: Dict; form: FormData | null };

/**
 * The pattern is tested against method and path without the provider's segment or the query, as in
 * "GET /v1/voices". Its groups arrive as `found`; a group that took no part is undefined in spite
 * of the type.
 */
type Route = [request: RegExp, step: Step, answer: (request: Request, ...found: string[]) => Told | Promise<Told>];

/** The key that every service refuses. */
export const WRONG_KEY = 'a-wrong-key-0000';

const MEDIA_TYPES: Readonly<Record<string, string>> = { jpg: 'image/jpeg', mp4: 'video/mp4', mp3: 'audio/mpeg' };

export async function startProviders(t: { after(end: () => void): void }) {
  const orders: Order[] = [];
  const uploads: Upload[] = [];
  const jobs = new Map<string, Job>();
  // One queue for each step, shared by the providers: a disturbed 'poll' strikes whichever service
  // is polled next.
  const disturbances = new Map<Step, (Disturbance | undefined)[]>();
  /** Questions without an answer so far. After a minute of silence they are asked again, and then wait for the same. */
  const held = new Map<string, Promise<unknown>>();
  /** Every request, in order. */
  const asked: { provider: Provider; step: Step; request: string }[] = [];
  // Empty until the server listens, so addresses are put together on demand and not at the start.
  let origin = '';
  let media = 0;

  const providers = {
    orders,
    uploads,
    asked,
    /** How often the next jobs say that they still run. */
    polls: 1,
    /** Why the next job fails at the provider, after it was accepted. */
    nextFault: undefined as string | undefined,
    /** How many results the next jobs have. */
    results: 1,
    /** Answers the next requests of a kind so, one after the other; `undefined` leaves the line silent. */
    next(step: Step, ...answers: (Disturbance | undefined)[]): void {
      // Appends, so calls add up: two calls with one answer each disturb the next two requests of
      // that step.
      disturbances.set(step, [...(disturbances.get(step) ?? []), ...answers]);
    },
    /** Waits until so many requests of a kind have come. An order may still be refused then; a poll means that one was taken. */
    async once(step: Step, count = 1): Promise<void> {
      // Counts from the start of the server, not from this call: to wait for a second poll after a
      // first, ask for 2.
      await when(() => asked.filter((one) => one.step === step).length >= count);
    },
    get services(): Pick<Services, Provider> {
      const at = (provider: Provider): string => `${origin}/${provider}`;
      return { atlas: at('atlas'), fal: at('fal'), freepik: at('freepik'), kie: at('kie'), kieUploads: at('kieUploads'), elevenlabs: at('elevenlabs') };
    },
  };

  /** Takes an order, or refuses it for its fields. */
  function take(
    { provider, model, input, headers, isClip = false }: Omit<Order, 'id'> & { isClip?: boolean },
    accept: (id: string) => Told,
    refuse: (wrong: WrongField[]) => Told,
  ): Told {
    // Checked before anything is recorded: a refused order appears in `orders` nowhere, and a
    // pending `nextFault` stays for the next order that is accepted.
    const wrong = wrongFields(provider, model, input);
    if (wrong.length) return refuse(wrong);
    // The number counts the orders of all services together: after one at elevenlabs, the first at
    // fal is `fal-job-2`.
    const id = `${provider}-job-${orders.length + 1}`;
    const order = { provider, model, input, headers, id };
    orders.push(order);
    // The job must be stored before `accept` runs, since fal's answer looks up its model by the
    // id.
    jobs.set(id, { order, isClip, pollsLeft: providers.polls, fault: providers.nextFault });
    providers.nextFault = undefined;
    return accept(id);
  }
  const told = (wrong: WrongField[]): string => wrong.map(({ field, wanted }) => `${field}: ${wanted}`).join('; ');

  const fresh = (provider: Provider, extension: string): string => `${origin}/${provider}/files/${++media}.${extension}`;
  // Makes new addresses at each call and reads `results` at that moment, so a finished job that is
  // asked again names other files.
  const resultsOf = ({ order, isClip }: Job): string[] =>
    Array.from({ length: providers.results }, () => fresh(order.provider, isClip ? 'mp4' : 'jpg'));

  /** Whether a job has ended, which each question brings closer. */
  const isOver = (job: Job): boolean => job.pollsLeft-- <= 0;

  async function keep(provider: Provider, file: Blob, name: string): Promise<string> {
    // The number is the place in `uploads` counted from 1, which the file route turns back into an
    // index. Encoding keeps a name with slashes or spaces in one path segment.
    const address = `${origin}/${provider}/uploads/${uploads.length + 1}/${encodeURIComponent(name)}`;
    uploads.push({ provider, name, type: file.type, bytes: Buffer.from(await file.arrayBuffer()), address });
    return address;
  }

  const atlasRefusal = (status: number, msg: string): Told => ({ status, body: { code: status, msg, request_id: 'req_01', data: null } });
  // The endpoint decides between still and clip, so each of the two routes gets its own handler.
  // `model` is split off, and only the remaining fields are checked and kept as `input`.
  const atlasOrder = (isClip: boolean) => ({ body: { model, ...input }, headers }: Request): Told => {
    const accept = (id: string): Told => ({ body: { code: 200, data: { id, status: 'starting' } } });
    return take({ provider: 'atlas', model: asText(model), input, headers, isClip }, accept, (wrong) => atlasRefusal(400, told(wrong)));
  };

  const falJob = (id: string) => {
    const { model } = jobs.get(id)!.order;
    // Only the first two segments of the model go into the addresses: `a/b/c/video` is polled
    // under `a/b/requests/…`. The patterns for status and result therefore expect exactly two
    // segments.
    const response_url = `${origin}/fal/${model.split('/').slice(0, 2).join('/')}/requests/${id}`;
    return { request_id: id, response_url, status_url: `${response_url}/status`, cancel_url: `${response_url}/cancel` };
  };

  // Leaves the HTTP status at 200: at kie a refusal shows only in the `code` of the body.
  const kieRefusal = (code: number, msg: string): Told => ({ body: { code, msg } });
  // Wrapping and flattening by one level lets a single value and a list take the same way:
  // 'data:…' and ['https:…', 'data:…'] both count.
  const isDataUrl = (value: unknown): boolean => listOrEmpty([value].flat()).some((entry) => /^data:/.test(asText(entry)));

  const freepikTask = (id: string, status: string, generated: string[] = []): Told => ({ body: { data: { task_id: id, status, generated } } });

  // Within a table the first matching route wins. `unauthorised` also answers a path that no route
  // knows.
  const routes: Record<Provider, { isKey(headers: IncomingHttpHeaders): boolean; unauthorised: Told; routes: Route[] }> = {
    atlas: {
      isKey: ({ authorization = '' }) => /^Bearer ./.test(authorization),
      unauthorised: atlasRefusal(401, 'unauthorized'),
      routes: [
        [/^POST \/api\/v1\/model\/generateImage$/, 'order', atlasOrder(false)],
        [/^POST \/api\/v1\/model\/generateVideo$/, 'order', atlasOrder(true)],
        [/^GET \/api\/v1\/model\/prediction\/([^/]+)$/, 'poll', (_, id) => {
          const job = jobs.get(id);
          if (!job) return atlasRefusal(404, 'not found');
          // Asking counts down, so `isOver` may run only once per request. With `polls` at 1 the
          // first poll finds 1, says 'processing' and leaves 0; the second finds 0 and gets the
          // outcome. A job with a fault runs just as long.
          if (!isOver(job)) return { body: { code: 200, data: { id, status: 'processing' } } };
          if (job.fault) return { body: { code: 200, data: { id, status: 'failed', error: job.fault, error_code: 1039 } } };
          return { body: { code: 200, data: { id, status: 'completed', outputs: resultsOf(job) } } };
        }],
        [/^POST \/api\/v1\/model\/uploadMedia$/, 'upload', async ({ form }) => {
          // Without a multipart body `form` is null, and a plain text field gives a string; the
          // test for `File` refuses both.
          const file = form?.get('file');
          if (!(file instanceof File)) return atlasRefusal(400, 'file is required');
          const download_url = await keep('atlas', file, file.name);
          return { body: { code: 200, message: 'success', data: { type: file.type.split('/')[0], download_url, filename: file.name, size: file.size } } };
        }],
        [/^GET \/public\/v1\/balance$/, 'other', () => ({
          body: { object: 'balance', scope: 'account', account: { id: 'acc_1', name: 'Studio', type: 'personal' }, available: { value: '12.50', currency: 'USD' }, request_id: 'req_02' },
        })],
      ],
    },
    fal: {
      isKey: ({ authorization = '' }) => /^Key ./.test(authorization),
      unauthorised: { status: 401, body: { detail: 'No user found for Key ID and Secret' } },
      routes: [
        [/^GET \/[^/]+\/[^/]+\/requests\/([^/]+)\/status$/, 'poll', (_, id) => {
          // A job with a fault is 'COMPLETED' here too; the failure comes out when its result is
          // fetched.
          const isDone = isOver(jobs.get(id)!);
          return { status: isDone ? 200 : 202, body: { status: isDone ? 'COMPLETED' : 'IN_PROGRESS', ...falJob(id), logs: [] } };
        }],
        [/^GET \/[^/]+\/[^/]+\/requests\/([^/]+)$/, 'result', (_, id) => {
          const job = jobs.get(id)!;
          const refused = { loc: ['body', 'prompt'], msg: job.fault, type: 'content_policy_violation', input: '…' };
          if (job.fault) return { status: 422, body: { detail: [refused] } };
          const files = resultsOf(job).map((url) => ({ url, width: 640, height: 360, content_type: 'image/jpeg' }));
          // A clip's answer has room for one file, so `results` above 1 shows only with images.
          return { body: job.isClip ? { video: files[0] } : { images: files, seed: 42, has_nsfw_concepts: files.map(() => false), prompt: '…' } };
        }],
        [/^POST \/(.+)$/, 'order', ({ body, headers }, model) => {
          const accept = (id: string): Told => ({ body: { status: 'IN_QUEUE', ...falJob(id), queue_position: 0 } });
          const refuse = (wrong: WrongField[]): Told => {
            const detail = wrong.map(({ field, wanted }) => ({ loc: ['body', field], msg: wanted, type: 'value_error', input: body[field] }));
            return { status: 422, body: { detail } };
          };
          return take({ provider: 'fal', model, input: body, headers, isClip: /\/video$/.test(model) }, accept, refuse);
        }],
      ],
    },
    freepik: {
      isKey: (headers) => Boolean(headers['x-freepik-api-key'] ?? headers['x-magnific-api-key']),
      unauthorised: { status: 401, body: { message: 'Invalid API key' } },
      routes: [
        [/^POST \/v1\/ai\/(mystic|text-to-image\/flux-dev)$/, 'order', ({ body, headers }, model) =>
          take({ provider: 'freepik', model, input: body, headers }, (id) => freepikTask(id, 'IN_PROGRESS'), (wrong) => ({
            status: 400,
            body: { message: 'Validation error', invalid_params: wrong.map(({ field, wanted }) => ({ field, reason: wanted })) },
          }))],
        [/^GET \/v1\/ai\/(?:mystic|text-to-image\/flux-dev)\/([^/]+)$/, 'poll', (_, id) => {
          const job = jobs.get(id);
          if (!job) return { status: 404, body: { message: 'Not found' } };
          if (!isOver(job)) return freepikTask(id, 'IN_PROGRESS');
          // The text of the fault is not passed on: this service says only that the task failed.
          return job.fault ? freepikTask(id, 'FAILED') : freepikTask(id, 'COMPLETED', resultsOf(job));
        }],
      ],
    },
    kie: {
      isKey: ({ authorization = '' }) => /^Bearer ./.test(authorization),
      unauthorised: kieRefusal(401, 'You do not have access permissions'),
      routes: [
        [/^POST \/api\/v1\/jobs\/createTask$/, 'order', ({ body, headers }) => {
          const input = isDict(body.input) ? body.input : {};
          // Comes before the field check, so an embedded image is refused whatever else the input
          // holds, and no order is recorded.
          if (Object.values(input).some(isDataUrl)) return kieRefusal(422, 'The image must be a public address');
          const model = asText(body.model);
          const accept = (taskId: string): Told => ({ body: { code: 200, msg: 'success', data: { taskId } } });
          const isClip = /video|seedance|kling/.test(model);
          return take({ provider: 'kie', model, input, headers, isClip }, accept, (wrong) => kieRefusal(422, told(wrong)));
        }],
        [/^GET \/api\/v1\/jobs\/recordInfo$/, 'poll', ({ query }) => {
          const taskId = query.get('taskId') ?? '';
          const job = jobs.get(taskId);
          if (!job) return { body: { code: 404, message: 'Task not found' } };
          const state = isOver(job) ? (job.fault ? 'fail' : 'success') : 'generating';
          // JSON inside JSON: the list of addresses is itself a string, which the reader must
          // parse a second time. It is empty while the job runs or when it failed.
          const resultJson = state === 'success' ? JSON.stringify({ resultUrls: resultsOf(job) }) : '';
          const failMsg = state === 'fail' ? job.fault : '';
          // `&&` leaves `failCode` empty along with an empty `failMsg`, and gives '500' only for a
          // failed job.
          return { body: { code: 200, message: 'success', data: { taskId, model: job.order.model, state, resultJson, failCode: failMsg && '500', failMsg } } };
        }],
        [/^GET \/api\/v1\/chat\/credit$/, 'other', () => ({ body: { code: 200, msg: 'success', data: 100 } })],
      ],
    },
    kieUploads: {
      isKey: ({ authorization = '' }) => /^Bearer ./.test(authorization),
      unauthorised: kieRefusal(401, 'You do not have access permissions'),
      routes: [
        [/^POST \/api\/file-base64-upload$/, 'upload', async ({ body: { base64Data, uploadPath, fileName } }) => {
          if (!base64Data || !uploadPath) return kieRefusal(422, 'base64Data and uploadPath are required');
          // 'data:image/png;base64,AAAA' gives 'image/png' and 'AAAA'. Bare base64 does not match,
          // so the defaults apply: the whole text as data, and JPEG as its type.
          const [, type = 'image/jpeg', data = asText(base64Data)] = /^data:([^;]+);base64,(.*)$/.exec(asText(base64Data)) ?? [];
          const downloadUrl = await keep('kieUploads', new Blob([Buffer.from(data, 'base64')], { type }), asText(fileName));
          return { body: { success: true, code: 200, msg: 'File uploaded successfully', data: { fileName, downloadUrl, mimeType: type } } };
        }],
      ],
    },
    elevenlabs: {
      isKey: (headers) => Boolean(headers['xi-api-key']),
      unauthorised: { status: 401, body: { detail: { status: 'invalid_api_key', message: 'Invalid API key' } } },
      routes: [
        [/^GET \/v1\/voices$/, 'other', () => {
          const voice = (voice_id: string, name: string, gender: string) => ({
            voice_id, name, category: 'premade', labels: { accent: 'british', gender }, description: null, preview_url: `${origin}/elevenlabs/files/1.mp3`, samples: null, settings: null,
          });
          return { body: { voices: [voice('21m00Tcm4TlvDq8ikWAM', 'Mara', 'female'), voice('29vD33N1CtxCmqQRPOHJ', 'Drew', 'male')] } };
        }],
        [/^POST \/v1\/(text-to-speech\/[^/]+|music)$/, 'order', async ({ body, headers }, model) => {
          // Goes past `take`: the fields are not checked, no job arises and `nextFault` is left
          // alone.
          orders.push({ provider: 'elevenlabs', model: model, input: body, headers });
          return { headers: { 'Content-Type': 'audio/mpeg' }, body: await sound() };
        }],
      ],
    },
  };

  /** Results lie open to everybody, as on the networks of the real services. */
  const file: Route = [/^GET \/(?:files|uploads)\/(\d+)(?:\/.+|\.(jpg|mp4|mp3))$/, 'download', async (_, number, kind) => {
    // An upload has its name after the number, not an extension: `/uploads/2/photo.jpg` leaves
    // `kind` undefined and gives the bytes of `uploads[1]`.
    if (!kind) return { body: uploads[Number(number) - 1]!.bytes };
    const body = kind === 'jpg' ? await picture(Number(number)) : await (kind === 'mp4' ? clip() : sound());
    return { headers: { 'Content-Type': MEDIA_TYPES[kind]! }, body };
  }];

  const server = createServer((message, response) => {
    void (async () => {
      const bytes = await buffer(message);
      const { headers, method } = message;
      const { pathname, searchParams: query } = new URL(message.url!, 'http://local');
      const [, provider, path] = /^\/(\w+)(\/.*)$/.exec(pathname) as unknown as [string, Provider, string];
      const request = `${method} ${path}`;
      const isForm = headers['content-type']?.startsWith('multipart/');
      // `Response` serves as the parser for multipart here; it needs the original content type,
      // which carries the boundary.
      const form = isForm ? await new Response(new Uint8Array(bytes), { headers: { 'content-type': headers['content-type']! } }).formData() : null;
      const parsed: unknown = bytes.length && !isForm ? JSON.parse(String(bytes)) : {};

      const { isKey, unauthorised, routes: own } = routes[provider];
      const route = [file, ...own].find(([pattern]) => pattern.test(request));
      const step = route?.[1] ?? 'other';
      // Noted before any disturbance or wait, so `once` also sees requests that are held, refused
      // or never answered.
      asked.push({ provider, step, request });

      const waiting = disturbances.get(step);
      // Taken before `shift`, since a queued `undefined` and an empty queue would look the same
      // afterwards. The first leaves the request open without a word, the second means the usual
      // answer.
      const isDisturbed = Boolean(waiting?.length);
      const disturbance = waiting?.shift();
      if (isDisturbed && !disturbance) return;
      const { until, ...instead } = disturbance ?? {};
      // Kept under the full address with its query, so kie's polls for different tasks stay apart.
      // Only GET is remembered: a repeated order is not held by the first one's promise.
      if (until && method === 'GET') held.set(message.url!, until);
      await (until ?? held.get(message.url!));

      let told: Told;
      // The wrong key is looked for in all headers together, because the services carry their keys
      // under different names.
      const isKnown = step === 'download' || (isKey(headers) && !JSON.stringify(headers).includes(WRONG_KEY));
      // An answer given by a test beats even the key check, and the route does not run: a
      // disturbed order is not recorded, and a disturbed poll brings no job closer. With `until`
      // alone nothing is left in `instead`, and the usual answer follows.
      if (Object.keys(instead).length) told = instead;
      else if (!route || !isKnown) told = unauthorised;
      else told = await route[2]({ headers, query, body: isDict(parsed) ? parsed : {}, form }, ...route[0].exec(request)!.slice(1));
      const { status = 200, body = '' } = told;
      response.writeHead(status, told.headers);
      response.end(Buffer.isBuffer(body) || typeof body === 'string' ? body : JSON.stringify(body));
    })().catch((error: unknown) => response.destroy(error as Error));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Port 0 lets the system pick a free one, so the address is known only once the server listens.
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  t.after(() => {
    // Requests left silent keep their connections open, and `close` alone would wait for them.
    server.closeAllConnections();
    server.close();
  });
  return providers;
}

export type Providers = Awaited<ReturnType<typeof startProviders>>;
