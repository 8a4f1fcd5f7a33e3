/*
 * Routes boards from start to finish and judges the result by the design rules and by the airwires
 * left. `route` puts the new copper on the board it was given, so `drc` and `ratsnest` must be
 * called after it to see the routes.
 */
import { expect, test } from 'vitest';
import { sub } from '../../../base/vec2';
import { newBoard } from '../document';
import { drc } from '../drc';
import { ratsnest } from '../ratsnest';
import type { Board } from '../types';
import { type AutorouteOptions, autoroute, routingOf } from './autoroute.job';
import { place, randomBoard } from './boards.test-kit';

function route(brd: Board, options?: AutorouteOptions) {
  const result = autoroute(routingOf(brd, options));
  brd.traces.push(...result.added.traces);
  brd.vias.push(...result.added.vias);
  return result;
}

const errorsOf = (brd: Board) => drc(brd).filter(issue => issue.kind === 'error');

test.each([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])('random board %d is routed within the rules', seed => {
  const brd = randomBoard(seed, 4, 3);
  const { routed, failed, total } = route(
    brd,
    [{}, { pitch: 0.4, width: 0.5 }, { pitch: 1, viaCost: 2 }][seed % 3],
  );
  expect(errorsOf(brd)).toEqual([]);
  expect(routed / total).toBeGreaterThan(0.9);
  // Copper laid for one airwire may also close another that failed, so fewer can be left than
  // failed.
  expect(ratsnest(brd).unrouted).toBeLessThanOrEqual(failed);
  for (const { a, b } of brd.traces) {
    const [dx, dy] = sub(b, a).map(Math.abs);
    // Zero for level, upright and 45° legs. A leg of 3 by 1 gives min(3, 1, 2) = 1 and fails.
    expect(Math.min(dx, dy, Math.abs(dx - dy))).toBeLessThan(1e-6);
  }
});

/** Two surface pads with a foreign trace between them that leaves `gap` free at the top. */
function walled(gap: number): Board {
  const brd = newBoard();
  for (const x of [20, 40]) place(brd, 'TP', x, 20, ['A']);
  // The round end reaches 0.1 beyond the last point, so a gap of 2 ends the copper at y = 38.
  brd.traces.push({ id: 't', net: 'B', layer: 'top', a: [30, 0.2], b: [30, 39.9 - gap], w: 0.2 });
  return brd;
}

// Costs are in grid steps: two vias take 24 at a cost of 12, but 200 at 100, where the way round
// is cheaper.
test.each([
  [18, 12, 0],
  [2, 12, 2],
  [2, 100, 0],
  [0.7, 100, 2],
])('with a gap of %d mm and a via cost of %d it takes %d vias', (gap, viaCost, vias) => {
  const brd = walled(gap);
  expect(route(brd, { viaCost }).added.vias).toHaveLength(vias);
  expect(drc(brd)).toEqual([]);
});

test('a part beside the board costs only its own airwires', () => {
  const brd = walled(18);
  // Its airwire is dropped before routing but still counts in `total`, and so as failed.
  place(brd, 'TP', 70, 20, ['A']);
  expect(route(brd)).toMatchObject({ routed: 1, failed: 1, total: 2 });
});

test('too fine a grid is refused', () => {
  expect(() => route({ ...newBoard(), w: 200, h: 200 }, { pitch: 0.25 })).toThrow('use a coarser grid');
});
