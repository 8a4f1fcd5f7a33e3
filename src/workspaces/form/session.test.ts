/*
 * Runs a form session through its public methods on small cages and compares what is picked,
 * selected, drawn or kept for undo. `editing` gives each test a session `ui`, and some tests also
 * read `said`, the messages it has shown. The view has its origin at pixel 0, 0 and about ten
 * pixels to a unit, so pixel positions can be worked out from the cage. Picked elements are
 * written as kind and id in one word, such as `f3` or `e4_5`. These ids depend on the order in
 * which the primitives number their vertices and faces.
 */
import { expect, test } from 'vitest';
import { add } from '../../base/vec';
import { appendCage, bevelEdges, extrudeFaces, primBox, primPlane } from '../../engine/form';
import { editing } from './form-ui.test-kit';
import { formSelText } from './selection';

/** Vertices every 100 pixels, from -100 to 100; number 4 is at the origin. */
const grid = () => primPlane(20, 20, 2, 2);
/**
 * A button is held, because `onMove` forgets the press when `buttons` is 0.
 */
const at = (clientX: number, clientY: number, ctrlKey = false) => ({
  clientX,
  clientY,
  ctrlKey,
  shiftKey: false,
  buttons: 1,
});

// The first three rows bracket the reach of a pick: (7.9, 1) is just under 8 pixels from vertex 4
// and takes it, 9 pixels is too far and leaves the edge, and 7 pixels beside the edge already
// gives the face. A filter of one kind never falls back on another, so `v` finds nothing at the
// middle of an edge.
test.each([
  ['auto', 7.9, 1, 'v4'],
  ['auto', 9, 0, 'e4_5'],
  ['auto', 50, 7, 'f3'],
  ['auto', 150, 0, undefined],
  ['f', -1, 1, 'f2'],
  ['e', 1, 0.5, 'e4_5'],
  ['v', 50, 0, undefined],
] as const)('filter %s at %d, %d picks %s', (filter, x, y, picked) => {
  const { ui } = editing(grid());
  ui.filter = filter;
  const hit = ui.pick(x, y);
  expect(hit ? hit.kind + hit.id : undefined).toBe(picked);
});

test('the nearest face is picked, on the cage or on the surface', () => {
  const cage = primBox(20, 20, 20, 3, 3, 1);
  const { ui } = editing(cage);
  expect(ui.pick(-66, 66)).toMatchObject({ kind: 'f', id: 5, d: 979 });
  // A pit: the smooth surface lies above its floor.
  ui.enter(extrudeFaces(cage, [9], -15));
  expect(ui.pick(5, 3)).toMatchObject({ kind: 'f', id: 9 });
  // The pit floor is at 20 - 15 = 5. The smooth surface above it has to be hit at a smaller
  // distance than the floor itself.
  expect(ui.pick(5, 3)!.d).toBeLessThan(994);
});

// The lid comes first in the joined cage with 4 vertices and 1 face. The grid's numbers shift by
// that much: its vertex 4 becomes `v8`, and its edge `4_5` becomes `e8_9`. Only the smooth display
// lets the lid hide them.
test.each([
  ['auto', 'smooth', 0, 0, 'f0'],
  ['auto', 'frame', 50, 0, 'e8_9'],
  ['e', 'smooth', 50, 0, undefined],
  ['e', 'frame', 50, 0, 'e8_9'],
  ['v', 'box', 0, 0, 'v8'],
] as const)('under a lid, filter %s in %s display at %d, %d picks %s', (filter, display, x, y, picked) => {
  const { ui } = editing(appendCage(primPlane(90, 90, 1, 1, [0, 0, 5]), grid()));
  ui.filter = filter;
  ui.setDisplay(display);
  const hit = ui.pick(x, y);
  expect(hit ? hit.kind + hit.id : undefined).toBe(picked);
});

test('of vertices in line the nearer is picked, and one under the surface of a pit too', () => {
  const { ui } = editing(extrudeFaces(primBox(30, 30, 20, 3, 3, 1), [9], -15));
  const heightAt = (x: number, y: number) => ui.cage.verts[ui.pick(x, y)!.id as number][2];
  // A top and a bottom corner of the box share this pixel, at heights 20 and 0.
  expect(heightAt(150, 150)).toBe(20);
  for (const v of ui.cage.faces[9]) ui.cage.verts[v] = [ui.cage.verts[v][0] / 2, ui.cage.verts[v][1] / 2, 5];
  ui.render();
  expect(heightAt(25, 25)).toBe(5);
});

