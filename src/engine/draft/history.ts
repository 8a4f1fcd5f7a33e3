// Every change of the document, gathered into undo steps. A step holds only what it added and removed.
import { type ScriptRun, scriptRun } from '../../base/undo-stack';
import { nid, present } from './document';
import type { Draft, DraftEntity, Shape } from './types';

type Placed = [index: number, entity: DraftEntity];
type Fields = Partial<Omit<Draft, 'ents'>>;

/** The entities before a change, and what else it replaced. */
interface Change {
  before: DraftEntity[];
  fields: Fields;
}

export interface DraftTransaction {
  /** With their places after the step, and before it; both ascending. */
  add: Placed[];
  del: Placed[];
  /** Layers, blocks and settings as they were. */
  fields: Fields;
}

const STEPS = 300;

function difference(before: DraftEntity[], after: DraftEntity[]): Pick<DraftTransaction, 'add' | 'del'> {
  const shorter = Math.min(before.length, after.length);
  let [head, tail] = [0, 0];
  while (head < shorter && before[head] === after[head]) head++;
  while (head + tail < shorter && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
  const [was, is] = [before, after].map(list => list.slice(head, list.length - tail));
  const only = (list: DraftEntity[], other: Set<DraftEntity>) =>
    list.flatMap((e, i): Placed[] => (other.has(e) ? [] : [[head + i, e]]));
  return { add: only(is, new Set(was)), del: only(was, new Set(is)) };
}

export class History {
  hist: DraftTransaction[] = [];
  fut: DraftTransaction[] = [];
  /** Counts changes, so that what is worked out from the document knows when it is stale. */
  revision = 0;
  private open: Change | null = null;
  /** What a script changed last. */
  private scripted?: { run: ScriptRun; step: DraftTransaction; change: Change };

  constructor(private readonly document: () => Draft) {}

  /** Changes wait for `commit`. */
  get pending(): boolean {
    return !!this.open;
  }

  private begin(): Draft {
    const D = this.document();
    this.open ??= this.reopened() ?? { before: [...D.ents], fields: {} };
    this.revision++;
    return D;
  }

  /** All that one run of a script changes is one step. */
  private reopened(): Change | undefined {
    const { run, step, change } = this.scripted ?? {};
    if (!run || run !== scriptRun() || step !== this.hist.at(-1)) return;
    this.hist.pop();
    return change;
  }

  add(shape: Shape): DraftEntity {
    const D = this.begin();
    const e = { ...shape, id: shape.id ?? nid(), layer: shape.layer || D.cur };
    D.ents.push(e);
    return e;
  }

  del(ents: DraftEntity[]): void {
    const [D, gone] = [this.begin(), new Set(ents)];
    D.ents = D.ents.filter(e => !gone.has(e));
  }

  /** Each keeps its id and its place in the drawing order. One for which there is no answer stays. */
  rep(ents: DraftEntity[], change: (e: DraftEntity) => Shape | null): void {
    const [D, chosen] = [this.begin(), new Set(ents)];
    D.ents = D.ents.map(e => {
      const changed = chosen.has(e) && change(e);
      return changed ? present({ ...changed, id: e.id, layer: changed.layer || e.layer }) : e;
    });
  }

  /** Pieces without a layer take that of the entity that they come from. */
  split(pairs: [DraftEntity, Shape[]][]): void {
    this.del(pairs.map(([e]) => e));
    for (const [e, pieces] of pairs)
      for (const piece of pieces) this.add({ ...piece, layer: piece.layer || e.layer || '0' });
  }

  /** Replaces layers, blocks or settings. */
  set(fields: Fields): void {
    const D = this.begin();
    this.open!.fields = { ...this.exchange(D, fields), ...this.open!.fields };
  }

  private exchange(D: Draft, fields: Fields): Fields {
    const old = Object.fromEntries(Object.keys(fields).map(key => [key, D[key as keyof Fields]]));
    Object.assign(D, fields);
    return old;
  }

  /** False when nothing has changed. */
  commit(): boolean {
    if (!this.open) return false;
    const change = this.open;
    const { before, fields } = change;
    const D = this.document();
    this.open = null;
    const step = { ...difference(before, D.ents), fields };
    const set = Object.entries(fields).some(([key, old]) => D[key as keyof Fields] !== old);
    if (!step.add.length && !step.del.length && !set) return false;
    if (this.hist.push(step) > STEPS) this.hist.shift();
    this.fut = [];
    const run = scriptRun();
    if (run && run !== this.scripted?.run) run.takeBack.push(() => this.undo());
    this.scripted = run && { run, step, change };
    return true;
  }

  /** False when there is nothing to take back. */
  undo(): boolean {
    this.commit();
    return this.step(this.hist, this.fut);
  }

  redo(): boolean {
    this.commit();
    return this.step(this.fut, this.hist);
  }

  private step(from: DraftTransaction[], to: DraftTransaction[]): boolean {
    const step = from.pop();
    if (step) to.push(this.swap(step));
    return !!step;
  }

  /** Takes a step back, and answers the step that would take that back. */
  private swap({ add, del, fields }: DraftTransaction): DraftTransaction {
    const D = this.document();
    const ents: DraftEntity[] = [];
    let [added, removed] = [0, 0];
    for (let i = 0; i <= D.ents.length; i++) {
      while (del[removed]?.[0] === ents.length) ents.push(del[removed++][1]);
      if (add[added]?.[0] === i) added++;
      else if (i < D.ents.length) ents.push(D.ents[i]);
    }
    D.ents = ents;
    this.revision++;
    return { add: del, del: add, fields: this.exchange(D, fields) };
  }

  /** For another document. */
  clear(): void {
    [this.hist, this.fut, this.open] = [[], [], null];
    this.revision++;
  }
}
