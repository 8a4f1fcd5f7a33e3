/*
 * Times what the electronics views compute again and again: ratsnest, drawing and rule check of a
 * board, and the drawing of a schematic. Each test fills a document in plain loops, with five
 * kinds of part taken in turn on a grid 20 wide. Nets have to be given to the pads before the
 * traces are laid, because a trace takes the net of its pad.
 */
import { test } from 'vitest';
import { boardWith, trace } from '../../src/engine/elec/circuits.test-kit';
import { addPart, addWire, newSchematic } from '../../src/engine/elec/document';
import { boardSvg } from '../../src/engine/elec/drawing/board';
import { schematicSvg } from '../../src/engine/elec/drawing/schematic';
import { drc } from '../../src/engine/elec/drc';
import { allPads, partPins } from '../../src/engine/elec/placement';
import { ratsnest } from '../../src/engine/elec/ratsnest';
import { median, ms, report } from '../measure';

const DEVICES = ['R', 'C', 'IC8', 'NPN', 'LED'];

test('a board of 300 parts and 1,800 traces', () => {
  // 300 parts fill 15 rows of 20, which gives 60 of each kind.
  const brd = boardWith(
    Array.from({ length: 300 }, (_, i) => [`X${i}`, DEVICES[i % 5], 15 * (i % 20), 15 * Math.floor(i / 20)]),
  );
  // Every fourth pad is on the ground.
  for (const [i, { ref, n }] of allPads(brd).entries())
    brd.netOf![`${ref}.${n}`] = i % 4 ? `N$${i % 230}` : 'GND';
  // The pads are listed again now that the nets are written, as the loop below reads the net from
  // each.
  const pads = allPads(brd);
  for (let i = 0; i < 1800; i++) {
    const { net, cx, cy } = pads[i % pads.length];
    // The first trace of a pad goes up and any later one down, so the second does not lie on the
    // first.
    trace(brd, net, [cx, cy], [cx + 3, cy + (i < pads.length ? 3 : -3)]);
  }
  report('the ratsnest (15 ms)', ms(median(() => ratsnest(brd), 21)));
  report('the drawing', ms(median(() => boardSvg(brd, null, 'top'), 21)));
  report('the rule check', ms(median(() => drc(brd))));
});

test('a schematic of 200 parts', () => {
  const sch = newSchematic();
  for (let i = 0; i < 200; i++) addPart(sch, DEVICES[i % 5], 38.1 * (i % 20), 38.1 * Math.floor(i / 20));
  // Each pin gets a stub of its own, 5.08 long to the right, which gives the nets of the drawing
  // something to follow.
  for (const { p } of sch.parts.flatMap(partPins)) addWire(sch, [p, [p[0] + 5.08, p[1]]]);
  report('the drawing of a drag step, with its nets (16 ms)', ms(median(() => schematicSvg(sch, null), 21)));
});
