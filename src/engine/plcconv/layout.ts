// Lays a parsed rung onto the ladder grid, and proves that the drawing conducts as its text says.
import { COLS, cellKey } from '../controls';
import { arrange, type OutputLine, type RungPart, widthOf } from './arrange';
import { MAX_PATHS, rungGraph } from './conditions';
import { disturbs } from './operands';
import { cellOf, instructionsIn, isKnown, isOutput, type RungItem } from './parse-rung';

const NESTED = 'its branches are nested in a way the ladder grid cannot draw';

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
    if (alternative.some(one => Array.isArray(one) && instructionsIn([one]).some(isOutput)))
      throw new Error('branches inside an output branch are not supported');
    const first = alternative.findIndex(one => !Array.isArray(one) && isOutput(one));
    const [own, outs] = [alternative.slice(0, first), alternative.slice(first)];
    if (first < 0 || outs.some(one => Array.isArray(one) || !isOutput(one)))
      throw new Error('an output branch must end in outputs');
    return instructionsIn(outs).map(out => ({ out, own }));
  });
}

/** Whether its lines stay one. */
const isPlain = (items: RungItem[]): boolean =>
  items.every(item => !Array.isArray(item) || (item.length === 1 && isPlain(item[0])));

export function layoutRung(items: RungItem[], presets?: Map<string, number>): RungLayout {
  const all = instructionsIn(items);
  const unknown = all.find(instruction => !isKnown(instruction));
  if (unknown) throw new Error(`${unknown.mn} is not an instruction Kelderon has`);
  const first = items.findIndex(item => instructionsIn([item]).some(isOutput));
  if (first < 0) throw new Error('the rung has no output');
  const [conditions, lines] = [items.slice(0, first), items.slice(first).flatMap(outputLines)];
  if (lines.some(({ own }) => widthOf([...conditions, ...own]) >= COLS))
    throw new Error('the rung is wider than 7 instructions');
  for (const { own } of lines) treePaths([...conditions, ...own]);
  const draw = (some: OutputLine[]): RungPart => {
    const drawn = arrange(conditions, some);
    if (!drawn) throw new Error(NESTED);
    const cells = drawn.cells.map(({ r, c, instruction }) => ({
      r,
      c,
      e: cellOf(instruction, presets)!,
      n: instruction.n,
      out: isOutput(instruction),
    }));
    return { ...drawn, cells };
  };
  const layout = (parts: RungPart[]) => ({ parts, lines, conditions });
  if (lines.length === 1 || isPlain(conditions)) return layout([draw(lines)]);
  if (all.some(({ mn }) => mn === 'ONS'))
    throw new Error('a one-shot feeding several outputs past a branch cannot be split');
  // Split up, a later part would see what an earlier one wrote.
  const read = all.filter(instruction => !isOutput(instruction)).map(instruction => cellOf(instruction)!);
  const entangled = lines
    .slice(0, -1)
    .some(({ out }) => out.mn === 'JMP' || out.mn === 'MCR' || read.some(e => disturbs(cellOf(out)!, e)));
  return layout(entangled ? [draw(lines)] : lines.map(line => draw([line])));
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
      if (sorted(drawn) !== sorted(expected)) throw new Error(NESTED);
    }
  }
}
