/*
 * Slices small solids into print toolpaths and compares the outcome with numbers worked out from
 * their size. Each test goes through `printed`, which runs one additive operation, and reads its
 * moves, totals, warning or error; the last ones go on to the printer program and to the job that
 * shares layers out. The expected heights rest on a first layer that ends at 0.25 mm and steps of
 * 0.2 mm after it.
 */
import { beforeAll, expect, test } from 'vitest';
import { MACHINES } from '../cam/machines';
import { unpacked } from '../cam/packed-moves';
import { block, contextOf, machined, post } from '../cam/parts.test-kit';
import { postProcess } from '../cam/post';
import { overBed } from '../cam/post/printer';
import { newOp } from '../cam/records';
import { toolpaths } from '../cam/toolpaths.job';
import type { CamOperation, MachiningContext, PrintPart } from '../cam/types';
import { cut, cylinder, extrude, fuse, polygonFace } from '../kernel/occt';
import { loadKernel } from '../kernel/occt/node';

// Solids need a loaded kernel, so they are made inside the tests or, in a table, by functions
// called there.
beforeAll(loadKernel);

const printed = (ctx: MachiningContext, more: Partial<CamOperation> = {}) =>
  machined(ctx, 'additive', 62, more);
/**
 * A line starts where the move before it ended, so that move is added; a point between two lines
 * comes twice.
 */
function linesOf({ toolpath }: CamOperation, part: PrintPart) {
  const { moves } = toolpath!;
  return moves.flatMap((b, i) => (b.part === part ? [moves[i - 1], b] : []));
}

test('a solid print holds the volume of its bodies, also where they overlap', () => {
  for (const ctx of [
    contextOf(block(20, 20, 10)),
    contextOf(block(15, 20, 10), block(15, 20, 10, [5, 0, 0])),
  ]) {
    // Both cases fill 20 × 20 × 10 = 4000 mm³, since the two blocks share x from 5 to 15. That is
    // 1663 mm of filament at 2.405 mm²; counting the overlap twice would give half as much again.
    const { filament, grams, layers } = printed(ctx, { infill: 100 }).toolpath!.print!;
    expect(Math.abs(filament / 1663 - 1)).toBeLessThan(0.02);
    expect(Math.abs(grams / 4.96 - 1)).toBeLessThan(0.02);
    // 49 layers reach 0.25 + 48 × 0.2 = 9.85 mm, which leaves 0.15 for the last.
    expect([layers.length, layers.at(-1)!.h!.toFixed(2)]).toEqual([50, '0.15']);
  }
});

test('skin lies wherever the part is bare, however small the floor', () => {
  const stepped = printed(contextOf(fuse([block(20, 20, 2.05), block(10, 10, 4.05)])));
  // Three solid layers at the bottom, three under the step and three under the top: the tenth
  // layer ends at 0.25 + 9 × 0.2 = 2.05.
  expect(stepped.toolpath!.print!.layers.map(({ solid }) => +solid!).join('')).toBe('11100001110000000111');
  const dimpled = printed(contextOf(cut(block(60, 60, 10), [block(6, 6, 5, [20, 20, 5.05])])));
  // The pocket's floor is at 5.05; the height limits leave out the skin of the block's own bottom
  // and top.
  const patch = linesOf(dimpled, 'skin').filter(({ z }) => z > 1 && z < 9);
  expect([...new Set(patch.map(({ z }) => z.toFixed(2)))]).toEqual(['4.65', '4.85', '5.05']);
  expect(patch.every(({ x, y }) => Math.max(Math.abs(x - 23), Math.abs(y - 23)) < 4)).toBe(true);
});

test.each(['volume', 'bar'])(
  '%s supports stand under a bridge, from the bed up and off its legs',
  support => {
    const lines = linesOf(
      printed(contextOf(cut(block(40, 20, 10), [block(30, 20, 7.05, [5, 0, 0])])), { support }),
      'support',
    );
    expect(lines.filter(({ x, y }) => x < 5.4 || x > 34.6 || y < -0.4 || y > 20.4)).toEqual([]);
    // 0.25 + 34 × 0.2 = 7.05, the underside of the bridge: 35 layers from the bed up.
    expect(new Set(lines.map(({ z }) => z)).size).toBe(35);
  },
);

test.each([
  [50, true],
  [65, false],
])('past %i°, an overhang of 60° gets support: %s', (supportAngle, wanted) => {
  // The slanted side runs 6 × √3 mm outwards over 6 mm of height, which is 60° from upright.
  const wedge = polygonFace([
    [0, 0, 0],
    [5, 0, 0],
    [5 + 6 * Math.sqrt(3), 0, 6],
    [0, 0, 6],
  ]);
  const { print } = printed(contextOf(extrude(wedge, [0, 10, 0])), { support: 'volume', supportAngle })
    .toolpath!;
  expect(print!.supportLen > 300).toBe(wanted);
});

test('a print that is larger than the bed is warned of', () => {
  const ctx = contextOf(block(230, 5, 1));
  const machine = MACHINES.find(({ id }) => id === 'printer256');
  expect(overBed(ctx.setup, printed(ctx))).toContain('220 × 220 × 250');
  expect(overBed({ ...ctx.setup, machine }, printed(ctx))).toBeNull();
});

test('the brim comes first, from the outside in; what cannot be printed is said', () => {
  const ctx = contextOf(block(20, 20, 2));
  const { moves } = printed(ctx, { brim: 3 }).toolpath!;
  expect(moves[1].part).toBe('brim');
  // Here `brim` counts lines: the middle of the third lies 2.5 line widths outside the block.
  expect(Math.min(...moves.map(({ x }) => x))).toBeCloseTo(-2.5 * 0.45, 2);
  expect(printed(ctx, { layerHeight: 0.35 }).error).toContain('Keep the layer height under 0.32 mm');
  expect(printed(contextOf(block(20, 20, 0.1))).error).toContain('thinner than one wall');
  expect(printed(contextOf(block(9, 9, 2), block(9, 9, 2, [0, 0, 3]))).toolpath!.warning).toContain(
    'hangs in the air',
  );
});

