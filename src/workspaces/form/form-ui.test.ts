/*
 * Runs the form editor's tools on small cages without a window, and looks at the cage, the
 * messages and the undo history they leave. Tables hold the cases that differ only in picks, cage
 * and tool: refusals, single undoable steps, and steps under mirror symmetry. Each row builds its
 * cage through a function, so no case shares one with another. The single tests cover runs of
 * several tools, where the order of the calls matters.
 */
import { expect, test } from 'vitest';
import { appendCage, isClosed, primBox, primCylinder, primPlane } from '../../engine/form';
import { edgeEnds, type FormCage } from '../../engine/form/cage';
import { mirrorCage } from '../../engine/form/symmetry';
import { counts, expectWatertight } from '../../engine/form/cage.test-kit';
import type { FormUI } from './form-ui';
import { editing } from './form-ui.test-kit';

const box = () => primBox(2, 2, 2);
/**
 * Open at both ends: 16 vertices and 8 side faces, so a face that closes an end gets number 8 or
 * 9.
 */
const tube = () => primCylinder(30, 40, 8, 1, [0, 0, 0], false);
const prism = () => primCylinder(2, 2, 3, 1);
/**
 * Vertices 0 to 5 belong to the first sheet and 6 to 11 to the second.
 */
const twoSheets = () => appendCage(primPlane(2, 2, 1, 2), primPlane(2, 2, 1, 2, [3, 0, 0]));
type Case<Rest extends unknown[]> = [
  picks: string,
  cage: () => FormCage,
  tool: (ui: FormUI) => unknown,
  ...Rest,
];

test.each<Case<[string]>>([
  ['e0_1', box, ui => ui.extrude(5), 'Select faces to extrude'],
  ['v0', box, ui => ui.crease(true), 'Select edges (or faces) to crease'],
  ['', box, ui => ui.erase(), 'Select faces to erase'],
  ['f0', box, ui => ui.insertEdge(), 'Select an edge: the loop goes across its ring'],
  ['', box, ui => ui.bevel(), 'Select edges to bevel'],
  ['', box, ui => ui.slide(), 'Select edges to slide'],
  ['f0', box, ui => ui.bridge(), 'Select exactly two faces with the same number of sides'],
  ['f0 f4', prism, ui => ui.bridge(), 'The two faces need the same number of sides'],
  ['f0 f2', box, ui => ui.bridge(), 'The two faces touch each other — select two that lie apart'],
  ['', box, ui => ui.pull(), 'Select vertices, edges or faces to pull onto the surface'],
  ['e0_1', box, ui => ui.straighten(), 'Select at least three vertices (or a run of edges)'],
  ['e0_1', box, ui => ui.flatten(), 'Select at least three vertices (or a face)'],
  ['v0 e1_2', box, ui => ui.weld(), 'Select two or more vertices to weld'],
  ['v0 v1', box, ui => ui.makeFace(), 'Pick 3 or more vertices, in order around the new face'],
  ['', box, ui => ui.fillHole(), 'The form has no open edges'],
  ['v4', () => primPlane(2, 2, 2, 2), ui => ui.fillHole(), 'Select an edge of the hole to fill'],
  ['e1_3 e3_5', twoSheets, ui => ui.mergeEdges(), 'Select two separate open edge chains'],
  [
    'e1_3 e6_8 e8_10',
    twoSheets,
    ui => ui.mergeEdges(),
    'The two sides need the same number of vertices (2 vs 3)',
  ],
  ['f0', box, ui => ui.insertPoint(), 'Select one or more edges'],
  ['f0', box, ui => ui.unweld(), 'Select edges to unweld'],
  ['v0', box, ui => ui.matchToModel(), 'There are no model edges to match to'],
  ['', box, ui => ui.freeze(), 'Select vertices, edges or faces to freeze'],
  ['', box, ui => ui.mirror('x'), 'The copy would lie exactly on the form — choose another plane or axis'],
  ['', box, ui => ui.circular(1e9), 'That would give the form more than 100,000 faces — use fewer'],
  ['', box, ui => ui.clearSymmetry(), 'This form has no symmetry'],
])('a refusal changes nothing and leaves no undo step: %#', (picks, cage, tool, message) => {
  const { ui, said } = editing(cage(), picks);
  tool(ui);
  // The expected cage is built anew, since a tool could have changed the one the editor was given.
  expect([said, ui.history, ui.cage]).toEqual([[message], [], cage()]);
});

