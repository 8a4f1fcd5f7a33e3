// Dimensions of what is put on a face go with it, whatever made the face, or say that they are lost.
import { beforeAll, expect, test } from 'vitest';
import { norm, type Vec3 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { toView } from '../../hlr';
import '../../kernel';
import { loadKernel } from '../../kernel/occt/node';
import { KeptDesign } from '../../kernel/picks/kept-design.test-kit';
import { AT_FIRST, KINDS } from '../../kernel/picks/face-kinds.test-kit';
import { CHANGES, placeOn, setPose, THINGS, timeline } from '../../kernel/picks/places.test-kit';
import type { FeatureRecord } from '../../kernel/types';
import { followModel } from './follow';
import { drawn, sheetOf } from '../sheets.test-kit';

beforeAll(loadKernel);

const R = 0.85;
// On a slanted face a hole is seen as an ellipse, which has no diameter.
const isSeenRound = ({ n }: (typeof KINDS)[string]) => [0, 2].some(axis => Math.abs(norm(n)[axis]) > 0.999);
const cases = Object.entries(KINDS).filter(
  ([, kind], i) => isSeenRound(kind) && (process.env.PLACES || i % 13 === 3),
);

test.each(cases)('the diameter of a hole on a face: %s', (_, kind) => {
  const at = placeOn(kind);
  const d = new KeptDesign(
    structuredClone([...timeline(kind, AT_FIRST), ...THINGS.hole.make(at, kind.n)]) as FeatureRecord[],
  );
  const shapes = () => d.result.bodies.map(({ shape }) => shape);
  const { sheet, d: drawing, front } = sheetOf(shapes(), {}, { dir: kind.n[2] > 0.9 ? 'top' : 'right' });
  const middle = () => toView(sheet.frame(front), d.features.at(-1)!.points[0] as Vec3);
  drawing.dims.push({ id: 'd', view: front.id, kind: 'diameter', c: middle(), r: R });
  followModel(sheet);
  for (const how of Object.keys(CHANGES).filter(one => !kind.not?.includes(one))) {
    const there = { ...AT_FIRST, ...CHANGES[how] };
    for (const [from, to] of [
      [AT_FIRST, there],
      [there, AT_FIRST],
    ]) {
      setPose(d, kind, from, to);
      d.build();
      sheet.engine.setModel(drawn(...shapes()));
      followModel(sheet);
      const [dim] = drawing.dims;
      const off = 'c' in dim && !dim.lost ? dist(dim.c, middle()) : 0;
      expect(off, `${how}: ${JSON.stringify(dim)}, hole at ${middle()}`).toBeLessThan(5e-3);
      if (to === AT_FIRST) expect(dim.lost, `${how} and back`).toBeFalsy();
    }
  }
});
