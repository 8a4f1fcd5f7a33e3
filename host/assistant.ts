// The relay between the assistant in a page and a language-model server on this machine.
import { request as httpRequest, type IncomingMessage } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { json } from 'node:stream/consumers';
import type { AiChatAnswer, AiChatRequest, AiChunk, AiModel, AiStatus } from '../contract/assistant';
import { type Handlers, push } from './bridge';

/**
 * Covers one server's whole listing, its body included. With two silent servers, aiStatus takes
 * about 8 seconds to answer.
 */
const LIST_MS = 4_000;
const UNREACHABLE =
  "Can't reach Brennick or Ollama on this PC. Start Ollama (or Pellatorn Studio's Brennick server) and try again.";

/**
 * The order is the preference: aiStatus and openStream both walk this list from the top. The
 * variables are read at each call, and an empty one counts as unset.
 */
const backends = () =>
  [
    { backend: 'brennick', url: process.env.KELDERON_BRENNICK_URL || 'http://127.0.0.1:11435' },
    { backend: 'ollama', url: process.env.KELDERON_OLLAMA_URL || 'http://127.0.0.1:11434' },
  ] as const;

/** Not `fetch`, which gives up after five silent minutes: a large model may load for longer. */
const send = (url: string, signal: AbortSignal, body?: object): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    const options = body ? { method: 'POST', headers: { 'content-type': 'application/json' } } : {};
    // With `agent: false` each request gets a connection of its own. Once the promise has
    // resolved, an abort can no longer reject it; it then breaks the response stream, and whoever
    // reads that gets the error.
    (url.startsWith('https:') ? httpsRequest : httpRequest)(
      url,
      { ...options, signal, agent: false },
      resolve,
    )
      .on('error', reject)
      .end(body && JSON.stringify(body));
  });

const succeeded = ({ statusCode = 0 }: IncomingMessage): boolean => statusCode >= 200 && statusCode < 300;

interface ModelList {
  models?: { name?: string; size?: number; details?: { parameter_size?: string } }[];
}

/**
 * A refusing status gives null, while no connection, a timeout or a body that is not JSON throws.
 * aiStatus treats both alike.
 */
async function chatModels(url: string): Promise<AiModel[] | null> {
  const response = await send(`${url}/api/tags`, AbortSignal.timeout(LIST_MS));
  const list = (await json(response)) as ModelList;
  if (!succeeded(response)) return null;
  // A model whose name contains "embed" in any case, such as `nomic-embed-text`, is dropped,
  // because embedding models cannot chat. So is one without a name.
  return (list.models ?? [])
    .map(m => ({ name: m.name ?? '', size: Number(m.size) || 0, params: m.details?.parameter_size ?? '' }))
    .filter(({ name }) => name && !/embed/i.test(name))
    .sort((a, b) => a.name.localeCompare(b.name));
}

export async function aiStatus(): Promise<AiStatus> {
  for (const server of backends()) {
    const models = await chatModels(server.url).catch(() => null);
    // An empty list is truthy, so a running server without models is still reported as found.
    if (models) return { ...server, models };
  }
  return { backend: 'offline', models: [] };
}

const BROKEN_OFF = 'The answer of the AI model broke off. Ask again, or look whether its program still runs.';

/**
 * The running answers by request id. aiChat enters its job before its first await, so aiStop can
 * reach it even while the connection is being made.
 */
const aiJobs = new Map<string, AbortController>();

export function aiStop(id: string): true {
  aiJobs.get(id)?.abort();
  return true;
}

export async function aiChat(
  request: AiChatRequest,
  deliver: (chunk: AiChunk) => void,
): Promise<AiChatAnswer> {
  const { id } = request;
  const job = new AbortController();
  aiJobs.set(id, job);
  try {
    for await (const line of linesOf(await openStream(request, job.signal))) {
      // One piece of the stream may hold many lines. Asking before each of them keeps lines that
      // had already arrived from going out after a stop.
      job.signal.throwIfAborted();
      const data = parsed(line);
      if (data !== undefined) deliver({ id, data });
    }
    job.signal.throwIfAborted();
    deliver({ id, end: true });
    return { ok: true };
  } catch (error) {
    // A stop surfaces as whatever error the stream or the request throws at that moment, so the
    // signal is asked and not the error.
    if (job.signal.aborted) return { stopped: true };
    const { message } = error as Error;
    return { error: /aborted|ECONNRESET|socket hang up/.test(message) ? BROKEN_OFF : message };
  } finally {
    aiJobs.delete(id);
  }
}

/** The reply of the first server that takes the connection. */
async function openStream(request: AiChatRequest, signal: AbortSignal): Promise<IncomingMessage> {
  const { model, messages, think, num_ctx } = request;
  const body = { model, stream: true, keep_alive: '1h', options: { num_ctx: num_ctx || 16384 }, messages };
  for (const { url } of backends()) {
    const post = (more: object) => send(`${url}/api/chat`, signal, { ...body, ...more }).catch(() => null);
    const response = await post(think == null ? {} : { think: !!think });
    // `post` turns an abort into null too. Without this check a stop would look like an
    // unreachable server, and the next one would be asked.
    signal.throwIfAborted();
    if (!response) continue;
    // The first server that answers decides. Its refusal, say for an unknown model, is thrown
    // below, and the next server is not tried.
    if (succeeded(response)) return response;
    const reason = await reasonOf(response);
    // Many models cannot think, and their servers refuse the very question.
    const again = think != null && /think/i.test(reason) ? await post({}) : null;
    if (again && succeeded(again)) return again;
    // The second refusal is never read, so its connection is closed here. The page gets the first
    // reason.
    again?.destroy();
    throw new Error(reason);
  }
  throw new Error(UNREACHABLE);
}

async function reasonOf(response: IncomingMessage): Promise<string> {
  const body = (await json(response).catch(() => null)) as { error?: unknown } | null;
  // `{"error":"no such model"}` gives that text; a body that is not JSON gives, for example, "HTTP
  // 502".
  return typeof body?.error === 'string' && body.error ? body.error : `HTTP ${response.statusCode}`;
}

/** The network cuts the stream anywhere, also inside a character. */
async function* linesOf(response: IncomingMessage): AsyncGenerator<string> {
  // The pieces `{"a":1}\n{"b"` and `:2}\n` yield `{"a":1}`, then `{"b":2}`, and at the end an
  // empty rest, which `parsed` turns into undefined and aiChat skips.
  let rest = '';
  for await (const piece of response.setEncoding('utf8')) {
    const lines = (rest + piece).split('\n');
    rest = lines.pop()!;
    yield* lines;
  }
  yield rest;
}

function parsed(line: string): AiChunk['data'] {
  try {
    return JSON.parse(line.trim());
  } catch {
    return undefined; // a blank or broken line does not end the stream
  }
}

export const assistantHandlers = {
  aiStatus,
  aiStop,
  async aiChat(request, from) {
    // A model would go on writing for a page that is no longer there.
    const stop = () => aiStop(request.id);
    from.on('closed', stop).on('loaded', stop);
    // This calls the module's aiChat, not this method. It answers with its failures instead of
    // throwing, so the listeners below come off then as well.
    const answer = await aiChat(request, chunk => push(from, 'onAiChunk', chunk));
    from.off('closed', stop).off('loaded', stop);
    return answer;
  },
} satisfies Partial<Handlers>;
