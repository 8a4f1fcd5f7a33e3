// Where the branches of a rung stand on the ladder grid. An empty cell of a line is a wire and a link joins every line
// that it crosses, so that a branch can go above the line that it belongs to as well as below.
import { COLS, type LadderDevice, type Link } from '../controls';
import type { Instruction, RungItem } from './parse-rung';

export interface RungPart {
  cells: { r: number; c: number; e: LadderDevice; n: number; out: boolean }[];
  links: Link[];
  rows: number;
}

/** An output, with the conditions that stand before it inside its output branch. */
export interface OutputLine {
  out: Instruction;
  own: RungItem[];
}

interface Cell {
  r: number;
  c: number;
  instruction: Instruction;
}

/** A stretch of a rung. Line 0 leads through it; the others hang on that one, above and below. */
interface Block {
  width: number;
  /** From where to where each line reaches. */
  lines: Map<number, [from: number, to: number]>;
  cells: Cell[];
  links: Link[];
  /** How much it looks unlike the text. */
  cost: number;
}

const WIRE: Block = { width: 0, lines: new Map([[0, [0, 0]]]), cells: [], links: [], cost: 0 };
/** An alternative in another place counts more than any line that leads on through another one. */
const CHANGED = 1e4;

export const widthOf = (items: RungItem[]): number =>
  items.reduce((sum, item) => sum + (Array.isArray(item) ? Math.max(1, ...item.map(widthOf)) : 1), 0);

const moved = ({ cells, links }: Block, down: number, right: number): Pick<Block, 'cells' | 'links'> => ({
  cells: cells.map(({ r, c, instruction }) => ({ r: r + down, c: c + right, instruction })),
  links: links.map(({ r, b }) => ({ r: r + down, b: b + right })),
});

/** Undefined where a line of one block would run on into another without meeting it. */
function inSeries(before: Block, next: Block): Block | undefined {
  const { width } = before;
  const lines = new Map(before.lines);
  for (const [r, [from, to]] of next.lines) {
    const left = lines.get(r);
    if (left && (left[1] !== width || from)) return;
    lines.set(r, [left ? left[0] : width + from, width + to]);
  }
  const { cells, links } = moved(next, 0, width);
  return {
    width: width + next.width,
    lines,
    cells: [...before.cells, ...cells],
    links: [...before.links, ...links],
    cost: before.cost + next.cost,
  };
}

/** Whether links at both ends can cross a line of the block; behind outputs there are none. */
const canBeCrossed = ([from, to]: [number, number], { width }: Block, isOpen: boolean) =>
  !from && (isOpen || to === width);

/** The blocks one below the other. That of `main` stands on the line that leads on. */
function inParallel(blocks: Block[], main: number, isOpen: boolean): Block | undefined {
  const width = Math.max(1, ...blocks.map(block => block.width));
  const own: number[] = [];
  for (let i = 0, next = 0; i < blocks.length; i++) {
    const reach = [...blocks[i].lines.keys()];
    own.push(i ? next - Math.min(...reach) : 0);
    next = own[i] + Math.max(...reach) + 1;
  }
  const [top, bottom] = [-own[main], own.at(-1)! - own[main]];
  const lines: Block['lines'] = new Map();
  for (const [i, block] of blocks.entries())
    for (const [r, span] of block.lines) {
      const at = top + own[i] + r;
      if (r && at > top && at < bottom && !canBeCrossed(span, block, isOpen)) return;
      lines.set(at, [span[0], r && span[1] < block.width ? span[1] : width]);
    }
  const all = blocks.map((block, i) => moved(block, top + own[i], 0));
  const joints = blocks.length > 1 ? (isOpen ? [0] : [0, width]) : [];
  const joined = joints.flatMap(b => Array.from({ length: bottom - top }, (_, r) => ({ r: top + r, b })));
  return {
    width,
    lines,
    cells: all.flatMap(({ cells }) => cells),
    links: [...all.flatMap(({ links }) => links), ...joined],
    cost: blocks.reduce((sum, { cost }) => sum + cost, main),
  };
}

/** Of those that take the same room, the one that is most like the text. */
function distinct(blocks: Block[]): Block[] {
  const byRoom = new Map<string, Block>();
  for (const block of blocks.sort((a, b) => a.cost - b.cost)) {
    const room = [...block.lines].sort(([a], [b]) => a - b).join(';');
    if (!byRoom.has(room)) byRoom.set(room, block);
  }
  return [...byRoom.values()];
}

const canStandBetween = (block: Block, isOpen: boolean) =>
  [...block.lines].every(([r, span]) => !r || canBeCrossed(span, block, isOpen));

/** Every way to stack blocks in this order, each given by the forms that it can have. */
function stacks(choices: Block[][], isOpen = false): Block[] {
  let ways: Block[][] = [[]];
  for (const [i, forms] of choices.entries()) {
    const isBetween = i > 0 && i < choices.length - 1;
    const fitting = isBetween ? forms.filter(form => canStandBetween(form, isOpen)).slice(0, 1) : forms;
    ways = ways.flatMap(way => fitting.map(form => [...way, form]));
  }
  return ways.flatMap(way => way.flatMap((_, main) => inParallel(way, main, isOpen) ?? []));
}

/** Only the first and the last alternative have room for lines that do not reach from end to end. */
function ordersOf(choices: Block[][]): number[][] {
  const all = [...choices.keys()];
  const outer = all.filter(i => !choices[i].some(form => canStandBetween(form, false)));
  const rest = all.filter(i => !outer.includes(i));
  if (!outer.length) return [all];
  const [one, other = []] = outer.map(i => [i]);
  return outer.length > 2 ? [] : [[one, rest, other].flat(), [other, rest, one].flat()];
}

function branchForms(alternatives: RungItem[][]): Block[] {
  const choices = alternatives.map(formsOf);
  return distinct(
    ordersOf(choices).flatMap(order => {
      const changed = order.reduce((sum, from, to) => sum + Math.abs(from - to), 0) * CHANGED;
      const blocks = stacks(order.map(i => choices[i]));
      return blocks.map(block => ({ ...block, cost: block.cost + changed }));
    }),
  );
}

/** The forms that a sequence can have, that of the text first. */
function formsOf(items: RungItem[]): Block[] {
  let forms = [WIRE];
  for (const item of items) {
    const next: Block[] = Array.isArray(item)
      ? branchForms(item)
      : [{ ...WIRE, width: 1, lines: new Map([[0, [0, 1]]]), cells: [{ r: 0, c: 0, instruction: item }] }];
    forms = distinct(forms.flatMap(before => next.flatMap(block => inSeries(before, block) ?? [])));
  }
  return forms;
}

/** All outputs in their order, fed by the conditions. Undefined when the grid has no room for the branches. */
export function arrange(conditions: RungItem[], lines: OutputLine[]) {
  const last = COLS - 1 - widthOf(conditions);
  const outputs = stacks(
    lines.map(({ out, own }) =>
      formsOf(own).map(form => ({ ...form, cells: [...form.cells, { r: 0, c: last, instruction: out }] })),
    ),
    true,
  );
  const [best] = distinct(
    formsOf(conditions).flatMap(before => outputs.flatMap(block => inSeries(before, block) ?? [])),
  );
  if (!best) return;
  const top = Math.min(...best.lines.keys());
  const { cells, links } = moved(best, -top, 0);
  const once = new Map(links.map(link => [`${link.r}:${link.b}`, link]));
  return { cells, links: [...once.values()], rows: best.lines.size };
}
