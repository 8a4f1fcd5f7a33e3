import { test } from 'vitest';
import { A } from '../../src/app/state';
import type { SketchConstraint } from '../../src/engine/sketchcore';
import { analyze } from '../../src/workspaces/sketch/analyze';
import { dragToPoint } from '../../src/workspaces/sketch/drag';
import { line } from '../../src/workspaces/sketch/shapes';
import { Sketcher2 } from '../../src/workspaces/sketch/sketcher';
import { median, ms, report } from '../measure';

/** Stairs of lines, each joined to the next, level or upright, every other one with its length. */
function stairs(count: number): Sketcher2 {
  const s = new Sketcher2(A, { world: { add: () => undefined }, pixelSize: () => 0.1 } as any);
  s.ents = Array.from({ length: count }, (_, i) => {
    const corner = (n: number): [number, number] => [10 * Math.ceil(n / 2), 5 * Math.floor(n / 2)];
    return line(corner(i), corner(i + 1));
  });
  s.cons = s.ents.flatMap((e, i): SketchConstraint[] => [
    { id: `d${i}`, t: i % 2 ? 'vertical' : 'horizontal', refs: [{ e: e.id }] },
    ...(i
      ? [
          {
            id: `j${i}`,
            t: 'coincident' as const,
            refs: [
              { e: s.ents[i - 1].id, k: 'b' },
              { e: e.id, k: 'a' },
            ],
          },
        ]
      : []),
  ]);
  return s;
}

test('working on a sketch', () => {
  const large = stairs(200);
  large.cons.push({ id: 'n', t: 'len', refs: [{ e: large.ents[0].id }], v: 12 });
  report(
    `${large.ents.length} lines with ${large.cons.length} constraints analysed`,
    ms(
      median(() => {
        large.cons.at(-1)!.v! += 0.5;
        analyze(large);
      }),
    ),
  );

  const s = stairs(100);
  const drag = { kind: 'pt' as const, ref: { e: s.ents[50].id, k: 'b' } };
  let x = 0;
  report(
    'a step of a drag in 100 tied lines',
    ms(median(() => dragToPoint(s, drag, [260 + x++, 130 + x / 2]))),
  );
});
