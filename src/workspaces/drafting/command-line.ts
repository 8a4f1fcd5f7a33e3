// Runs commands one at a time, each as one undo step, and answers their prompts with what is typed.
import { toDegrees, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { dist } from '../../base/vec2';
import { wait } from '../../base/wait';
import { ang, line } from '../../engine/draft/curves';
import { layerOf, own } from '../../engine/draft/document';
import type { Snap, SnapKind } from '../../engine/draft/grips';
import type { Draft, DraftEntity, Shape } from '../../engine/draft/types';
import { Board, type DraftHooks } from './board';
import {
  type Answer,
  CANCEL,
  commaNote,
  type DraftPrompt,
  keywordOf,
  type Picked,
  type PromptOptions,
  parsePoint,
  promptText,
} from './prompts';

export interface DraftCommand {
  aliases: string[];
  /** An empty entry does not run it again. */
  once?: boolean;
  run(ui: DraftUI): unknown;
}

/** What commands remember from one run to the next. */
class Defaults {
  offset = 10;
  fillet = 0;
  cham1 = 0;
  cham2 = 0;
  hatch = 'ANSI31';
  hsc = 1;
  hang = 0;
  sides = 6;
  textRot = 0;
  radius?: number;
  polyR?: number;
  rot?: number;
  scale?: number;
  block?: string;
}

type OfKind<T extends DraftEntity['t']> = Extract<DraftEntity, { t: T }>;

const LOG_LINES = 200;

export class DraftUI extends Board {
  cmd: { name: string; abort: AbortController; dropped?: boolean; unseen?: boolean } | null = null;
  wait: DraftPrompt | null = null;
  lastCmd: string | null = null;
  /** The point that answered last, and the one that the cursor means. */
  last: Vec2 | null = null;
  cur: Vec2 = [0, 0];
  snap: Snap | null = null;
  ortho = false;
  osnap = true;
  gridOn = true;
  gsnap = false;
  readonly snapSet = new Set<SnapKind>(['end', 'mid', 'cen', 'int', 'quad', 'node', 'ins', 'perp']);
  readonly log: string[] = [];
  readonly defaults = new Defaults();
  /** The copied entities, in the document that they came from. */
  clip: { from: Draft; base: Vec2 } | null = null;
  private busy: Promise<void> | null = null;
  private seq = 0;
  /** Why the last entry was not taken. */
  private refused = '';
  /** The entry before this one. */
  private before = '';

  constructor(
    hooks: DraftHooks,
    private readonly commands: Record<string, DraftCommand>,
  ) {
    super(hooks);
  }

  get promptText(): string {
    return this.wait ? promptText(this.wait) : 'Command:';
  }

  echo(text: string): void {
    if (this.log.push(text) > LOG_LINES) this.log.shift();
    this.hooks.draw(false);
  }

  private refuse(text: string): void {
    this.refused = text;
    this.echo(text);
  }

  /** What is drawn on a layer that is off would vanish in silence. */
  override add(shape: Shape): DraftEntity {
    const added = super.add(shape);
    const { name, on } = layerOf(this.D, added);
    if (this.cmd && !on && !this.cmd.unseen) {
      this.cmd.unseen = true;
      this.echo(`Layer "${name}" is off: what is drawn on it does not show.`);
    }
    return added;
  }

  // ---------- running

  commandNamed(typed: string): string | undefined {
    const word = typed.toUpperCase();
    return Object.keys(this.commands).find(
      name => name === word || this.commands[name].aliases.includes(word),
    );
  }

  /** Of several requests made while a command unwinds, only the last one runs. */
  async run(name: string): Promise<void> {
    const command = own(this.commands, name);
    if (!command) return;
    const request = ++this.seq;
    this.cancel();
    while (this.busy) await this.busy;
    if (request !== this.seq) return;
    this.cmd = { name, abort: new AbortController() };
    if (!command.once) this.lastCmd = name;
    this.echo(`Command: ${name}`);
    this.busy = (async () => command.run(this))()
      .catch(error => {
        if (error === CANCEL) return;
        this.refuse(`Error: ${error instanceof Error ? error.message : error}`);
        console.error(error);
      })
      .then(() => {
        this.cmd = this.wait = this.busy = null;
        this.after();
      });
    await this.busy;
  }

  /** What the command has done so far stays. */
  cancel(): void {
    const { wait } = this;
    this.wait = this.snap = null;
    this.cmd?.abort.abort();
    wait?.reject(CANCEL);
  }

  escape(): void {
    if (!this.cmd) this.select([]);
    else {
      this.echo('*Cancel*');
      this.cancel();
    }
  }

  /** Another document is in place: nothing of the running command may reach it. */
  reset(): void {
    if (this.cmd) this.cmd.dropped = true;
    this.cancel();
    this.clear();
    this.select([]);
  }

  /** Words as they would be typed; ";" and "" are Enter. Stops at one that is not taken, and answers why. */
  async script(text: string): Promise<string | undefined> {
    for (const word of text.split(/\s+/).filter(Boolean)) {
      const entry = word === ';' || word === '""' ? '' : word;
      // The prompt would take a point, and do nothing with it.
      if (this.wait?.kind === 'selection' && entry && !/^all$/i.test(entry))
        return `"${word}": The objects are still being selected — write ALL, and ";" for Enter.`;
      this.refused = '';
      this.submit(entry);
      await wait(0);
      if (this.refused) return `"${word}": ${this.refused}`;
    }
  }

  // ---------- answering

  submit(text: string): void {
    if (this.wait) this.reply(this.wait, text);
    else {
      const unit = this.looseUnit(text);
      const name = text ? this.commandNamed(text) : this.lastCmd;
      if (name) void this.run(name);
      else if (unit) this.refuse(unit);
      else if (text)
        this.refuse(`Unknown command "${text}". Type a command (L, C, PL, M, TR…) or use the ribbon.`);
    }
    this.before = text;
  }

  /** What to say to a unit that was typed behind a space. */
  private looseUnit(text: string): string | undefined {
    if (!/^(mm|cm|in|inch|inches|ft|feet)$/i.test(text)) return undefined;
    const number = /^[\d.+\-*/()]*\d\)*$/.test(this.before) ? this.before : '5';
    return `A space ends the number, so it was taken without "${text}". Undo, and write the unit right behind it: ${number}${text}`;
  }

  private reply(prompt: DraftPrompt, text: string): void {
    const { kind, keywords = [] } = prompt;
    const keyword = keywordOf(prompt, text);
    const numeric = kind === 'number' || (prompt.number && !/[,<@]/.test(text));
    const number = numeric ? this.num(text, prompt.plain) : Number.NaN;
    if (!text) this.answer(prompt.def);
    else if (keyword || kind === 'string') this.answer(keyword ?? text);
    else if (kind === 'selection' && /^all$/i.test(text)) this.selectAll();
    else if (Number.isFinite(number)) this.answer(number);
    else if (kind === 'number') this.refuse(this.looseUnit(text) ?? 'That needs a number.');
    else if (kind === 'keyword') this.refuse(`Choose one of: ${keywords.join(' / ')}`);
    else {
      const p = parsePoint(this, text, prompt.base);
      if (!p)
        this.refuse(
          this.looseUnit(text) ?? 'Give a point (x,y  or  @dx,dy  or  @distance<angle), or click one.',
        );
      else if (kind === 'point' || prompt.orPoint) {
        const note = prompt.number && commaNote(prompt, text, p);
        if (note) this.echo(note);
        this.answer(p);
      }
    }
  }

  answer(answer: Answer): void {
    const { wait } = this;
    this.wait = this.snap = null;
    if (Array.isArray(answer)) this.last = answer;
    wait?.resolve(answer);
  }

  // ---------- asking

  private ask<T>(
    kind: DraftPrompt['kind'],
    text: string,
    options: PromptOptions = {},
  ): Promise<T | undefined> {
    // It may have been cancelled between two prompts.
    if (this.cmd?.abort.signal.aborted) return Promise.reject(CANCEL);
    return new Promise<Answer>((resolve, reject) => {
      this.wait = { ...options, kind, text, resolve, reject };
      this.hooks.draw(true);
    }) as Promise<T | undefined>;
  }

  point<K extends string = never>(text: string, options?: PromptOptions<K>) {
    return this.ask<Vec2 | NoInfer<K>>('point', text, options);
  }

  /** A point, with a line from `base` as preview. */
  pointFrom(text: string, base: Vec2) {
    return this.point(text, { base, rubber: p => [line(base, p)] });
  }

  pointOrNumber<K extends string = never>(text: string, options: PromptOptions<K>) {
    return this.ask<Vec2 | number | NoInfer<K>>('point', text, { ...options, number: true });
  }

  number(text: string, def: number, { plain = false } = {}) {
    return this.ask<number>('number', text, { def, plain }) as Promise<number>;
  }

  string(text: string, def?: string) {
    return this.ask<string>('string', text, { def });
  }

  keyword<K extends string>(text: string, keywords: K[], def: NoInfer<K>) {
    return this.ask<K>('keyword', text, { keywords, def }) as Promise<K>;
  }

  async dist<K extends string = never>(
    text: string,
    options: PromptOptions<K>,
  ): Promise<number | NoInfer<K> | undefined> {
    const answer = await this.pointOrNumber<K>(text, options);
    if (!Array.isArray(answer)) return typeof answer === 'number' ? Math.abs(answer) : answer;
    const other = options.base ?? (await this.pointFrom('Second point', answer));
    return other && dist(answer, other);
  }

  /** Typed in degrees, answered in radians. */
  async angle<K extends string = never>(
    text: string,
    options: PromptOptions<K> & { base: Vec2; def?: number },
  ): Promise<number | NoInfer<K> | undefined> {
    const def = options.def === undefined ? undefined : toDegrees(options.def);
    const answer = await this.pointOrNumber<K>(text, { ...options, def, plain: true });
    if (Array.isArray(answer)) return ang(options.base, answer);
    return typeof answer === 'number' ? toRadians(answer) : answer;
  }

  /** One of these kinds, or of any when none is named. */
  entity<T extends DraftEntity['t'], K extends string = never>(
    text: string,
    kinds: T[],
    options: PromptOptions<K> = {},
  ) {
    const filter = (e: DraftEntity) =>
      (!kinds.length || kinds.includes(e.t as T)) && (options.filter?.(e) ?? true);
    return this.ask<Picked<OfKind<T>> | NoInfer<K>>('entity', text, { ...options, filter });
  }

  entityOrPoint(text: string) {
    return this.ask<Picked | Vec2>('entity', text, { orPoint: true });
  }

  /** What is selected already, else what the user selects now. */
  async selection(text: string): Promise<DraftEntity[]> {
    const chosen = () => this.selected().filter(this.editable);
    if (!chosen().length) {
      this.select([]);
      await this.ask('selection', text);
    }
    if (!chosen().length) throw CANCEL;
    return chosen();
  }

  /** Null when it was cancelled. */
  async editText(p: Vec2, h: number, text = '', multiLine = false): Promise<string | null> {
    const cmd = this.cmd!;
    const { signal } = cmd.abort;
    const typed = signal.aborted ? null : await this.hooks.editText(p, h, text, multiLine, signal);
    if (cmd.dropped) throw CANCEL;
    return typed?.replaceAll('\r', '') ?? null;
  }
}
