import { GcsWrapper, init_planegcs_module, type SketchPrimitive } from '@salusoft89/planegcs';
import { expect, test } from 'vitest';
import {
  dofInfo,
  type LineEntity,
  type SketchConstraint,
  type SketchPointRef,
  solve,
  type Vec2,
} from '../../src/engine/sketchcore';
import { median, ms, report } from '../measure';

const con = (t: SketchConstraint['t'], refs: SketchPointRef[], more = {}): SketchConstraint => ({
  id: t,
  t,
  refs,
  ...more,
});

/** Steps of 10 by 5 mm, their corners up to 0.3 mm out of place. */
function corners(lines: number): Vec2[] {
  return Array.from({ length: lines + 1 }, (_, i) => [
    Math.ceil(i / 2) * 10 + Math.sin(i * 7) * 0.3,
    Math.floor(i / 2) * 5 + Math.cos(i * 5) * 0.3,
  ]);
}

function staircase(count: number) {
  const at = corners(count);
  const ents = Array.from(
    { length: count },
    (_, i): LineEntity => ({ id: `${i}`, t: 'line', a: [...at[i]], b: [...at[i + 1]] }),
  );
  const directions = ents.map((e, i) => con(i % 2 ? 'vertical' : 'horizontal', [{ e: e.id }]));
  const lengths = ents.map((e, i) => con('len', [{ e: e.id }], { v: i % 2 ? 5 : 10 }));
  const joints = ents.slice(1).map((e, i) =>
    con('coincident', [
      { e: `${i}`, k: 'b' },
      { e: e.id, k: 'a' },
    ]),
  );
  return { ents, directions, lengths, joints };
}

/** The same sketch for the other solver, in which neighbouring lines share their corner. */
function otherStaircase(count: number): SketchPrimitive[] {
  const points = corners(count).map(
    ([x, y], i): SketchPrimitive => ({ id: `p${i}`, type: 'point', x, y, fixed: i === 0 }),
  );
  const lines = Array.from({ length: count }, (_, i): SketchPrimitive[] => [
    { id: `l${i}`, type: 'line', p1_id: `p${i}`, p2_id: `p${i + 1}` },
    { id: `d${i}`, type: i % 2 ? 'vertical_l' : 'horizontal_l', l_id: `l${i}` },
    { id: `s${i}`, type: 'p2p_distance', p1_id: `p${i}`, p2_id: `p${i + 1}`, distance: i % 2 ? 5 : 10 },
  ]);
  return [...points, ...lines.flat()];
}

test('a staircase with its lengths and directions, against another solver', async () => {
  const other = new GcsWrapper(new (await init_planegcs_module()).GcsSystem());
  for (const count of [50, 200, 1000]) {
    const { ents, directions, lengths, joints } = staircase(count);
    const cons = [con('coincident', [{ e: '0', k: 'a' }, { e: 'O' }]), ...directions, ...lengths, ...joints];
    const run = () => expect(solve(structuredClone(ents), cons).ok).toBe(true);
    for (let i = 0; i < 50; i++) run(); // an editor in use has compiled all this long ago
    const ours = median(run, 25);
    if (count > 200) {
      report(`${count} lines`, ms(ours));
      continue;
    }
    const theirs = median(() => {
      other.clear_data();
      other.push_primitives_and_params(otherStaircase(count));
      other.solve();
      other.apply_solution();
    }, 25);
    report(`${count} lines`, ms(ours), `${((100 * ours) / theirs).toFixed(0)} % of ${ms(theirs)}`);
  }
  other.destroy_gcs_module();
});

test('a pointer move', () => {
  const moves = 40;
  const drag = (staircases: number, free: 'lengths' | 'directions') => {
    const all = Array.from({ length: staircases }, (_, n) => renamed(staircase(200), `${n}-`));
    const ents = all.flatMap(one => one.ents);
    const cons = all.flatMap(one => [
      con('fix', [{ e: one.ents[0].id, k: 'a' }], { at: [0, 0] }),
      ...(free === 'lengths' ? one.directions : one.lengths),
      ...one.joints,
    ]);
    solve(ents, cons);
    const { id, b: from } = structuredClone(ents[199]);
    let i = 0;
    return median(() => {
      i++;
      const at = [from[0] - 2 * i, from[1] + i];
      const pull = { cons: [con('fix', [{ e: id, k: 'b' }], { at })], w: 0.05 };
      expect(solve(ents, cons, pull, 30).ok).toBe(true);
    }, moves);
  };
  report('200 lines that keep their directions', ms(drag(1, 'lengths')));
  report('200 lines that keep their lengths', ms(drag(1, 'directions')));
  report('the same among 2,000', ms(drag(10, 'directions')));
});

test('what can still move', () => {
  for (const count of [200, 1000]) {
    const { ents, directions, joints } = staircase(count);
    report(`${count} lines`, ms(median(() => dofInfo(ents, [...directions, ...joints]))));
  }
});

type Staircase = ReturnType<typeof staircase>;

function renamed(sketch: Staircase, prefix: string): Staircase {
  const text = JSON.stringify(sketch).replace(/"(id|e)":"(\d+)"/g, `"$1":"${prefix}$2"`);
  return JSON.parse(text);
}
