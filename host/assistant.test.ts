import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AiChatRequest, AiChunk } from '../contract/assistant';
import { aiChat, aiStatus, aiStop } from './assistant';
import { line, modelServer, type Reply, says } from './model-server.test-kit';

const NOBODY = 'http://127.0.0.1:1';
let server: Awaited<ReturnType<typeof modelServer>>;

beforeEach(async () => {
  const zephyr = { name: 'zephyr', size: 5, details: { parameter_size: '7B' } };
  server = await modelServer([zephyr, { name: 'nomic-Embed' }, {}, { name: 'gemma' }]);
  vi.stubEnv('KELDERON_BRENNICK_URL', NOBODY);
  vi.stubEnv('KELDERON_OLLAMA_URL', server.url);
});
afterEach(() => {
  server.close();
  vi.unstubAllEnvs();
});

async function chat(fields: Partial<AiChatRequest> = {}, onChunk: () => unknown = () => null) {
  const chunks: AiChunk[] = [];
  const answer = await aiChat({ id: 'r', model: 'm', messages: [], ...fields }, chunk => {
    chunks.push(chunk);
    onChunk();
  });
  return { answer, texts: chunks.map(chunk => (chunk.end ? 'end' : chunk.data?.message?.content)) };
}
const refuses =
  (body: string): Reply =>
  response =>
    response.writeHead(400).end(body);

test('the first server that answers gives its chat models', async () => {
  expect(await aiStatus()).toEqual({
    backend: 'ollama',
    url: server.url,
    models: [
      { name: 'gemma', size: 0, params: '' },
      { name: 'zephyr', size: 5, params: '7B' },
    ],
  });
  vi.stubEnv('KELDERON_OLLAMA_URL', NOBODY);
  expect(await aiStatus()).toEqual({ backend: 'offline', models: [] });
  expect((await chat()).answer.error).toMatch(/^Can't reach Brennick or Ollama/);
});

test('lines come once and whole, wherever the network cuts them', async () => {
  const bytes = Buffer.from(`${line('a')}${line('café')}no json\n\n${line('b')}${line('last').trim()}`);
  const cuts = [0, bytes.indexOf('é') + 1, bytes.indexOf('last'), bytes.length];
  // Each piece is sent only when the one before has been read.
  let sendNext: () => void;
  server.replies.push(response => {
    sendNext = () => {
      const from = cuts.shift();
      if (cuts.length) response[cuts.length > 1 ? 'write' : 'end'](bytes.subarray(from, cuts[0]), 'utf8');
    };
    sendNext();
  });
  expect(await chat({ num_ctx: 0 }, () => sendNext())).toEqual({
    answer: { ok: true },
    texts: ['a', 'café', 'b', 'last', 'end'],
  });
  expect(server.requests).toEqual([
    { model: 'm', stream: true, keep_alive: '1h', options: { num_ctx: 16384 }, messages: [] },
  ]);
});

const cannotThink = refuses('{"error":"m does not support Thinking"}');
test.each<[string, Reply[], object]>([
  ['a model that cannot think is asked again', [cannotThink, says('x')], { ok: true }],
  ['but only once', [cannotThink, refuses('')], { error: 'm does not support Thinking' }],
  ['other refusals are told', [refuses('<html>')], { error: 'HTTP 400' }],
  [
    'so is a broken stream',
    [r => r.write(line('x'), () => r.destroy())],
    { error: expect.stringMatching(/broke off/) },
  ],
])('%s', async (_, replies, answer) => {
  server.replies.push(...replies);
  expect((await chat({ think: true })).answer).toEqual(answer);
  expect(server.requests.map(request => request.think)).toEqual([true, undefined].slice(0, replies.length));
});

test.each<[string, Reply[], string[]]>([
  ['before the server answers', [() => aiStop('r')], []],
  ['during the second try', [cannotThink, () => aiStop('r')], []],
  ['in the middle of the stream', [response => response.write(line('a') + line('b'))], ['a']],
])('a chat is stopped %s', async (_, replies, texts) => {
  server.replies.push(...replies);
  expect(await chat({ think: true }, () => aiStop('r'))).toEqual({ answer: { stopped: true }, texts });
});

test('stopping one chat leaves the other running', async () => {
  server.replies.push(says('x'));
  const both = Promise.all([chat({ id: 'one' }), chat({ id: 'two' })]);
  aiStop('one');
  expect((await both).map(({ answer }) => answer)).toEqual([{ stopped: true }, { ok: true }]);
});