test('ribs, pins and walls that are thinner than a printed line are named with their place', () => {
  const plate = [block(40, 30, 1.2, [10, 0, 0]), block(0.37, 17, 6, [21.4, 5, 1.2]), post(0.4, 44, 20, 1, 7)];
  const warning = (...bodies: Parameters<typeof contextOf>) =>
    printed(contextOf(...bodies)).toolpath!.warning;
  // The added wall of 0.6 mm is wider than a line of 0.45, so the count stays at two: the rib and
  // the pin.
  const said = warning(fuse([...plate, block(0.6, 9, 5, [33, 5, 1])]));
  expect(said).toMatch(/^2 places no thicker than one line of 0\.45 mm are not printed: /);
  expect(said).toContain('0.37 mm at X 21.6, Y 13.5, Z 1.4');
  expect(said).toMatch(/0\.(38|39|4) mm at X 44, Y 20, Z 1\.4/);
  // Sharp corners and tips only get a little rounder.
  const tip = polygonFace([
    [0, 0, 0],
    [20, 0, 0],
    [20, 12, 0],
  ]);
  expect(warning(extrude(tip, [0, 0, 3]))).toBeUndefined();
});

test.each([
  [
    'a T',
    () => fuse([block(12, 14, 21), block(48, 14, 4, [-18, 0, 21])]),
    /^2 places .* the first at X -?\d.*Z 21/,
  ],
  ['a mushroom', () => fuse([post(9, 0, 0, 0, 8), post(26, 0, 0, 8, 11)]), /^1 place/],
  ['a second part above the bed', () => fuse([block(9, 9, 4), block(9, 9, 2, [20, 0, 3])]), /^1 place/],
  ['a bridge', () => cut(block(48, 14, 21), [block(31, 14, 14, [8, 0, 0])]), undefined],
  [
    'a hole through a wall',
    () => cut(block(40, 12, 30), [cylinder(11, 20, [20, -4, 15], [0, 1, 0])]),
    undefined,
  ],
  ['a small step', () => fuse([block(20, 20, 5), block(23, 23, 3, [-1.5, -1.5, 5])]), undefined],
])('%s without supports: what hangs free is told', (_, make, said) => {
  const { warning } = printed(contextOf(make())).toolpath!;
  if (said) expect(warning).toMatch(said);
  else expect(warning).toBeUndefined();
  expect(printed(contextOf(make()), { support: 'volume' }).toolpath!.warning).toBeUndefined();
});

test('the program feeds all the filament, round the middle of the bed, and never prints retracted', () => {
  const ctx = contextOf(block(20, 20, 10, [0, -15, 3]));
  const op = printed(ctx);
  // A line break in the name must not end the comment, or the rest of the name would run as a
  // move.
  const lines = postProcess({ ...ctx.setup, name: 'a\nG1 Z-5' }, [op], ctx).split('\n');
  expect(lines.slice(0, 2)).toEqual([
    '; Kelderon FFF print - a G1 Z-5',
    '; 50 layers of 0.2 mm, 2 walls, 20 % infill, supports: none',
  ]);
  expect(lines.slice(12, 14)).toEqual([';LAYER:0', 'G1 Z0.250 F9000']);
  // `e` is where the filament stands, `fed` where the last printed line left it. They differ while
  // it is retracted, so they must agree again before the next line with X and Y.
  let [e, fed, retractions] = [0, 0, 0];
  const places: number[] = [];
  for (const line of lines) {
    const [, x, y, to] = /^G1 (?:X(\S+) Y(\S+) )?E(\S+)/.exec(line) ?? [];
    if (!to) continue;
    if (x) {
      if (e !== fed) throw new Error(`Retracted at ${line}`);
      places.push(+x, +y);
      fed = +to;
    } else if (+to < e) retractions++;
    e = +to;
  }
  expect(fed).toBeCloseTo(op.toolpath!.print!.filament, 4);
  expect(retractions).toBeGreaterThan(50);
  // The block's own offset does not count: round 110 it spans 100 to 120, and the outer wall runs
  // half a line, 0.225 mm, inside that. X and Y share one list because the square is centred on
  // both.
  expect([Math.min(...places), Math.max(...places)]).toEqual([100.225, 119.775]);
  const machine = MACHINES.find(({ id }) => id === 'printer256');
  expect(postProcess({ ...ctx.setup, machine }, [op], ctx)).toMatch(
    /X137.775 Y137.775.*G0 X0 Y256.000\nM84$/s,
  );
});

test.each([{}, { support: 'volume', brim: 2, solidLayers: 5 }, { support: 'bar', solidLayers: 0 }])(
  'layers that were shared out make the same print: %o',
  async more => {
    const ctx = contextOf(
      fuse([cut(block(40, 20, 10), [block(30, 20, 7.05, [5, 0, 0])]), post(9, 20, 10, 10, 14)]),
    );
    const { id, toolpath } = printed(ctx, more);
    // The same id and settings as the operation printed in one go, so that the two results can be
    // compared move by move.
    const setup = { ...ctx.setup, ops: [{ ...newOp('additive', 1, 'tool62'), ...more, id }] };
    const [shared] = await toolpaths({ setup, bodies: ctx.bodies, tools: ctx.tools, wanted: [id] });
    const { moves, print } = unpacked(shared.toolpath!);
    expect([moves, print]).toEqual([toolpath!.moves, toolpath!.print]);
  },
);
