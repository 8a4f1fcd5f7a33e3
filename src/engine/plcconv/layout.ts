// Lays a parsed rung onto the ladder grid, and proves that the drawing conducts as its text says.
import { COLS, cellKey, type LadderDevice, type Link } from '../controls';
import { MAX_PATHS, rungGraph } from './conditions';
import { disturbs } from './operands';
import { cellOf, type Instruction, instructionsIn, isKnown, isOutput, type RungItem } from './parse-rung';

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
export interface RungLayout {
  parts: RungPart[];
  lines: OutputLine[];
  conditions: RungItem[];
}

function outputLines(item: RungItem): OutputLine[] {
  if (!Array.isArray(item)) {
    if (!isOutput(item)) throw new Error('a condition comes after an output');
    return [{ out: item, own: [] }];
  }
  return item.flatMap(alternative => {
    const first = alternative.findIndex(one => !Array.isArray(one) && isOutput(one));
    const [own, outs] = [alternative.slice(0, first), alternative.slice(first)];
    if (
      first < 0 ||
      instructionsIn(own).some(isOutput) ||
      outs.some(one => Array.isArray(one) || !isOutput(one))
    )
      throw new Error('an output branch must end in outputs');
    return instructionsIn(outs).map(out => ({ out, own }));
  });
}

class Drawing {
  part: RungPart = { cells: [], links: [], rows: 1 };
  private presets: Map<string, number> | undefined;

  constructor(presets?: Map<string, number>) {
    this.presets = presets;
  }

  private put(instruction: Instruction, r: number, c: number): void {
    const out = isOutput(instruction);
    if (!out && c >= COLS - 1) throw new Error('the rung is wider than 7 instructions');
    this.part.cells.push({ r, c, e: cellOf(instruction, this.presets)!, n: instruction.n, out });
    this.part.rows = Math.max(this.part.rows, r + 1);
  }

  link(from: number, to: number, b: number): void {
    const { links } = this.part;
    for (let r = from; r < to; r++)
      if (!links.some(link => link.r === r && link.b === b)) links.push({ r, b });
    this.part.rows = Math.max(this.part.rows, to + 1);
  }

  sequence(items: RungItem[], r: number, c: number): { w: number; h: number } {
    let [w, h] = [0, 1];
    for (const item of items) {
      if (!Array.isArray(item)) {
        this.put(item, r, c + w++);
        continue;
      }
      let [wide, tall, last] = [1, 0, r];
      for (const alternative of item) {
        last = r + tall;
        const size = this.sequence(alternative, last, c + w);
        [wide, tall] = [Math.max(wide, size.w), tall + size.h];
      }
      if (c + w + wide >= COLS) throw new Error('the rung is wider than 7 instructions');
      this.link(r, last, c + w);
      this.link(r, last, c + w + wide);
      [w, h] = [w + wide, Math.max(h, tall)];
    }
    return { w, h };
  }

  /** Output lines from row 0 down, all fed by the conditions, which begin on row `at`. */
  rung(conditions: RungItem[], lines: OutputLine[], at: number): RungPart {
    const { w } = this.sequence(conditions, at, 0);
    let [row, last] = [0, 0];
    for (const { out, own } of lines) {
      last = row;
      row += this.sequence(own, last, w).h;
      this.put(out, last, COLS - 1);
    }
    this.link(0, last, w);
    return this.part;
  }
}

export function layoutRung(items: RungItem[], presets?: Map<string, number>): RungLayout {
  const all = instructionsIn(items);
  const unknown = all.find(instruction => !isKnown(instruction));
  if (unknown) throw new Error(`${unknown.mn} is not an instruction Kelderon has`);
  const first = items.findIndex(item => instructionsIn([item]).some(isOutput));
  if (first < 0) throw new Error('the rung has no output');
  const [conditions, lines] = [items.slice(0, first), items.slice(first).flatMap(outputLines)];
  const draw = (some: OutputLine[], at: number) => new Drawing(presets).rung(conditions, some, at);
  const layout = (parts: RungPart[]) => ({ parts, lines, conditions });
  if (lines.length === 1 || new Drawing().sequence(conditions, 0, 0).h === 1) return layout([draw(lines, 0)]);
  if (all.some(({ mn }) => mn === 'ONS'))
    throw new Error('a one-shot feeding several outputs past a branch cannot be split');
  // Split up, a later part would see what an earlier one wrote. The outputs then stay together, above the branches.
  const read = all.filter(instruction => !isOutput(instruction)).map(instruction => cellOf(instruction)!);
  const entangled = lines
    .slice(0, -1)
    .some(({ out }) => out.mn === 'JMP' || out.mn === 'MCR' || read.some(e => disturbs(cellOf(out)!, e)));
  const heights = lines.map(({ own }) => new Drawing().sequence(own, 0, 0).h);
  const last = heights.slice(0, -1).reduce((sum, h) => sum + h, 0);
  return layout(entangled ? [draw(lines, last)] : lines.map(line => draw([line], 0)));
}

/** Every way through a sequence, as instruction numbers. */
export function treePaths(items: RungItem[]): number[][] {
  let paths: number[][] = [[]];
  for (const item of items) {
    const options = Array.isArray(item) ? item.flatMap(treePaths) : [[item.n]];
    if (paths.length * options.length > MAX_PATHS) throw new Error('the rung has too many branches');
    paths = paths.flatMap(path => options.map(option => [...path, ...option]));
  }
  return paths;
}

export function prove({ parts, lines, conditions }: RungLayout): void {
  const paths = treePaths(conditions);
  const sorted = (all: (number | undefined)[][] | undefined) => all?.map(String).sort().join('|');
  for (const { cells, links, rows } of parts) {
    const numbers = new Map(cells.map(({ e, n }) => [e, n]));
    const probe = { rows, links, cells: Object.fromEntries(cells.map(({ r, c, e }) => [cellKey(r, c), e])) };
    const graph = rungGraph(probe, [...Array(rows).keys()]);
    for (const output of graph.outs) {
      const { own } = lines.find(line => line.out.n === numbers.get(output.e))!;
      const ways = treePaths(own);
      const expected = paths.flatMap(path => ways.map(way => [...path, ...way]));
      const drawn = graph.pathsTo(output)?.map(path => path.map(cell => numbers.get(cell.e)));
      if (sorted(drawn) !== sorted(expected))
        throw new Error('its branches are nested in a way the ladder grid cannot draw');
    }
  }
}