/**
 * Spans 4 to 6 in x, so it lies clear of the plane x = 0 and touches the plane x = 4.
 */
const aside = () => primBox(2, 2, 2, 1, 1, 1, [5, 5, 0]);
// Sizes are vertices, then faces. Subdividing one box face adds 4 edge points and a centre, so 8
// vertices become 13 and 6 faces become 9. Mirroring at x = 4 doubles 8 and 6, then welds 4
// vertices and drops the 2 faces that meet: 12 and 10.
test.each<Case<[number[], string?]>>([
  ['', box, ui => ui.subdivideSel(), [26, 24]],
  ['f1', box, ui => ui.subdivideSel(), [13, 9]],
  ['f1', box, ui => ui.deleteSelected(), [8, 5]],
  ['f1 f6', () => appendCage(box(), aside()), ui => ui.bridge(), [16, 14]],
  ['v0 v1 v2', tube, ui => ui.makeFace(), [16, 9]],
  ['v9', tube, ui => ui.fillHole(), [16, 9]],
  ['e1_3 e3_5 e6_8 e8_10', twoSheets, ui => ui.mergeEdges(), [9, 4], 'Merged 3 vertex pairs'],
  ['e0_1', box, ui => ui.insertPoint(), [9, 6], 'Inserted 1 point'],
  ['e0_1 e1_2', box, ui => ui.unweld(), [11, 6], 'Unwelded 2 edges — the faces can now be pulled apart'],
  ['e0_1', tube, ui => ui.unweld(), [16, 8], 'Those edges are already open'],
  [
    '',
    () => appendCage(primPlane(2, 2, 1, 1), primPlane(2, 2, 1, 1, [2.00001, 0, 0])),
    ui => ui.repair(),
    [6, 2],
    'Repaired — 2 duplicate or loose vertices removed',
  ],
  [
    '',
    aside,
    ui => ui.mirror('x', 4, true),
    [12, 10],
    'Mirrored and welded — edits on one side now mirror to the other',
  ],
  [
    '',
    aside,
    ui => ui.circularInternal('3', 'x'),
    [24, 18],
    'Circular symmetry on — edits repeat around X 3 times',
  ],
  ['', box, ui => ui.circularInternal(0), [8, 6], 'Circular symmetry on — edits repeat around Z 4 times'],
])('a tool is one step that can be undone: %#', (picks, cage, tool, size, message) => {
  const { ui, said } = editing(cage(), picks);
  tool(ui);
  expect([counts(ui.cage), said[0]]).toEqual([size, message]);
  // A box repeats every quarter turn already, so circularInternal(0) turns the symmetry on without
  // a step and leaves nothing to undo.
  if (ui.history.length) ui.undo();
  expect([ui.cage, ui.history]).toEqual([cage(), []]);
});

/** Places of the vertices of every face and crease, whatever their numbers. */
const figure = ({ verts, faces, creases }: FormCage, side = 1) =>
  [...faces, ...creases.map(edgeEnds)]
    .map(corners => corners.map(v => verts[v].map((c, k) => Math.round(1e3 * (k ? c : side * c))).join()))
    .map(corners => corners.sort().join(' '))
    .sort();
/**
 * It crosses x = 0, so mirror() turns the symmetry on without adding copies or taking an undo
 * step.
 */
const sheet = () => primPlane(40, 20, 4, 2);
const fourBoxes = () => mirrorCage(appendCage(aside(), primBox(2, 2, 2, 1, 1, 1, [5, 5, 9])));

