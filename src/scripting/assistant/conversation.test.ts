/*
 * Plays whole turns of a Conversation against a host, a design and a storage that exist only in
 * memory. assistant() hands out the replies in order and notes each request, run and undo in one
 * list, which the tests compare as a string such as "ask run ask". Its callback is told each stage
 * while it happens, so a test can press Stop, edit the design or open another at exactly that
 * moment. The last tests call the choice of a model and the store of chats directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AiChatRequest, AiChunk, AiStatus } from '../../../contract/assistant';
import type { BodyInfo } from '../../engine/kernel/types';
import { type AssistantContext, Conversation, chooseModel } from './conversation';
import { keepSetting, saveChat, storedChats } from './store';

// A new Map for each test keeps chats and settings from leaking into the next. The methods are
// bound because they fail without their Map.
beforeEach(() => {
  const store = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: store.get.bind(store), setItem: store.set.bind(store) });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const models = (...names: string[]) => names.map(name => ({ name, size: 0, params: '' }));
const script = (name: string) => `Here.\n\`\`\`python\nkn.${name}\n\`\`\``;
/**
 * The uneven numbers show the rounding: 40.04 appears as 40 in the summary but in full in the
 * report, and 12.6 becomes 13. No count of faces is given, so the report has "?".
 */
const body = { name: 'Body1', size: [60, 40.04, 5], min: [0, 0, 0], max: [60, 40.04, 5], volume_mm3: 12.6 };

/** A model that gives these replies. Scripts named "bad" fail. `at` is told each stage as it is reached. */
function assistant(replies: string[], at: (stage: string) => unknown = () => null) {
  const stages: string[] = [];
  const requests: AiChatRequest[] = [];
  const world = {
    changed: false,
    design: 1,
    status: { backend: 'ollama', models: models('m') } as AiStatus,
    ends: true,
  };
  // push() answers the new length, so the callback hears "ask 1", "run 2", "ask 3". The number
  // counts stages of all sorts, undo included.
  const reach = (stage: string) => at(`${stage} ${stages.push(stage)}`);
  let push: (chunk: AiChunk) => void;
  const context: AssistantContext = {
    host: {
      aiStatus: async () => (at('status'), world.status),
      aiStop: async () => true,
      onAiChunk: listener => (push = listener),
      async aiChat(request) {
        const { id } = request;
        // The number of requests so far picks the reply. When the replies run out this is
        // undefined, and the request ends in the error below.
        const content = replies[requests.push(request) - 1];
        // A chunk with a foreign id comes first; if it were not ignored, "stray" would stand in
        // every reply.
        push({ id: 'other', data: { message: { content: 'stray' } } });
        push({ id, data: { message: { content, thinking: 'hm' } } });
        // Told after the text has arrived but before the end, so a Stop here finds a reply that is
        // there and must not be acted on.
        reach('ask');
        if (world.ends) push({ id, end: true });
        return content === undefined ? { error: 'No more' } : { ok: true };
      },
    },
    where: () => 'design',
    state: () => ({ document: 'Lid', path: null, features: [], bodies: [], errors: {} }),
    toast: () => undefined,
    stillOpen() {
      const before = world.design;
      return () => world.design === before;
    },
    async run(code) {
      reach('run');
      const result = code.includes('bad')
        ? { ok: false, log: [], bodies: [], errors: { a: 'Too big', b: 'No body' } }
        : { ok: true, log: ['hi'], bodies: [body as BodyInfo] };
      // An undo is noted only if it takes place; after a change by the user it answers false and
      // leaves the list alone.
      return { result, takeBack: () => !world.changed && !!stages.push('undo') };
    },
  };
  const talk = new Conversation(context, () => undefined);
  const last = () => talk.chat.messages.map(m => (m.role === 'run' ? m.text : m.content)).at(-1);
  return { talk, stages, requests, world, last };
}

const [good, bad] = [script('good'), script('bad')];
const DONE = 'Done: Body1 60×40×5 mm';
const CHECKED = 'Checked: matches your request';

// The third failure ends the loop without another request. A success is checked once: a script
// that answers the check replaces the part and is not checked again. " done." counts as DONE
// despite its blank and small letters, and so does any answer without a script.
test.each([
  [[bad, bad, good, ' done.'], 'ask run ask undo run ask undo run ask', CHECKED],
  [[bad, bad, bad], 'ask run ask undo run ask undo run', 'The script failed: Too big; No body'],
  [[good, good], 'ask run ask undo run', DONE],
  [
    [bad, bad, good, bad],
    'ask run ask undo run ask undo run ask undo run',
    'The script failed: Too big; No body',
  ],
  [[good, 'Looks right.'], 'ask run ask', CHECKED],
  [['Press E.'], 'ask', undefined],
])('the loop: %#', async (replies, expected, outcome) => {
  const { talk, stages } = assistant(replies);
  await talk.send('a plate');
  const runs = talk.chat.messages.filter(m => m.role === 'run');
  expect([stages.join(' '), runs.at(-1)?.text]).toEqual([expected, outcome]);
  // A run is taken back before the next one begins, so at most one may still offer its undo.
  expect(runs.filter(run => run.undo).length).toBeLessThan(2);
});

