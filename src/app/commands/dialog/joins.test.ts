import { beforeAll, expect, test } from 'vitest';
import { volOf } from '../../../engine/kernel/occt';
import { loadKernel } from '../../../engine/kernel/occt/node';
import type { FeatureRecord } from '../../../engine/kernel/types';
import { notes } from '../../../ui/messages';
import { newDoc } from '../../document/file';
import { rebuild } from '../../document/rebuild';
import { A } from '../../state';
import { closeCommand, editFeature, openCommand } from './open';
import '../families/shaping/raised';
import '../families/shaping/swept';
import '../families/shop/closures';
import '../families/solid/extrude';
import '../families/solid/primitives';

beforeAll(loadKernel);

const slab = (id: string, z: number, more: object = {}) =>
  ({ id, type: 'box', w: 60, d: 40, h: 4, at: [0, 0, z], op: 'new', ...more }) as FeatureRecord;

function begin(...records: (FeatureRecord | object)[]) {
  newDoc();
  A.features = records as FeatureRecord[];
  rebuild();
}

/** What the dialog says, and what OK makes of it. */
function confirm(values: object) {
  const cmd = A.cmd!;
  Object.assign(cmd.values, values);
  cmd.cancelPreview();
  cmd._run();
  const said = cmd.error;
  closeCommand(true);
  rebuild();
  return { said, bodies: A.result.bodies.length };
}

function make(id: string, values: object): string {
  openCommand(id);
  confirm(values);
  return A.features.at(-1)!.id;
}

function edit(id: string, values: object) {
  editFeature(id);
  return confirm(values);
}

const boss = (h: number) => make('cylinder', { z: 4, dia: 10, h });
const bothOne = (...names: string[]) =>
  `This makes ${names.join(' and ')} one body — choose New Body to keep them apart`;

test('an edited join takes in the lid that it newly reaches, and gives it back', () => {
  begin(slab('base', 0), slab('lid', 24), slab('roof', 50));
  const id = boss(15);
  expect(edit(id, { h: 24 })).toEqual({ said: bothOne('Body1', 'Body2'), bodies: 2 });
  expect(notes.at(-1)).toBe(bothOne('Body1', 'Body2'));
  expect(edit(id, { h: 23 })).toEqual({ said: '', bodies: 2 });
  expect(edit(id, { h: 15 })).toEqual({ said: '', bodies: 3 });
  // It has lost the lid, which may come down to it.
  A.features[1].at = [0, 0, 19];
  rebuild();
  expect(A.result.bodies).toHaveLength(3);
});

test('a lid that was made later by a join comes to it, too; one that was made a new body is named', () => {
  const lid = (op: string) => {
    begin(slab('base', 0));
    const id = boss(15);
    make('box', { z: 24, w: 60, d: 40, h: 4, op });
    return edit(id, { h: 24 });
  };
  expect(lid('join')).toEqual({ said: bothOne('Body1', 'Body2'), bodies: 1 });
  expect(lid('new')).toEqual({
    said: 'It stays apart from Body2, which is made after it — Combine makes them one',
    bodies: 2,
  });
});

test('OK without a change changes nothing, and another change leaves apart what was only touched', () => {
  begin(slab('base', 0), slab('lid', 24));
  const id = boss(15);
  A.features[1].at = [0, 0, 19];
  rebuild();
  const before = JSON.stringify(A.features);
  expect(edit(id, {})).toEqual({ said: '', bodies: 2 });
  expect(JSON.stringify(A.features)).toBe(before);
  expect(edit(id, { dia: 12 })).toEqual({ said: '', bodies: 2 });
  expect(edit(id, { h: 17 }).bodies).toBe(1);
});

test('what a script has joined goes on joining what it meets after OK without a change', () => {
  begin(slab('base', 0), { id: 'post', type: 'cylinder', radius: 5, height: 15, at: [0, 0, 4], op: 'join', joins: 'touching' }); // biome-ignore format: one line
  edit('post', {});
  expect(A.features[1].joins).toBe('touching');
});

test('a join stays apart from other components, and says so', () => {
  const component = (id: string, name: string) => ({ id, type: 'component', name });
  begin(component('a', 'Tray'), slab('base', 0), component('b', 'Cover'), slab('lid', 24), {
    id: 'c',
    type: 'activate',
    comp: 'a',
  });
  const apart =
    'It stays apart from Cover › Body2, which is not part of the same component — Combine makes them one';
  const id = boss(15);
  expect(edit(id, { h: 24 })).toEqual({ said: apart, bodies: 2 });
  openCommand('cylinder');
  expect(confirm({ x: 20, z: 28, dia: 6, h: 5 })).toEqual({ said: apart, bodies: 3 });
});

test('a part that was moved since is looked for where it stands now', () => {
  begin(slab('base', 0));
  const id = boss(15);
  A.features.push(
    { id: 'm', type: 'move', body: 'base', t: [100, 0, 0] } as unknown as FeatureRecord,
    slab('here', 24),
    slab('there', 24, { at: [100, 0, 24] }),
  );
  rebuild();
  expect(edit(id, { h: 24 }).said).toMatch(/^It stays apart from Body3, /);
});

test.each<[string, object, object, object]>([
  ['extrude', { sketch: 'area', profiles: [0], distance: 15 }, { distance: 24 }, { distance: 15 }],
  [
    'web',
    { curve: [{ kind: 'curve', sketch: 'line' }], sym: false, depth: 15 },
    { depth: 24 },
    { depth: 15 },
  ],
])('%s shares it', (command, first, higher, lower) => {
  const plane = { o: [0, 0, 4], x: [1, 0, 0], n: [0, 0, 1] };
  begin(
    slab('base', 0),
    slab('lid', 24),
    { id: 'line', type: 'sketch', plane, entities: [{ id: 'l', t: 'line', a: [-9, 9], b: [9, 9] }] },
    { id: 'area', type: 'sketch', plane, entities: [{ id: 'r', t: 'rect', a: [-9, -9], b: [9, 5] }] },
  );
  const id = make(command, first);
  expect(edit(id, higher)).toEqual({ said: expect.stringContaining(' Body1 and Body2 one body'), bodies: 1 });
  expect(volOf(A.result.bodies[0].shape)).toBeGreaterThan(2 * 60 * 40 * 4);
  expect(edit(id, lower)).toEqual({ said: '', bodies: 2 });
});

test('an embossed mark goes to the body on which its new sketch lies', () => {
  const on = (id: string, z: number) => ({
    id,
    type: 'sketch',
    plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
    entities: [{ id: 'r', t: 'rect', a: [-9, -9], b: [9, 5] }],
  });
  begin(slab('base', 0), slab('lid', 24), on('low', 4), on('high', 28));
  const id = make('emboss', { sketch: 'low', profiles: [0], depth: 1 });
  edit(id, { sketch: 'high', profiles: [0] });
  expect([A.result.errors, A.result.bodies.map(({ shape }) => Math.round(volOf(shape)))]).toEqual([
    {},
    [9600, 9600 + 18 * 14],
  ]);
});

test('a hook that reaches into the other half of its housing says nothing', () => {
  begin(slab('base', 0));
  const pick = [{ kind: 'point', body: 'base', point: [0, 0, 4], normal: [0, 0, 1] }];
  const id = make('snapfit', { pick, length: 15 });
  A.features.push(slab('lid', 24));
  rebuild();
  expect(edit(id, { length: 24 })).toEqual({ said: '', bodies: 2 });
});
