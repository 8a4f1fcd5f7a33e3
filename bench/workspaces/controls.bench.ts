/*
 * Times the control engine without a window: Structured Text, scanning and analysis of ladders,
 * the drawing of a block diagram, and an import. The ladder timings share one project of 20
 * sheets. The diagram runs in a project of its own, and its state is handed to the drawing.
 */
import { test } from 'vitest';
import {
  analyze,
  envOf,
  newProject,
  newSimState,
  sampleStartStop,
  newSheet,
} from '../../src/engine/controls';
import { projectOf, running } from '../../src/engine/controls/ladders.test-kit';
import { fbdSVG, newBlock, newFbdSheet } from '../../src/engine/fbd';
import { importL5X } from '../../src/engine/plcconv';
import { parseST, runST } from '../../src/engine/plcst';
import { median, ms, report } from '../measure';

test('control logic', () => {
  // The loop has no end of its own, so a run lasts until the interpreter stops it at its limit of
  // steps.
  const loop = parseST('WHILE TRUE DO N := N + 1; END_WHILE;');
  if (loop.ok)
    report('20,000 steps of Structured Text', ms(median(() => runST(loop.ast, envOf(newSimState(), 50)))));

  const sheets = Array.from({ length: 20 }, (_, n) => newSheet(n + 1, 100 * n + 100, 21));
  const project = projectOf(...sheets);
  // Rows 0, 3, 6 up to 18 each start a circuit, seven to a sheet; 20 sheets of 21 rows are the 420
  // lines.
  for (const sheet of sheets) for (let r = 0; r < 21; r += 3) sampleStartStop(project, sheet, r);
  report('one scan of 420 lines', ms(median(running(project).scan, 99)));
  report('analysis of 420 lines', ms(median(() => analyze(project), 29)));

  const blocks = Array.from({ length: 100 }, (_, n) => newBlock('ton', 9 * n, 6 * n));
  // slice(1) shifts the index by one, so blocks[n] is the block before this one: w0 runs from
  // block 0 to block 1, and 99 wires chain all 100.
  const diagram = {
    ...newFbdSheet(),
    blocks,
    wires: blocks.slice(1).map((block, n) => ({ id: `w${n}`, a: blocks[n].id, o: 0, b: block.id, i: 0 })),
  };
  const { st, scan } = running(projectOf(diagram));
  // One scan goes ahead of the drawing, so that the state it shows has been through the logic
  // once.
  scan();
  report('drawing of 100 live blocks', ms(median(() => fbdSVG(diagram, { st }), 29)));

  const file = `<Routine>${'<Rung><Text>[XIC(A),XIC(B)XIC(C)]XIC(D)OTE(E);</Text></Rung>'.repeat(2000)}</Routine>`;
  report('import of 2,000 rungs', ms(median(() => importL5X(file, newProject()), 3)));
});
