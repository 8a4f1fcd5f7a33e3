// The same values give the same part, whatever came between.
import { beforeAll, expect, test } from 'vitest';
import { docJSON, loadDoc } from '../../app/document/file';
import { rebuild } from '../../app/document/rebuild';
import { redo, snapshot, undo } from '../../app/document/undo';
import { setExpression } from '../../app/params/edit';
import { A } from '../../app/state';
import { dice, seeds } from '../../base/dice.test-kit';
import { bodyInfo } from '../../engine/kernel';
import { loadKernel } from '../../engine/kernel/occt/node';
import type { SketchFeature } from '../../engine/kernel/types';
import type { SketchConstraint, Vec2 } from '../../engine/sketchcore';
import { setDimension } from './dimensions/edit';
import { openSketch } from './open-sketch.test-kit';

beforeAll(loadKernel);

/** Stairs of which only the overall sizes and one tread are given; what else changes is free. */
const CORNERS: Vec2[] = [[0, 0], [80, 0], [80, 12], [55, 12], [55, 30], [22, 30], [22, 60], [0, 60]]; // biome-ignore format: corners

function draw(): void {
  const next = (i: number) => (i + 1) % CORNERS.length;
  const entities = CORNERS.map((a, i) => ({ id: `e${i}`, t: 'line', a, b: [...CORNERS[next(i)]] }));
  const constraints = [
    ...entities.flatMap(({ id }, i) => [
      { t: i % 2 ? 'vertical' : 'horizontal', refs: [{ e: id }] },
      { t: 'coincident', refs: [{ e: id, k: 'b' }, { e: `e${next(i)}`, k: 'a' }] }, // biome-ignore format: short
    ]),
    { t: 'len', refs: [{ e: 'e0' }], v: 80, expr: 'w' },
    { t: 'len', refs: [{ e: 'e7' }], v: 60, expr: 'h' },
    { t: 'len', refs: [{ e: 'e4' }], v: 33 },
  ].map((c, i) => ({ ...c, id: `k${i}` }));
  const features = [
    { id: 's', type: 'sketch', name: 'Stairs', plane: 'XY', entities, constraints },
    { id: 'x', type: 'extrude', name: 'Block', sketch: 's', distance: 5, op: 'new' },
  ];
  const row = (w: string, h: string) => ({ name: w, values: { 'param:w': w, 'param:h': h } });
  const item = (ref: string) => ({ key: `param:${ref}`, kind: 'param', ref, label: ref });
  const config = { items: ['w', 'h'].map(item), rows: [row('80', '60'), row('131', '60'), row('47', '92'), row('', '')], active: 3 }; // biome-ignore format: short
  loadDoc(JSON.stringify({ app: 'Kelderon', features, config, params: { w: { expr: '80' }, h: { expr: '60' } } })); // biome-ignore format: short
}

const sketch = () => A.features[0] as SketchFeature;

/** Beside the label of the tread that has no parameter. */
function typeTread(value: number): void {
  const { entities, constraints, drawn } = structuredClone(sketch());
  const s = openSketch(entities, constraints);
  s.drawn = drawn;
  setDimension(s, constraints.at(-1)!.id, value, `${value}`);
  A.mode = 'model';
  snapshot();
  Object.assign(sketch(), { entities: s.ents, constraints: s.cons, drawn: s.drawn });
  rebuild();
}

test.each(seeds(4))('a part goes there and back by any way, %i', seed => {
  const { pick } = dice(seed);
  draw();
  const known = new Map<string, unknown>();
  const ways: Record<string, () => void> = {
    parameter() {
      A.config!.active = 3;
      setExpression(pick(['w', 'h']), pick(['80', '60', '52.5']));
    },
    configuration() {
      A.config!.active = pick([0, 1, 2]);
      rebuild();
    },
    'typed size': () => typeTread(pick([33, 21])),
    undo,
    redo,
    reopening: () => loadDoc(docJSON()),
  };
  let again = 0;
  for (let i = 0; i < 40; i++) {
    const way = pick(Object.keys(ways));
    ways[way]();
    const values = JSON.stringify(sketch().constraints.flatMap(({ v }: SketchConstraint) => v ?? []));
    const part = [
      A.result.errors,
      A.result.warnings,
      sketch().entities,
      bodyInfo(A.result.bodies[0]).volume_mm3,
    ];
    if (known.has(values)) again++;
    else known.set(values, structuredClone(part));
    expect(part, `${values} by ${way}`).toEqual(known.get(values));
  }
  expect(again).toBeGreaterThan(15);
  expect(known.size).toBeGreaterThan(2);
});
