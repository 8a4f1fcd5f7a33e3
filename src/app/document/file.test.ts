import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../workspaces';
import { notes } from '../../ui/messages';
import { DENSITIES } from '../looks/materials';
import { A } from '../state';
import { docJSON, loadDoc, newDoc } from './file';
import { openSketch } from './hooks';
import { documentParts } from './design-file/parts';
import { undo } from './undo';

const KEYS =
  'app rev version name features marker comments looks names params reading namedViews skView versionN selSets tlGroups ' +
  'brGroups detail plasticRules customMats units massUnit designType canvases flatPatterns smRules smActive config ' +
  'scene drawings cam sim motionLinks motionStudy costRates routeSlack anim elec panels panelCur controls ctSheet ' +
  'draft draftName author thumb';
const plane = (id: string) => ({ id, type: 'plane', plane: 'XY', offset: 5 });
const file = (more: object = {}) =>
  JSON.stringify({ app: 'Kelderon', name: 'Clamp', features: [plane('p')], ...more });

beforeEach(() => {
  A.history = [];
  newDoc();
});

test('a design read and written again is the same text, down to keys that no workspace reads yet', () => {
  const stamp = { id: 'k1', n: 4, by: 'Ada', at: 1 };
  const cam = { setups: [{ id: 's1' }] };
  loadDoc(
    file({ rev: stamp, marker: 0, versionN: '3', cam, units: 'in', smActive: 'Steel', routeSlack: 2 }),
    'C:\\x\\a.json',
  );
  const text = docJSON();
  expect(Object.keys(JSON.parse(text))).toEqual(KEYS.split(' '));
  expect(text.split('\n')[2]).toBe(' "rev": {');
  expect(JSON.parse(text)).toMatchObject({
    marker: 0,
    versionN: 3,
    cam,
    units: 'in',
    massUnit: 'oz',
    routeSlack: 2,
  });
  newDoc();
  loadDoc(text, '/x/a.kelderon');
  expect(docJSON()).toBe(text);
});

test.each([
  ['/home/x/Bracket.KELDERON', 'Bracket'],
  ['D:\\parts\\Lid.v2.json', 'Lid.v2'],
  [null, 'Clamp'],
])('a design from %s is called %s', (path, name) => {
  loadDoc(file(), path);
  expect([A.docName, A.path, A.dirty]).toEqual([name, path, false]);
});

test('values of another kind than they must have are as good as missing', () => {
  loadDoc(
    file({
      versionN: 'x',
      panels: { a: 1 },
      controls: { name: 'no sheets' },
      names: null,
      marker: 9,
      rev: { n: 3 },
    }),
  );
  expect([
    A.version,
    documentParts.panels.write(),
    documentParts.controls.write(),
    A.names,
    A.marker,
    A.rev,
  ]).toEqual([0, [], null, {}, null, null]);
});

const { cam } = documentParts;
afterEach(() => {
  documentParts.cam = cam;
  openSketch.fill(() => null);
});

test.each([
  ['half a file', file().slice(0, -9), /it breaks off after \d+ characters/],
  ['another program', file({ app: 'kelderon' }), 'Not a Kelderon file'],
  ['an empty value', 'null', 'Not a Kelderon file'],
  ['a broken timeline', file({ features: [plane('p'), null] }), 'its timeline cannot be read'],
  ['a workspace that fails on its part', file({ cam: 'bad' }), 'bad part'],
])('%s leaves the open design as it was, also the sketch that was being drawn', (_, text, message) => {
  loadDoc(file({ names: { p: 'Shelf' } }), '/x/Old.kelderon');
  A.hidden.planes.add('p');
  A.dirty = true;
  const sketch = { id: 's', type: 'sketch', plane: 'XY', entities: [{ id: 'e' }], constraints: [] } as any;
  openSketch.fill(() => (A.features.some(f => f.id === 's') ? null : sketch));
  documentParts.cam = {
    write: () => null,
    read: value => {
      if (value === 'bad') throw new Error('bad part');
    },
  };
  const before = docJSON();
  expect(() => loadDoc(text, '/x/New.kelderon')).toThrow(message);
  expect(docJSON()).toBe(before);
  expect([A.docName, A.path, A.dirty, [...A.hidden.planes]]).toEqual(['Old', '/x/Old.kelderon', true, ['p']]);
});

