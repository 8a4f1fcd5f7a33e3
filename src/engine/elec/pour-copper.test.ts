/*
 * Checks the gap a pour keeps, then holds the airwires of a poured board against its plotted
 * copper. A random board is autorouted, the two nets with the most pads are ripped up and poured
 * instead, and the airwires of each net are counted against the groups that `joinedPads` finds.
 */
import { expect, test } from 'vitest';
import { groupBy } from '../../base/maps';
import { newBoard } from './document';
import { ripup } from './edit/board';
import { joinedPads } from './fab/plot.test-kit';
import { allPads } from './placement';
import { clearanceOf } from './pour-copper';
import { ratsnest } from './ratsnest';
import { autoroute, routingOf } from './router/autoroute.job';
import { randomBoard } from './router/boards.test-kit';
import type { Board, Side } from './types';

function pour(brd: Board, net: string, layer: Side, [x0, y0, x1, y1] = [0.3, 0.3, brd.w - 0.3, brd.h - 0.3]) {
  const pts: [number, number][] = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ];
  brd.zones.push({ id: `z${brd.zones.length}`, net, layer, pts, clearance: 0.25 });
}

// The wider of the two wins. An undefined clearance counts as 0, so the last row gives max(0,
// 0.25) = 0.25.
test.each([
  [0.25, 0.6, 0.6],
  [0.6, 0.25, 0.6],
  [undefined, 0.25, 0.25],
])('with its own clearance of %s and rules of %s, a pour keeps %s', (clearance, rule, kept) => {
  const brd = newBoard();
  brd.rules.clearance = rule;
  expect(clearanceOf({ id: 'z', net: null, layer: 'top', pts: [], clearance }, brd)).toBe(kept);
});

// Read back from the Gerber files. A pour is cut up by the traces of other nets, and must not seem whole.
test.each([1, 2, 3, 4, 5, 6])('airwires and copper agree on board %d, whose widest net is poured', seed => {
  const brd = randomBoard(seed, 3, 3);
  const { added } = autoroute(routingOf(brd));
  brd.traces.push(...added.traces);
  brd.vias.push(...added.vias);
  const nets = [
    ...groupBy(
      allPads(brd).filter(pad => pad.net),
      pad => pad.net!,
    ),
  ];
  const [[net], [other]] = nets.sort((a, b) => b[1].length - a[1].length);
  for (const one of [net, other]) ripup(brd, one);
  // Wholly covered by the larger bottom pour that follows, so `poursOn` ranks it last and it keeps
  // its copper there.
  pour(brd, other, 'bottom', [5, 5, 30, 25]);
  pour(brd, net, 'bottom');
  pour(brd, net, 'top');
  const open = groupBy(ratsnest(brd).airwires, airwire => airwire.net);
  const groups = joinedPads(brd);
  for (const [name] of nets) {
    const pieces = groups.filter(pads => pads.some(pad => pad.net === name)).length;
    // Joining n groups takes n - 1 airwires, so 3 groups need 2. The name on both sides shows up
    // in a failure.
    expect([name, open.get(name)?.length ?? 0]).toEqual([name, pieces - 1]);
  }
});