test('the model is told the design, what came of its script, and what to check', async () => {
  const { talk, requests } = assistant([good, 'DONE']);
  await talk.send(` ${'x'.repeat(70)} `);
  // The second request is the one that asks for the check. The summary of the run is shown to the
  // user only and is missing from what the model gets.
  const [system, ...said] = requests[1].messages.map(m => m.content);
  expect(system).toMatch(/\n\nCurrent design: {"document":"Lid","workspace":"design"/);
  expect(said).toEqual([
    'x'.repeat(70),
    good,
    'Kelderon ran your script. It worked. Printed: hi Bodies now: Body1: size [60,40.04,5], from [0,0,0] to [60,40.04,5], volume 13 mm3, ? faces.',
    expect.stringMatching(/^Check the result against my request: "x{70}"\. If/),
  ]);
  expect(storedChats()[0].title).toHaveLength(60);
  // The last message is the line that says "Checked", so the hidden reply stands just before it.
  expect(storedChats()[0].messages.at(-2)).toEqual({ role: 'assistant', content: 'DONE', hidden: true });
});

test.each([
  ['status', ''],
  ['ask 1', 'ask'],
  ['run 2', 'ask run'],
  ['ask 3', 'ask run ask'],
])('Stop at "%s" ends the loop, and nothing counts as checked', async (when, reached) => {
  const { talk, stages, last } = assistant([good, good], stage => stage === when && talk.stop());
  await talk.send('a plate');
  expect([stages.join(' '), talk.busy, last() === CHECKED]).toEqual([reached, false, false]);
});

// No "undo" appears in either row: the design is compared before the earlier run is taken back, so
// nothing is touched in the new one.
test.each([
  ['ask 1', 'ask'],
  ['ask 3', 'ask run ask'],
])('nothing is built in a design that was opened at "%s"', async (when, reached) => {
  const { talk, stages, world, last } = assistant([good, good], stage => stage === when && world.design++);
  await talk.send('a plate');
  expect([stages.join(' '), last()]).toEqual([reached, expect.stringMatching(/^Another design was opened/)]);
});

test("a correction never undoes the user's own edit", async () => {
  const { talk, stages, world, last } = assistant([good, good], stage => (world.changed = stage === 'ask 3'));
  await talk.send('a plate');
  expect(stages.join(' ')).toBe('ask run ask');
  expect(last()).toMatch(/the design has been changed since\. The corrected script was not run/);
});

test('a new chat gets nothing of the one before', async () => {
  vi.useFakeTimers();
  // The turn keeps to its own chat, so the old one still receives the run and its report: with the
  // question and the reply that makes four messages.
  const { talk } = assistant([good], stage => stage === 'run 2' && (vi.advanceTimersByTime(1), talk.open()));
  await talk.send('a plate');
  expect([talk.chat.messages, storedChats().map(chat => chat.messages.length)]).toEqual([[], [4]]);
});

test('without autorun a script waits for its button', async () => {
  keepSetting('autorun', false);
  const { talk, stages } = assistant([good]);
  await talk.send('a plate');
  expect(stages).toEqual(['ask']);
  await talk.runBlock('kn.good');
  expect(stages).toEqual(['ask', 'run']);
});

test('a reply whose end is lost ends after three seconds', async () => {
  vi.useFakeTimers();
  const { talk, world } = assistant(['Hello']);
  world.ends = false;
  // Not awaited, as the promise settles only once the clock below is moved on.
  void talk.send('hi');
  await vi.advanceTimersByTimeAsync(2999);
  expect(talk.busy).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  expect(talk.busy).toBe(false);
});

// The first two rows fail before a reply is added. In the third an empty reply was there already
// and has to be removed again, so only the error follows the question.
test.each<[AiStatus, RegExp]>([
  [{ backend: 'offline', models: [] }, /^Can't reach the AI on this PC/],
  [{ backend: 'ollama', models: [] }, /^No AI models are installed/],
  [{ backend: 'ollama', models: models('m') }, /^No more$/],
])('a request that cannot be answered says why: %#', async (status, reason) => {
  const { talk, world } = assistant([]);
  world.status = status;
  await talk.send('hi');
  expect(talk.chat.messages.slice(1)).toEqual([{ role: 'error', content: expect.stringMatching(reason) }]);
});

test('the chosen model, else one that writes code', () => {
  const list = models('llama3:8b', 'mistral:7b', 'qwen2.5-coder:7b');
  expect(['', 'gone', 'mistral:7b'].map(saved => chooseModel(list, saved))).toEqual([
    'qwen2.5-coder:7b',
    'qwen2.5-coder:7b',
    'mistral:7b',
  ]);
});

// The newest chat comes first, so of c0 to c30 the oldest, c0, drops out and c1 is last. Of 70
// messages the first ten go.
test('thirty chats are kept, each with its last sixty messages', () => {
  const messages = Array.from({ length: 70 }, (_, i) => ({ role: 'user' as const, content: `${i}` }));
  for (let i = 0; i < 31; i++) saveChat({ id: `c${i}`, title: '', time: 0, messages });
  const chats = storedChats();
  expect([chats.length, chats.at(-1)!.id, chats[0].messages]).toEqual([30, 'c1', messages.slice(10)]);
});