test.each([
  ['C:\\cad\\Clip.STEP', 'ISO-10303-21;', 'Clip.STEP is not a Kelderon design. To bring its part into'],
  ['/x/plan.dxf', '0\nSECTION', '2D Drafting'],
  ['/x/notes.txt', 'hello', 'The names of designs end in .kelderon'],
  ['/x/a.kelderon', 'hello', 'This design file is damaged'],
])('%s, opened as a design, is told how it comes in', (path, text, message) => {
  expect(() => loadDoc(text, path)).toThrow(message);
});

test('undo after New brings the old timeline into the new design, with the sketch that was open', () => {
  loadDoc(file(), '/x/Old.kelderon');
  openSketch.fill(() => ({ id: 's', type: 'sketch', entities: [] }) as any);
  newDoc();
  openSketch.fill(() => null);
  expect([A.features, A.docName, A.dirty]).toEqual([[], 'Untitled', false]);
  undo();
  expect([A.features.map(f => f.id), A.docName, A.path]).toEqual([['p', 's'], 'Untitled', null]);
});

test("the user's own materials travel with the bodies that use them", () => {
  DENSITIES.Ebony = 1.2;
  A.looks = { a: { material: 'Ebony' }, b: { material: 'Steel' } };
  const text = docJSON();
  delete DENSITIES.Ebony;
  expect(JSON.parse(text).customMats).toEqual({ Ebony: 1.2 });
  loadDoc(text);
  expect(DENSITIES.Ebony).toBe(1.2);
});

test('an opened design shows the sketches that nothing is built on', () => {
  const sketch = (id: string) => ({ id, type: 'sketch', plane: 'XY', entities: [], constraints: [] });
  const built = [
    { id: 'e', type: 'extrude', sketch: 's1' },
    { id: 'l', type: 'loft', sketches: ['s2', 's3'] },
    { id: 'w', type: 'weldment', members: [{ s: 's4' }, { a: [0, 0, 0], b: [0, 0, 9] }] },
  ];
  loadDoc(file({ features: [...['s1', 's2', 's3', 's4', 's5'].map(sketch), ...built] }));
  expect([...A.hidden.sketches]).toEqual(['s1', 's2', 's3', 's4']);
});

test.each<[string, object, object]>([
  ['appearances', { looks: { a: null, b: { opacity: 0.5 } } }, { looks: { b: { opacity: 0.5 } } }],
  ['parameters', { params: { w: null } }, { params: {} }],
  ['browser groups', { brGroups: { bodies: [7] } }, { brGroups: { bodies: [], sketches: [] } }],
  ['units', { units: 'toString' }, { units: 'mm' }],
  ['Plan', { features: [{ id: 's', type: 'sketch', name: 'Plan', plane: 'XY', entities: [{ t: 'line', a: [0, 'x'] }] }] }, { features: [{ entities: [] }] }],
  ['Shelf', { features: [{ ...plane('p'), name: 'Shelf', refs: { '0,0,5': { k: 'f', n: [0, 0, 1], d: 7, t: 'PLANE' } } }] }, { features: [{ name: 'Shelf' }] }],
])('a design with damaged %s opens without them, says so, and can be saved', (name, parts, saved) => {
  loadDoc(file(parts));
  expect(notes.at(-1)).toContain(name);
  expect(JSON.parse(docJSON())).toMatchObject(saved);
}); // biome-ignore format: a table

test('a design that went through a text editor opens', () => {
  loadDoc(`\uFEFF${file({ features: [plane('p')] })}`);
  expect(A.features).toMatchObject([{ id: 'p' }]);
});

test.each([['toString'], ['__proto__'], ['a', 'a']])('a timeline with the ids %s is refused', (...ids) => {
  expect(() => loadDoc(file({ features: ids.map(id => ({ id, type: 'box' })) }))).toThrow('is damaged');
});

test('what a newer version wrote is kept, for that design alone', () => {
  loadDoc(file({ version: 7, holograms: [1] }));
  expect(notes.at(-1)).toContain('newer version');
  expect(JSON.parse(docJSON())).toMatchObject({ version: 7, holograms: [1] });
  newDoc();
  const { version, holograms } = JSON.parse(docJSON());
  expect([version, holograms]).toEqual([2, undefined]);
});
