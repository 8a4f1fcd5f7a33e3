// What a change costs in the kernel, in processor time. It asks for nothing that older versions lack, so the file can be
// copied beside one of them and run there too.
import { beforeAll, test } from 'vitest';
import { regenerate } from '../../src/engine/kernel';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import { loadFontFiles } from '../../src/engine/kernel/profiles/node';
import type { FeatureRecord } from '../../src/engine/kernel/types';

beforeAll(async () => {
  await loadKernel();
  await loadFontFiles();
});

/** The middle of `runs` changes, after one that is not counted. */
function report(what: string, runs: number, change: (i: number) => object[]): void {
  const times = Array.from({ length: runs + 1 }, (_, i) => {
    const features = change(i) as FeatureRecord[];
    const before = process.cpuUsage();
    const { errors } = regenerate(features);
    const { user, system } = process.cpuUsage(before);
    if (Object.keys(errors).length) throw new Error(JSON.stringify(errors));
    return (user + system) / 1000;
  });
  const middle = times.slice(1).sort((a, b) => a - b)[runs >> 1];
  console.log(`  ${what.padEnd(56)} ${middle.toFixed(middle < 10 ? 2 : 0)} ms`);
}

const sketch = (id: string, o: number[], n: number[], entity: object) => ({
  ...{ id, type: 'sketch', plane: { o, x: [1, 0, 0], n }, constraints: [] },
  entities: [{ id: `${id}e`, ...entity }],
});

test('a plate with holes and bosses', () => {
  const holes = Array.from({ length: 99 }, (_, i) => {
    const p = [(i % 10) * 20 - 90, Math.floor(i / 10) * 20 - 90, 10];
    return { id: `h${i}`, type: 'hole', p, n: [0, 0, 1], diameter: 6, through: true };
  });
  const plate = (w: number) => ({ id: 'b', type: 'box', w, d: 220, h: 10 });
  report('the last of 100 features', 40, i => [
    plate(220),
    ...holes.with(98, { ...holes[98], diameter: 6 + i / 100 }),
  ]);
  report('the first of 100 features', 5, i => [plate(220 + i / 100), ...holes]);

  const bosses = Array.from({ length: 40 }, (_, i) => {
    const at = [-84 + 24 * (i % 8), -60 + 30 * Math.floor(i / 8), 8];
    return { id: `k${i}`, type: 'box', w: 12, d: 12, h: 8, at, op: 'join' };
  });
  const round = (radius: number) => ({ id: 'f', type: 'fillet', radius, edges: { select: 'all' } });
  report('492 rounded edges', 5, i => [{ ...plate(200), d: 200 }, ...bosses, round(1 + i / 100)]);
});

test('text', () => {
  const line =
    'The quick brown fox jumps over the lazy dog and runs away before noon; the sleepy animal barks loudly, but nobody is near enough to hear or to help. Pack my box with five dozen liquor jugs now';
  const words = sketch('t', [0, 0, 0], [0, 0, 1], { t: 'text', text: line, p: [0, 0], size: 8 });
  report('a line of text with 226 areas, drawn out', 3, i => [
    words,
    { id: 'e', type: 'extrude', sketch: 't', distance: 5 + i },
  ]);

  const rings = [[0, 25], [30, 30], [70, 18], [90, 11]].map(([z, rx], i) =>
    sketch(`k${i}`, [0, 0, z], [0, 0, 1], { t: 'ellipse', c: [0, 0], rx, ry: 0.7 * rx }),
  ); // biome-ignore format: heights and radii
  const bottle = [...rings, { id: 'l', type: 'loft', sketches: rings.map(ring => ring.id) }, { id: 's', type: 'shell', thickness: 2, faces: { select: 'top' } }]; // biome-ignore format: one bottle
  const soap = sketch('t', [0, -18.5, 30], [0, -1, 0], { t: 'text', text: 'SOAP', p: [-11, -3], size: 6.3 });
  report('letters of 6.3 mm raised on a free-form wall', 3, i => [
    ...bottle,
    soap,
    { id: 'e', type: 'emboss', sketch: 't', depth: 3 + i / 10 },
  ]);
  const askew = sketch('t', [0, -18.5, 30], [0, -1, 0], {
    t: 'text',
    text: 'SOAP',
    p: [-10, -5],
    size: 6.3,
    angle: 0.3,
  });
  report('the same letters askew', 3, i => [
    ...bottle,
    askew,
    { id: 'e', type: 'emboss', sketch: 't', depth: 3 + i / 10 },
  ]);
});
