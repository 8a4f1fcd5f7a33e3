import { beforeAll, expect, test } from 'vitest';
import { facesOf, R } from '../../engine/kernel/occt';
import { loadKernel } from '../../engine/kernel/occt/node';
import { loadFontFiles } from '../../engine/kernel/profiles/node';
import type { KernelShape } from '../../engine/kernel/types';
import { exportDXF, exportFaceDXF } from './dxf';

beforeAll(() => Promise.all([loadKernel(), loadFontFiles()]));

/** Each entity as its pairs in one line, without handles, markers and z = 0. */
function entities(text: string): string[] {
  const lines = text.split('\n');
  const pairs = lines.flatMap((code, i) => (i % 2 ? [] : [[code, lines[i + 1]]]));
  const from = pairs.findIndex(([, value]) => value === 'ENTITIES') + 1;
  const list: string[] = [];
  for (const [code, value] of pairs.slice(
    from,
    pairs.findIndex(([, value], i) => i >= from && value === 'ENDSEC'),
  )) {
    if (code === '0') list.push(value);
    else if (!['30', '31', '5', '330', '100'].includes(code))
      list.push(`${list.pop()} ${code}:${Number.isNaN(+value) ? value : +(+value).toFixed(3)}`);
  }
  return list;
}
const degrees = Math.PI / 180;

test.each<[string, object, string]>([
  ['line', { t: 'line', a: [1, 2], b: [3, 4] }, 'LINE 8:0 10:1 20:2 11:3 21:4'],
  ['construction line', { t: 'line', a: [1, 2], b: [3, 4], cons: true }, 'LINE 8:CONSTRUCTION 10:1 20:2 11:3 21:4'],
  ['bend line', { t: 'line', a: [1, 2], b: [3, 4], layer: 'BEND' }, 'LINE 8:BEND 10:1 20:2 11:3 21:4'],
  ['circle', { t: 'circle', c: [1, 2], r: 3 }, 'CIRCLE 8:0 10:1 20:2 40:3'],
  ['arc that runs through the x direction', { t: 'arc', c: [0, 0], r: 3, a0: 350 * degrees, a1: 370 * degrees }, 'ARC 8:0 10:0 20:0 40:3 50:350 51:10'],
  ['point', { t: 'point', p: [1, 2] }, 'POINT 8:0 10:1 20:2'],
  ['rectangle', { t: 'rect', a: [0, 0], b: [4, 2] }, 'LWPOLYLINE 8:0 90:5 70:1 10:0 20:0 10:4 20:0 10:4 20:2 10:0 20:2 10:0 20:0'],
])('%s', (_, entity, line) => {
  expect(entities(exportDXF({ entities: [entity as any] }))).toEqual([line]);
}); // biome-ignore format: a table

test('a sketch without curves gives no file', () => {
  expect(() => exportDXF({ entities: [] })).toThrow('Nothing to export');
});

test('the file names its unit and ends without an empty line', () => {
  const text = exportDXF({ entities: [{ id: 'p', t: 'point', p: [0, 0] }] });
  expect(text).toContain('\n9\n$INSUNITS\n70\n4\n');
  expect(text).toMatch(/\n0\nENDSEC\n0\nEOF$/);
});

test('a strict reader finds the version, subclass markers, its layers and a handle for each record', () => {
  const text = exportDXF({ entities: [{ id: 'r', t: 'rect', a: [0, 0], b: [4, 2], cons: true }] });
  expect(text).toContain('$ACADVER\n1\nAC1015\n');
  expect(text).toMatch(/LWPOLYLINE\n5\n\w+\n330\n1\n100\nAcDbEntity\n8\nCONSTRUCTION\n100\nAcDbPolyline\n/);
  expect(text).toContain('AcDbLayerTableRecord\n2\nCONSTRUCTION\n');
  const lines = text.split('\n');
  const [seed, ...handles] = lines.flatMap((code, i) =>
    i % 2 === 0 && ['5', '105'].includes(code) ? [Number.parseInt(lines[i + 1], 16)] : [],
  );
  expect(new Set(handles).size).toBe(handles.length);
  expect(seed).toBeGreaterThan(Math.max(...handles));
});

test('text gives one closed outline for each stroke and hole', () => {
  const text = exportDXF({ entities: [{ id: 't', t: 'text', text: 'Ab', p: [0, 0], h: 10 } as any] });
  expect(entities(text).map(line => / 70:(\d)/.exec(line)?.[1])).toEqual(['1', '1', '1', '1']);
});

/** The face of a shape that looks along `n`. */
const faceAlong = (shape: any, n: number) =>
  facesOf(shape as KernelShape).find(face => Math.abs((face as any).normalAt?.().z - n) < 1e-6)!;

test('a face is drawn as seen along its normal', () => {
  const pipe = R.makeCylinder(20, 50, [5, 6, 0]);
  expect(entities(exportFaceDXF(faceAlong(pipe, 1), [0, 0, 50], [1, 0, 0], [0, 0, 1]))).toEqual([
    'CIRCLE 8:0 10:5 20:6 40:20',
  ]);
  const half = R.drawCircle(10).cut(R.drawRectangle(40, 40).translate(0, -20)).sketchOnPlane('XY');
  const arch = (half as any).extrude(5);
  // From below, the arch hangs the other way; an arc still runs counter-clockwise.
  const arcs = (n: number) => {
    const lines = entities(exportFaceDXF(faceAlong(arch, n), [0, 0, 0], [1, 0, 0], [0, 0, n]));
    const angles = lines.flatMap(line => /^ARC.* 50:(.*) 51:(.*)/.exec(line)?.slice(1) ?? []);
    return angles.map(angle => Number(angle) % 360);
  };
  expect([arcs(1), arcs(-1)]).toEqual([[0, 180], [180, 0]]); // biome-ignore format: pairs
});
