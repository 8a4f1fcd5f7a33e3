// What a user waits for after changing the first or the last of a hundred features.
import { beforeAll, test } from 'vitest';
import type { Vec3 } from '../../src/base/vec';
import { regenerate } from '../../src/engine/kernel';
import { boxBetween, cylinder, wrap } from '../../src/engine/kernel/occt';
import { oc } from '../../src/engine/kernel/occt/runtime/kernel';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import type { FeatureRecord, KernelShape } from '../../src/engine/kernel/types';
import { median, ms, report, timeOf } from '../measure';

beforeAll(loadKernel);

const centres = Array.from(
  { length: 99 },
  (_, i): Vec3 => [(i % 10) * 20 - 90, Math.floor(i / 10) * 20 - 90, 10],
);
const timeline = (width: number, last: number): FeatureRecord[] => [
  { id: 'bx', type: 'box', w: width, d: 220, h: 10 },
  ...centres.map((p, i): FeatureRecord => {
    const diameter = i === 98 ? last : 6;
    return { id: `h${i}`, type: 'hole', p, n: [0, 0, 1], diameter, through: true };
  }),
];

function bareCut(shape: KernelShape, tool: KernelShape): KernelShape {
  const k = oc();
  const range = new k.Message_ProgressRange();
  const cut = new k.BRepAlgoAPI_Cut(shape.wrapped, tool.wrapped, range);
  const rest = wrap(cut.Shape());
  cut.delete();
  range.delete();
  return rest;
}

test('a timeline of 100 features', () => {
  let n = 0;
  regenerate(timeline(220, 6));
  report('the last one changed', ms(median(() => regenerate(timeline(220, 6 + ++n / 100)), 15)));

  // In turns, so that whatever else the machine does meets both alike.
  const whole: number[] = [];
  const bare: number[] = [];
  for (let i = 0; i < 7; i++) {
    whole.push(timeOf(() => regenerate(timeline(220 + ++n / 100, 6))));
    bare.push(
      timeOf(() => {
        let plate = boxBetween([-110, -110, 0], [110, 110, 10]);
        for (const [x, y] of centres) plate = bareCut(plate, cylinder(3, 30, [x, y, -10], [0, 0, 1]));
      }),
    );
  }
  const [ours, least] = [Math.min(...whole), Math.min(...bare)];
  report('the first one changed', ms(ours), `${(ours / least).toFixed(2)} x the bare cuts`);
});
