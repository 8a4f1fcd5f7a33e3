import { beforeAll, describe, expect, test } from 'vitest';
import type { Vec3 } from '../../../../base/vec';
import { bounds } from '../../occt';
import { loadKernel } from '../../occt/node';
import { regenerate } from '../../regenerate';
import type { FeatureRecord } from '../../types';
import '../index';

beforeAll(loadKernel);

// Cubes of 10 in components of their own, standing at x = 0, 30, 60.
const cubes: FeatureRecord[] = ['a', 'b', 'c'].flatMap((id, i) => [
  { id, type: 'component' },
  { id: `box-${id}`, type: 'box', w: 10, d: 10, h: 10, at: [30 * i, 0, 0] },
]);
const up = [0, 0, 1];
const joint = { id: 'j', type: 'joint', comp1: 'a', comp2: 'b', origin1: [0, 0, 10], origin2: [30, 0, 10] };

function place(...records: object[]) {
  const result = regenerate([...cubes, ...records] as FeatureRecord[]);
  if (Object.keys(result.errors).length) throw new Error(Object.values(result.errors).join());
  const centres = result.bodies.map(({ shape }) => {
    const [min, max] = bounds(shape);
    return min.map((v, i) => Number(((v + max[i]) / 2).toFixed(6)) + 0) as Vec3;
  });
  return { ...result, centres };
}

describe('a joint', () => {
  test.each<[string, object, Vec3]>([
    ['turns the second part over when both sides face up', { n1: up, n2: up }, [0, 0, 15]],
    ['keeps its way up when flipped', { n1: up, n2: up, flip: true }, [0, 0, 5]],
    ['turns nothing that faces the other way already', { n1: up, n2: [0, 0, -1] }, [0, 0, 5]],
    ['lays a side against the top', { n1: up, n2: [1, 0, 0], origin2: [35, 0, 5] }, [0, 0, 15]],
    ['does not turn without alignment', { n1: up, n2: up, align: false }, [0, 0, 5]],
    [
      'turns and slides as it is driven',
      { n1: up, origin2: [35, 0, 10], driveAngle: 90, driveDist: 3 },
      [0, -5, 8],
    ],
  ])('%s', (_, fields, centre) => {
    const { centres, axes } = place({ ...joint, ...fields });
    expect(centres).toEqual([[0, 0, 5], centre, [60, 0, 5]]);
    expect(axes.j).toEqual({ o: [0, 0, 10], d: up, name: 'Joint', id: 'j', joint: true, hidden: true });
  });

  test.each<[string, object]>([
    ['under the end of a pin, whichever way it looks', { n2: up, flip: true }],
    ['in the middle of its round side', { origin2: [90, 0, 4], n2: [0, 0, -1] }],
  ])('sits %s', (_, fields) => {
    const pin = [
      { id: 'd', type: 'component' },
      { id: 'pin', type: 'cylinder', radius: 3, height: 8, at: [90, 0, 0] },
    ];
    const seat = { ...joint, comp2: 'd', origin2: [90, 0, 0], n1: up, ...fields };
    expect(place(...pin, seat).centres[3].slice(0, 2)).toEqual([0, 0]);
  });

  test('takes along what is rigidly tied to the part, wherever the group stands', () => {
    const tied = (comps: string[]) => place(joint, { id: 'g', type: 'rigidgroup', comps }).centres[2][0];
    expect([tied(['b', 'c']), tied(['a', 'b', 'c'])]).toEqual([30, 60]);
  });

  test('adds to what an earlier one did', () => {
    const next = { ...joint, id: 'k', origin1: [0, 0, 0], origin2: [0, 0, 5] };
    expect(place(joint, next).centres[1]).toEqual([0, 0, 0]);
  });

  test('along a path begins at its start, or where it was captured', () => {
    const entities = [
      { id: 'l', t: 'line', a: [0, 50], b: [20, 50] },
      { id: 'r', t: 'arc', c: [20, 40], r: 10, a0: 0, a1: Math.PI / 2 },
    ];
    const sketch = { id: 's', type: 'sketch', entities, constraints: [] };
    const onPath = { ...joint, kind: 'path', path: { s: 's', e: 'l' }, n1: up, n2: up };
    const { axes, centres } = place(sketch, onPath);
    expect(centres[1]).toEqual([0, 50, -5]);
    expect(axes.j.path).toHaveLength(26);
    expect(axes.j.length).toBeCloseTo(20 + 480 * Math.sin(Math.PI / 96), 6);
    expect(place(sketch, { ...onPath, reversePath: true }).centres[1]).toEqual([30, 40, -5]);
    expect(place(sketch, { ...onPath, driveDist: 12 })).toMatchObject({
      centres: { 1: [12, 50, -5] },
      axes: { j: { start: 12 } },
    });
  });

  test.each<[string, object]>([
    ['Second component is missing', { comp2: 'gone' }],
    ['The path sketch is missing', { kind: 'path', path: { s: 'gone', e: 'l' } }],
  ])('%s', (message, fields) => expect(() => place({ ...joint, ...fields })).toThrow(message));
});

test('a second joint between two parts names the first, and what moves with the part', () => {
  const again = { ...joint, id: 'k', origin1: [3, 0, 10], carries: 'loops' };
  const told = (...between: object[]) => place(joint, ...between, again).warnings.k;
  expect(told()).toContain('is held at Component by Joint already — edit that joint');
  const copy = { id: 'm', type: 'move', body: 'box-b', copy: true, t: [20, 0, 0] };
  expect(told(copy)).toContain('its 2 bodies move together — Create Components from Bodies');
});

test('a part that is taken out holds nothing any more: what stood on it can be joined elsewhere', () => {
  const on = {
    ...joint,
    id: 'k',
    comp1: 'b',
    comp2: 'c',
    origin1: [0, 0, 20],
    origin2: [60, 0, 10],
    carries: 'loops',
  };
  const out = { id: 'r', type: 'remove', body: 'box-b', unjoins: true };
  const { centres, warnings } = place(joint, on, out, {
    ...on,
    id: 'l',
    comp1: 'a',
    origin1: [3, 0, 10],
    origin2: [0, 0, 10],
  });
  expect([centres, warnings]).toEqual([[[0, 0, 5], [3, 0, 15]], {}]); // biome-ignore format: places
});

test('a part that loses its bodies to another one names the joints that moved them', () => {
  const taker = { id: 'new', type: 'component', bodies: ['box-b'] };
  expect(place(joint, taker).warnings.new).toContain('no longer go with Joint');
});

test('bodies belong to the active component, or to the one that takes them', () => {
  const box = { type: 'box', w: 1, d: 1, h: 1 };
  const { bodies, comps } = place(
    { id: 'top', type: 'activate' },
    { ...box, id: 'free' },
    { ...box, id: 'taken' },
    { id: 'd', type: 'component', activate: false, parent: 'a', bodies: ['taken'] },
    { ...box, id: 'after' },
    { id: 'e', type: 'component' },
    { id: 'off', type: 'component', suppressed: true },
    { ...box, id: 'left' },
  );
  expect(bodies.map(b => b.comp)).toEqual(['a', 'b', 'c', undefined, 'd', undefined, undefined]);
  expect(comps.list[3]).toEqual({ id: 'd', name: 'Component', parent: 'a', transform: null });
});