test('clicks select, Control toggles, and a drag does neither', () => {
  const { ui } = editing(grid());
  // `slip` is how far the hand moves between press and release. The default of 4 pixels still
  // counts as a click, and 5 makes a drag.
  const click = (x: number, y: number, ctrl = false, slip = 4) => {
    ui.onDown(at(x, y, ctrl));
    ui.onMove(at(x + slip, y));
    ui.onUp(at(x + slip, y));
    return formSelText(ui.sel);
  };
  expect(click(50, 50)).toBe('1 face');
  expect(click(0, 0, true, 5)).toBe('1 face');
  expect(click(0, 0, true)).toBe('1 face, 1 vertex');
  expect(click(100, 0, true)).toBe('1 face, 2 vertices');
  expect(click(50, 50, true)).toBe('2 vertices');
  // With Control held, a click beside the form keeps the selection; the next one, without it,
  // clears it.
  expect(click(500, 0, true)).toBe('2 vertices');
  expect(click(500, 0)).toBe('Nothing selected — click the form');
});

// Each extrusion adds 4 side faces to the grid's 4. The 61st step pushes out the oldest text, the
// bare grid, so undo ends at 8 faces and its last call only gives the message. One redo then leads
// to 12.
test('sixty steps can be undone, and a new one ends redo', () => {
  const { ui, said } = editing(grid(), 'f0');
  for (let i = 0; i < 61; i++) ui.extrude(1);
  for (let i = 0; i < 61; i++) ui.undo();
  expect([ui.cage.faces.length, said]).toEqual([8, ['Nothing to undo']]);
  ui.redo();
  expect(ui.cage.faces.length).toBe(12);
  ui.smooth();
  expect(ui.future).toEqual([]);
});

test('with mirror symmetry the twin follows, and the move is one step', () => {
  const { ui } = editing(primPlane(20, 10, 2, 1), 'v5');
  ui.mirror('x', 0, true);
  ui.beginPreview();
  // Each preview starts from the base, so the vertex at x = 10 ends at 12, not at 19, and its twin
  // at -12.
  for (const dx of [7, 2]) ui.applyTransform(p => add(p, [dx, 0, 0]));
  ui.keepMoves();
  ui.endPreview();
  expect([ui.cage.verts.slice(3).join(' '), ui.history.length]).toEqual(['-12,5,0 0,5,0 12,5,0', 1]);
});

test('frozen vertices stay, which is said once', () => {
  const { ui, said } = editing({ ...grid(), frozen: [4] }, 'v4');
  ui.beginPreview();
  for (const dz of [1, 2]) ui.applyTransform(p => add(p, [0, 0, dz]));
  // Both previews run within the quiet time, so the second adds no message.
  expect([ui.cage.verts, said.length]).toEqual([grid().verts, 1]);
});

test('what only a preview has cannot be picked', () => {
  const { ui } = editing(grid());
  ui.beginPreview(true);
  ui.preview(cage => bevelEdges(cage, ['3_4', '4_5'], 3));
  // The bevel replaces this edge in the preview, but the session was told to pick from the base,
  // where it still exists.
  expect(ui.pick(50, 0)).toMatchObject({ id: '4_5' });
  ui.endPreview();
  ui.beginPreview();
  // `push` returns the new length, so one less is the index of the added vertex. The face gets
  // index 4, which the base with its 4 faces does not have, and the pick is refused.
  ui.preview(cage => cage.faces.push([2, 8, cage.verts.push([50, 0, 0]) - 1]));
  expect(ui.pick(200, 0)).toBeNull();
});

test.each([
  ['smooth', ['Mesh']],
  ['frame', ['Mesh', 'LineSegments', 'LineSegments', 'Points']],
] as const)('%s display', (mode, drawn) => {
  const { ui } = editing(grid());
  ui.setDisplay(mode);
  expect(ui.group.children.map(child => child.type)).toEqual(drawn);
});
