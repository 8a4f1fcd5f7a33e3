// The talk with the model: a request is answered, its script run, a failure sent back to be mended,
// and the part checked once. One send makes at most four runs, of which at most three fail.
import type { AiChatAnswer, AiChatRequest, AiChunk, AiModel, AiStatus } from '../../../contract/assistant';
import type { HostBridge } from '../../../contract/bridge';
import { random36 } from '../../base/ids';
import type { DesignState } from '../automation';
import type { ScriptResult } from '../runner';
import { firstPython } from './markdown';
import { checkRequest, failureOf, runReport, runSummary, systemPrompt } from './prompt';
import { type AssistantChat, type Message, type MessageOf, newChat, saveChat, setting } from './store';

export type Place = 'home' | 'sketch' | 'design' | 'other';

export interface Run {
  result: ScriptResult;
  /** Undoes this run and nothing else; false when something newer lies on it. */
  takeBack(): boolean;
}

export interface AssistantContext {
  host?: Pick<HostBridge, 'aiStatus' | 'aiChat' | 'aiStop' | 'onAiChunk'>;
  where(): Place;
  state(): DesignState;
  /** Whether the design that is open now is still open when the answer is called. */
  stillOpen(): () => boolean;
  /** Null when it was stopped before it began. */
  run(code: string, stop: AbortSignal): Promise<Run | null>;
  toast(text: string): void;
}

export const OLLAMA_SITE = 'ollama.com';
const NOT_THE_NEWEST = "That run can't be undone by itself: the design has been changed since.";
export const ANOTHER_DESIGN =
  'Another design was opened meanwhile, so the script was not run. If it is for this one, press Run in Kelderon beside it.';
/** The answer and the last pushes travel apart. */
const END_MS = 3000;
const FAVOURITES = [/qwen.*coder/i, /qwen3/i, /qwen/i, /llama3/i, /mistral|gemma|phi/i];

export function chooseModel(models: AiModel[], saved: string): string | undefined {
  const names = models.map(({ name }) => name);
  if (names.includes(saved)) return saved;
  return FAVOURITES.flatMap(pattern => names.filter(name => pattern.test(name)))[0] ?? names[0];
}

/** One send, or one run by hand. It keeps to its chat when the user goes on to another. */
interface Turn {
  chat: AssistantChat;
  stop: AbortSignal;
  /** False once the user has opened another design than the one that was talked about. */
  isOpen(): boolean;
}
type Reply = MessageOf<'assistant'>;
type RunMessage = MessageOf<'run'>;

export class Conversation {
  chat = newChat();
  status: AiStatus | null = null;
  private turn: AbortController | null = null;
  private request: { id: string; reply: Reply; ended(): void } | null = null;
  private readonly runs = new WeakMap<RunMessage, Run>();

  /** `changed` is called whenever there is something new to show. */
  constructor(
    private readonly context: AssistantContext,
    private readonly changed: () => void,
  ) {
    context.host?.onAiChunk(chunk => this.receive(chunk));
  }

  get busy(): boolean {
    return !!this.turn;
  }

  get connected(): boolean {
    return !!this.status && this.status.backend !== 'offline' && this.status.backend !== 'none';
  }

  get model(): string | undefined {
    return chooseModel(this.status?.models ?? [], setting('model'));
  }

  async refreshStatus(): Promise<void> {
    const offline = (): AiStatus => ({ backend: 'offline', models: [] });
    this.status = (await this.context.host?.aiStatus().catch(offline)) ?? { backend: 'none', models: [] };
    this.changed();
  }

  stop(): void {
    this.turn?.abort();
    if (this.request) void this.context.host?.aiStop(this.request.id);
  }

  /** Goes on to a stored chat, or to a new one. */
  open(chat = newChat()): void {
    this.stop();
    saveChat(this.chat);
    if (chat.id !== this.chat.id) this.chat = structuredClone(chat);
    this.changed();
  }

  async send(typed: string): Promise<void> {
    const text = typed.trim();
    if (!text) return;
    await this.take(async turn => {
      turn.chat.title ||= text.slice(0, 60);
      this.add(turn, { role: 'user', content: text });
      await this.build(turn, text);
    });
  }

  /** The model hears of it with the next request. */
  runBlock(code: string): Promise<void> {
    return this.take(turn => this.run(turn, code));
  }

  /** A chat that was opened from the history no longer knows its runs. */
  offersUndo(message: RunMessage): boolean {
    return message.undo && this.runs.has(message);
  }

  undoRun(message: RunMessage): void {
    this.context.toast(this.takeBack(message) ? 'Undone' : NOT_THE_NEWEST);
    saveChat(this.chat);
    this.changed();
  }

  private async take(work: (turn: Turn) => Promise<unknown>): Promise<void> {
    if (this.turn) return;
    this.turn = new AbortController();
    const turn = { chat: this.chat, stop: this.turn.signal, isOpen: this.context.stillOpen() };
    this.changed();
    try {
      await work(turn);
    } catch (error) {
      this.add(turn, { role: 'error', content: (error as Error).message });
    }
    this.turn = null;
    saveChat(turn.chat);
    this.changed();
  }