test.each<Case<[]>>([
  ['f0', sheet, ui => ui.extrude(5)],
  ['f1', sheet, ui => ui.extrude(5)],
  ['f0', sheet, ui => ui.subdivideSel()],
  ['f0', sheet, ui => ui.erase()],
  ['e1_6', sheet, ui => ui.crease(true)],
  ['e1_6 e6_11', sheet, ui => ui.bevel(2)],
  ['e1_6', sheet, ui => ui.slide(0.3)],
  ['e0_1', sheet, ui => ui.insertEdge(0.3)],
  ['e0_5', sheet, ui => ui.insertEdge(0.3)],
  ['e0_1', box, ui => ui.insertEdge(0.3)],
  ['e0_1', sheet, ui => ui.insertPoint()],
  ['v0', sheet, ui => ui.smooth()],
  ['v0 v1', sheet, ui => ui.weld()],
  ['v0 v1 v5', sheet, ui => ui.makeFace()],
  ['f1 f6', fourBoxes, ui => ui.bridge()],
])('with mirror symmetry a tool works on both sides, in one step: %#', (picks, cage, tool) => {
  const { ui } = editing(cage(), picks);
  ui.mirror('x', 0, true);
  tool(ui);
  // The form starts as its own mirror image, so a tool that did nothing would pass the symmetry
  // check below.
  expect(figure(ui.cage)).not.toEqual(figure(cage()));
  expect([figure(ui.cage, -1), ui.history.length]).toEqual([figure(ui.cage), 1]);
});

test('with circular symmetry every sector is extruded', () => {
  const { ui } = editing(tube());
  ui.circularInternal(4);
  ui.select([{ kind: 'f', id: 0 }]);
  ui.extrude(5);
  // A quarter turn takes face 0 to every second one of the 8 sides. Each of the 4 extruded faces
  // adds 4 vertices and 4 faces: 16 + 16 and 8 + 16.
  expect(counts(ui.cage)).toEqual([32, 24]);
});

test('both ends of an open cylinder are filled, the right way round', () => {
  const { ui } = editing(tube());
  ui.fillHole();
  expect(ui.cage.faces.slice(8).map(face => face.length)).toEqual([8, 8]);
  expect(isClosed(ui.cage)).toBe(true);
  expectWatertight(ui.cage);
});

test('creases come and go, and a ring is selected from one edge', () => {
  const { ui } = editing({ ...box(), creases: ['4_7'] }, 'e0_4');
  ui.selectRing();
  ui.crease(true);
  ui.select([{ kind: 'f', id: 2 }]);
  ui.crease(false);
  // The ring adds four creases to 4_7. Uncreasing face 2 takes away those on its edges, 0_4 among
  // them, and leaves 4_7, which is not one of its edges.
  expect(ui.cage.creases).toEqual(['4_7', '2_6', '1_7']);
});

test('vertices snap to the nearest model edge', () => {
  const { ui } = editing(box(), 'e4_5', [
    [
      [-9, 0, 9],
      [0, 0, 9],
    ],
    [
      [0, 0, 99],
      [9, 0, 99],
    ],
  ]);
  ui.matchToModel();
  // Vertex 4, at x = -1, lands abreast on the first segment. Vertex 5, at x = 1, lies past its end
  // and stops at 0. The second segment is farther from both.
  expect(ui.cage.verts.slice(4, 6).join(' ')).toBe('-1,0,9 0,0,9');
});

test('no tool moves what is frozen', () => {
  const { ui, said } = editing(box(), 'f1');
  ui.freeze();
  ui.interpolate();
  ui.select([]);
  ui.smooth();
  ui.uniform();
  expect(ui.cage.verts.slice(4, 8)).toEqual(box().verts.slice(4));
  ui.select([{ kind: 'e', id: '0_4' }]);
  ui.unfreeze();
  ui.select([]);
  ui.unfreeze();
  // Edge 0_4 has one frozen end, vertex 4, so the first call frees 1. With nothing selected the
  // second frees the other 3.
  expect([said[0], said[2], ...said.slice(4)]).toEqual([
    'Froze 4 vertices',
    'Smoothed 4 vertices. Run it again for more.',
    'Unfroze 1 vertices',
    'Unfroze 3 vertices',
  ]);
});
