/*
 * Times a drawing of 50,000 lines, first with the engine and the command line alone, then painted
 * in the running program. The first test works on one document throughout, so its order counts:
 * the lines are added and committed, measured, moved, brought back by undo, and at last written
 * and read again. The second test builds the same grid inside the page.
 */
import { test } from 'vitest';
import { boundaryAt } from '../../src/engine/draft/boundary';
import { line } from '../../src/engine/draft/curves';
import { newDraft } from '../../src/engine/draft/document';
import { moveM } from '../../src/engine/draft/matrix';
import { extents } from '../../src/engine/draft/strokes';
import { readDwg } from '../../src/engine/dwg/read';
import { writeDwg } from '../../src/engine/dwg/write';
import type { DraftHooks } from '../../src/workspaces/drafting/board';
import { DraftUI } from '../../src/workspaces/drafting/command-line';
import { Pointer } from '../../src/workspaces/drafting/pointer';
import { startProgram } from '../../tests/program';
import { median, ms, report, timeOf } from '../measure';

test('a drawing of 50,000 lines', () => {
  const D = newDraft();
  // These are the two hooks the test supplies; the cast stands for the rest of the interface.
  // Drawing does nothing, so no painting enters the times.
  const ui = new DraftUI({ document: () => D, draw: () => undefined } as unknown as DraftHooks, {});
  // Each pass adds the lower and the left side of a cell of 10, on 200 columns and 125 rows. Pass
  // 201 starts at 10, 10.
  for (let i = 0; i < 25_000; i++) {
    const [x, y] = [10 * (i % 200), 10 * Math.floor(i / 200)];
    ui.add(line([x, y], [x + 10, y]));
    ui.add(line([x, y], [x, y + 10]));
  }
  ui.commit();
  report('extents (500 ms)', ms(median(() => extents(D), 3)));
  // The point lies in the middle of the cell from 500 to 510, so the area to find is one small
  // square among all the lines.
  report('the area around a point (1000 ms)', ms(timeOf(() => boundaryAt([505, 505], D))));
  void ui.point('');
  // The pointer is 2 and 1 away from the grid corner at 400, 300. Each run makes a new Pointer, so
  // nothing is carried over from the run before.
  report('a move of the pointer, with snaps (16 ms)', ms(median(() => new Pointer(ui).move([402, 301]))));
  // The lines were committed before this, so the move is a step of its own and one undo takes back
  // just that.
  ui.move(D.ents, moveM([1, 1]));
  ui.commit();
  report('undo of moving all (50 ms)', ms(timeOf(() => ui.undo())));
  let bytes: Uint8Array;
  // The bytes are kept for the reading that follows, so the two timings cannot change places.
  report('written as DWG (6000 ms)', ms(timeOf(() => (bytes = writeDwg(D).bytes))));
  report('read again (6000 ms)', ms(timeOf(() => readDwg(bytes))));
});

test('the same lines in the window', async () => {
  const { page, stop } = await startProgram();
  // Each of the 21 times runs from the call to draw until the next animation frame, and index 10
  // of the sorted list is their median. The program is stopped even if the script fails.
  const frame = await page
    .evaluate(`(async () => {
    await __setWs('drafting');
    for (let i = 0; i < 25_000; i++) {
      const [x, y] = [10 * (i % 200), 10 * Math.floor(i / 200)];
      for (const b of [[x + 10, y], [x, y + 10]]) __DRAFT.add({ t: 'line', a: [x, y], b });
    }
    __DRAFT.commit();
    __DRAFT.zoomExtents();
    const times = [];
    for (let i = 0; i < 21; i++) {
      const begun = performance.now();
      __DRAFT.hooks.draw(true);
      await new Promise(requestAnimationFrame);
      times.push(performance.now() - begun);
    }
    return times.sort((a, b) => a - b)[10];
  })()`)
    .finally(stop);
  report('a frame that paints them all (50 ms)', ms(frame as number));
});