  private add<M extends Message>({ chat }: Turn, message: M): M {
    chat.messages.push(message);
    this.changed();
    return message;
  }

  private async build(turn: Turn, request: string): Promise<void> {
    let reply = await this.ask(turn);
    let last: RunMessage | null = null;
    let checked = false;
    for (let attempt = 0; reply && attempt < 4; attempt++) {
      const code = firstPython(reply.content);
      if (!code || !setting('autorun')) return;
      if (!turn.isOpen()) throw new Error(ANOTHER_DESIGN);
      // Each script builds the whole part, so the attempt before it has to go.
      if (last && (last.undo || !last.ok) && !this.takeBack(last))
        throw new Error(`${NOT_THE_NEWEST} The corrected script was not run.`);
      last = await this.run(turn, code);
      if (!last || turn.stop.aborted || (last.ok ? checked : attempt >= 2)) return;
      checked ||= last.ok;
      reply = await (last.ok ? this.check(turn, request) : this.ask(turn));
    }
  }

  /** Answers the reply that corrects the part, if it needs that. */
  private async check(turn: Turn, request: string): Promise<Reply | null> {
    this.add(turn, { role: 'user', hidden: true, content: checkRequest(request) });
    const reply = await this.ask(turn);
    if (!reply || (!/^\s*DONE\b/i.test(reply.content) && firstPython(reply.content))) return reply;
    reply.hidden = true;
    this.add(turn, { role: 'run', ok: true, undo: false, text: 'Checked: matches your request' });
    return null;
  }

  private async run(turn: Turn, code: string): Promise<RunMessage | null> {
    const run = await this.context.run(code, turn.stop);
    if (!run) return null;
    // The script itself may have begun a new one.
    turn.isOpen = this.context.stillOpen();
    const ok = !failureOf(run.result);
    const message = this.add<RunMessage>(turn, { role: 'run', ok, undo: ok, text: runSummary(run.result) });
    this.runs.set(message, run);
    this.add(turn, { role: 'user', hidden: true, content: runReport(run.result) });
    return message;
  }

  private takeBack(message: RunMessage): boolean {
    const done = !!this.runs.get(message)?.takeBack();
    if (done) message.undo = false;
    return done;
  }

  /** Null when it was stopped: what had come stays in the chat, but is not acted on. */
  private async ask(turn: Turn): Promise<Reply | null> {
    if (!this.connected || !this.model) await this.refreshStatus();
    if (turn.stop.aborted) return null;
    const request = this.requestFor(turn.chat);
    const reply = this.add<Reply>(turn, { role: 'assistant', content: '', pending: true });
    const { error } = await this.stream(request, reply);
    delete reply.pending;
    delete reply.thinking;
    if (turn.stop.aborted) {
      reply.content ||= '(stopped)';
      return null;
    }
    if (!error) return reply;
    turn.chat.messages.splice(turn.chat.messages.indexOf(reply), 1);
    throw new Error(error);
  }

  private requestFor({ messages }: AssistantChat): AiChatRequest {
    const { model, context } = this;
    if (this.status?.backend === 'none') throw new Error('The Assistant works in the Kelderon desktop app.');
    if (!this.connected)
      throw new Error(
        `Can't reach the AI on this PC. Start Ollama (free at ${OLLAMA_SITE}), then try again.`,
      );
    if (!model)
      throw new Error(
        'No AI models are installed. In Ollama, pull one (for example qwen2.5-coder) and try again.',
      );
    const said = messages.flatMap(m =>
      m.role === 'user' || m.role === 'assistant' ? { role: m.role, content: m.content } : [],
    );
    return {
      id: `r${Date.now().toString(36)}${random36(4)}`,
      model,
      think: setting('think'),
      num_ctx: 16384,
      messages: [
        { role: 'system', content: systemPrompt(context.state(), context.where()) },
        ...said.slice(-24),
      ],
    };
  }

  private async stream(request: AiChatRequest, reply: Reply): Promise<AiChatAnswer> {
    let ended = (): void => undefined;
    const end = new Promise<void>(resolve => (ended = resolve));
    this.request = { id: request.id, reply, ended };
    const answer = await this.context
      .host!.aiChat(request)
      .catch((error: Error): AiChatAnswer => ({ error: error.message }));
    if (answer.ok) {
      const timer = setTimeout(ended, END_MS);
      await end;
      clearTimeout(timer);
    }
    this.request = null;
    return answer;
  }

  private receive({ id, data, end }: AiChunk): void {
    if (id !== this.request?.id) return;
    const { reply, ended } = this.request;
    if (end) ended();
    if (data?.error) reply.content += `\n${data.error}`;
    if (data?.message?.thinking) reply.thinking = (reply.thinking ?? '') + data.message.thinking;
    reply.content += data?.message?.content ?? '';
    this.changed();
  }
}
