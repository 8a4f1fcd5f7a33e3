// Holes of random blocks, drilled as Hole Recognition proposes and listed as a drawing lists them.
import { beforeAll, expect, test } from 'vitest';
import { holesOf } from '../../drawing/holes';
import { holeRows } from '../../drawing/tables';
import { loadKernel } from '../../kernel/occt/node';
import { DRILL_MATCH } from '../cycles';
import { generate } from '../generate';
import { contextOf } from '../parts.test-kit';
import { tipHeight, toolOf } from '../tools';
import { type BoredBlock, boredBlock, circle, type SeenHole, seenHoles } from './bored-blocks.test-kit';
import { drillingOps, holeGroups } from './hole-groups';

beforeAll(loadKernel);

interface Bit {
  x: number;
  y: number;
  r: number;
  bottom: number;
  /** How far its point rises for each millimetre from the axis. */
  slope: number;
  stopped: boolean;
}

function drilled({ shape }: BoredBlock): Bit[] {
  const ctx = contextOf(shape);
  const { made, added } = drillingOps(holeGroups(ctx), ctx.tools, false);
  ctx.tools.push(...added);
  return made.flatMap(op => {
    const tool = toolOf(generate(op, ctx), ctx.tools)!;
    const [r, stopped] = [tool.dia / 2, !!op.toolpath?.warning?.includes('stops at the far wall')];
    return op.toolpath!.cycle!.map(({ x, y, bottom }) => ({
      ...{ x, y, r, bottom, stopped },
      slope: tipHeight(tool) / r,
    }));
  });
}

/** Whether a drill whose tip is at `tip` cuts into the block; it may be a little wider than its hole. */
const touches = ({ solid, h }: BoredBlock, { x, y, slope }: Bit, r: number, tip: number): boolean =>
  [0, 0.25, 0.5, 0.7, 0.8, 0.85, 0.9, 0.95, 1].some(part => {
    for (let z = tip + part * r * slope; z < h; z += 0.2)
      if (circle(x, y, part * r, z).some(solid)) return true;
    return false;
  });

function faultOf(part: BoredBlock, hole: SeenHole, bits: Bit[]): string {
  const own = bits.filter(
    ({ x, y, r }) => Math.hypot(x - hole.x, y - hole.y) < 0.01 && Math.abs(hole.dia - 2 * r) < DRILL_MATCH,
  );
  if (own.length !== (hole.reachable ? 1 : 0)) return `drilled ${own.length} times`;
  if (!own.length) return '';
  const [bit] = own;
  const r = Math.min(bit.r, hole.dia / 2) - 0.05;
  if (touches(part, bit, r, bit.bottom + 0.05)) return 'cuts into the part';
  const whole = hole.bottom - bit.r * bit.slope;
  if (bit.bottom < whole + 0.08) return '';
  if (!touches(part, bit, r, whole + 0.1)) return 'nearly shut';
  const hasFloor = circle(hole.x, hole.y, 0.9 * r, hole.bottom - 0.1).some(part.solid);
  return hasFloor || bit.stopped ? '' : 'nearly shut, and that is not said';
}

function faults(seed: number): string[] {
  const part = boredBlock(seed);
  const seen = seenHoles(part);
  const bits = drilled(part);
  const rows = holeRows(holesOf({ key: 'b', shape: part.shape }), [0, 0], 'mm').slice(1);
  const isAt = ({ x, y, dia }: SeenHole, [, u, v, size]: string[]) =>
    Math.hypot(+u - x, +v - y) < 0.02 && Math.abs(+size.slice(1) - dia) < 0.02;
  const isRow = (hole: SeenHole, row: string[]) =>
    isAt(hole, row) && (hole.through ? row[4] === 'THRU' : Math.abs(+row[4] - hole.top + hole.bottom) < 0.15);
  return [
    ...seen.flatMap(hole => {
      if (hole.doubtful) return [];
      const listed = rows.filter(row => isRow(hole, row)).length;
      const texts = [listed !== 1 && `listed ${listed} times`, faultOf(part, hole, bits)].filter(Boolean);
      return texts.map(text => `${text}: ${JSON.stringify(hole)}`);
    }),
    ...rows
      .filter(row => !seen.some(hole => isRow(hole, row) || (hole.doubtful && isAt(hole, row))))
      .map(row => `no hole there: ${row}`),
    ...(bits.length > seen.length ? ['drilled where no hole is'] : []),
  ].map(text => `${seed}: ${text}`);
}

const [first, count] = [Number(process.env.FIRST ?? 1), Number(process.env.BLOCKS ?? 4)];

test('holes are drilled as the model has them, and the table says the same', () => {
  expect(Array.from({ length: count }, (_, i) => faults(first + i)).flat()).toEqual([]);
}, 1e7);
