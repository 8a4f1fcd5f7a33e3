// Two legs of a folding stool, crossed at their middles. One turns at the rail, the pin of the other runs in a slot.
import { beforeAll, expect, test } from 'vitest';
import { dist, dot, m4Dir, m4Pt, mid, type Vec3 } from '../../../../base/vec';
import { placeOf } from '../../bodies';
import { loadKernel } from '../../occt/node';
import { KeptDesign } from '../../picks/kept-design.test-kit';
import { bodyInfo, clearRegenCache } from '../../regenerate';
import type { FeatureRecord } from '../../types';
import '../index';
import { capture, drive } from './capture.test-kit';
import { slotAt } from './slots';

beforeAll(loadKernel);

const HALF = 63.7;
const [FROM, TO, WIDE] = [71.3, 118.9, 2.4];
const [UP, DOWN]: Vec3[] = [[0, 0, 1], [0, 0, -1]]; // biome-ignore format: ways
const bar = (id: string, length: number, y: number) => [
  { id, type: 'component' },
  { id: `${id}x`, type: 'box', w: length, d: 12, h: 5, at: [length / 2 - 10, y, 0] },
];
const drill = (id: string, x: number, y: number) =>
  ({ id, type: 'cylinder', op: 'cut', radius: WIDE, height: 5, at: [x, y, 0] }); // biome-ignore format: short
const slot = (id: string, y: number) => [
  { id: `${id}0`, type: 'box', op: 'cut', w: TO - FROM, d: 2 * WIDE, h: 5, at: [(FROM + TO) / 2, y, 0] },
  ...[FROM, TO].map(x => drill(`${id}${x}`, x, y)),
];

class Stool extends KeptDesign {
  end = (comp: string, x: number, y: number): Vec3 => m4Pt(this.placeOf(comp), [x, y, 0]);
  private placeOf = (comp: string) => placeOf(this.result.bodies.find(body => body.comp === comp));
  join(id: string, kind: string, one: [comp: string, x: number, y: number], two: typeof one, side = DOWN) {
    const [[comp1, ...a], [comp2, ...b]] = [one, two];
    const seats = {
      origin1: m4Pt(this.placeOf(comp1), [...a, 5]),
      n1: m4Dir(this.placeOf(comp1), UP),
      origin2: this.end(comp2, ...b),
      n2: m4Dir(this.placeOf(comp2), side),
    };
    const joint = {
      id,
      name: id,
      type: 'joint',
      kind,
      carries: 'loops',
      slots: true,
      comp1,
      comp2,
      ...seats,
    };
    this.features.push(joint as unknown as FeatureRecord);
    this.build();
  }
}

const STOOLS: [holder: string, drawn: number, side: Vec3][] = [
  ['rail', 0, DOWN],
  ['leg', 0, DOWN],
  ['leg', 0, UP],
  ['leg', 33.7, UP],
];

test.each(STOOLS)('a pin runs in the slot of the %s that was drawn at %s deg', (holder, drawn, side) => {
  const isRail = holder === 'rail';
  const d = new Stool([
    ...bar('rail', 150, 0),
    drill('r', 0, 0),
    ...(isRail ? slot('s', 0) : [drill('s', FROM, 0)]),
    ...bar('one', 2 * HALF + 20, 40),
    ...bar('two', 2 * HALF + 20, 80),
    ...(isRail ? [drill('t', 2 * HALF, 80)] : slot('t', 80)),
    { id: 'm', type: 'move', body: 'twox', t: [0, 0, 0], rz: drawn },
  ] as FeatureRecord[]);
  d.join('top', 'revolute', ['rail', 0, 0], ['one', 0, 40]);
  d.join('middle', 'revolute', ['one', HALF, 40], ['two', 30, 80]);
  d.join('pin', 'pinslot', ['rail', FROM, 0], ['two', isRail ? 2 * HALF : FROM, 80], side);
  /** How far along its slot the pin is; it must be nowhere else. */
  const along = () => {
    // The second leg lies above the first one.
    expect(Object.values(d.said).filter(text => !/^The pin.*do not touch[^·]*$/.test(text))).toEqual([]);
    const [pin, from, to] = isRail
      ? [d.end('two', 2 * HALF, 80), [FROM, 0, 0], [TO, 0, 0]]
      : [[FROM, 0, 0], d.end('two', FROM, 80), d.end('two', TO, 80)];
    const [before, behind] = [from, to].map(end => Math.hypot(pin[0] - end[0], pin[1] - end[1]));
    expect(before + behind).toBeCloseTo(TO - FROM, 5);
    return before;
  };
  const first = along();
  const far = drive(d, { pin: { angle: 0, dist: first > (TO - FROM) / 2 ? -500 : 500 } });
  const gone = far.values.pin.dist;
  expect(Math.abs(gone)).toBeGreaterThan(1);
  expect([capture(d, far), along()]).toEqual([[], expect.closeTo(first + gone, 4)]);
  expect(dist(d.end('one', HALF, 40), d.end('two', 30, 80))).toBeCloseTo(5, 6);
  clearRegenCache();
  d.features = JSON.parse(JSON.stringify(d.features));
  d.build();
  expect(along()).toBeCloseTo(first + gone, 4);
});

test.each([
  ['pin', UP],
  ['plate', DOWN],
])('the copy of a %s goes from one end of its slot to the other', (copied, normal) => {
  const slotted = copied === 'pin' ? slot('t', 80) : [drill('t', FROM, 80)];
  const d = new Stool([
    ...[...bar('plate', 150, 0), ...slot('s', 0), ...bar('two', 150, 80), ...slotted],
    { id: 'm', type: 'move', body: 'twox', t: [0, 0, 0], rz: 30 },
    { id: 'pin', type: 'component' },
    { id: 'p', type: 'cylinder', radius: WIDE, height: 5, at: [0, -50, 0] },
  ] as FeatureRecord[]);
  d.join('j', 'pinslot', ['plate', FROM, 0], ['pin', 0, -50], UP);
  const [from, to] = [FROM, TO].map(
    (x): Vec3 => [...(d.end('two', x, 80).slice(0, 2) as [number, number]), 5],
  );
  const targets = [{ point: from, normal, body: 'twox' }];
  d.features.push({
    id: 'd',
    type: 'dupjoints',
    comp: copied,
    targets,
    carries: true,
  } as unknown as FeatureRecord);
  d.build();
  const copy = () => d.result.bodies.find(({ comp }) => comp === 'd:0')!;
  const slotThere = () => slotAt([[[copy()], from]])!.d;
  expect(capture(d, drive(d, { j: { angle: 30, dist: 20 } }))).toEqual([]);
  const before = copied === 'plate' && slotThere();
  const far = drive(d, { 'd:0': { angle: 0, dist: 500 } });
  expect(far.values['d:0'].dist).toBeCloseTo(TO - FROM);
  expect(capture(d, far)).toEqual([]);
  if (before) expect(dot(before, slotThere())).toBeCloseTo(-1);
  else
    expect(mid(bodyInfo(copy()).min, bodyInfo(copy()).max).slice(0, 2)).toEqual([
      expect.closeTo(to[0], 2),
      expect.closeTo(to[1], 2),
    ]);
  expect(drive(d, { 'd:0': { angle: 0, dist: 500 } }).values['d:0'].dist).toBeCloseTo(0);
});
