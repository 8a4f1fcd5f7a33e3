/*
 * Checks the Text dialog from the click that places a text to the entity and constraint that OK
 * leaves in the sketch. The tests write into the values of the open command and click in the
 * sketch, in either order. What has been picked so far is read through newText, which has to be
 * empty again once the dialog is gone.
 */
import { afterEach, expect, test } from 'vitest';
import { closeCommand } from '../../../app/commands';
import { idleTroubles } from '../../../app/commands/dialog/idle.test-kit';
import { typeNumber } from '../../../app/commands/dialog/numbers';
import { A } from '../../../app/state';
import type { SketchEntity } from '../../../engine/sketchcore';
import { notes } from '../../../ui/messages';
import { click, openSketch } from '../open-sketch.test-kit';
import { newText } from './text';
import '../tools';

// The command and the notes outlive a test. The notes are emptied in place, because the imported
// array is the one that messages go into.
afterEach(() => {
  closeCommand(false);
  notes.splice(0);
});

/**
 * Its end b at (10, 5) is where several tests click, so that the text snaps to it.
 */
const bar: SketchEntity = { id: 'a', t: 'line', a: [0, 5], b: [10, 5] };
function start() {
  const s = openSketch([structuredClone(bar)]);
  s.setTool('sktext');
  return { s, values: A.cmd!.values };
}

// A size of 0 gives the usual height of 10, and 90 degrees are stored as half of pi. The text and
// its constraint go away together with a single undo.
test('a text hangs on the point where it was placed, as one undo step', () => {
  const { s, values } = start();
  Object.assign(values, { text: 'Lid', size: 0, angle: 90, bold: true });
  click(s, [10, 5]);
  closeCommand(true);
  const [, text] = s.ents;
  expect(text).toMatchObject({
    t: 'text',
    text: 'Lid',
    size: 10,
    angle: Math.PI / 2,
    bold: true,
    p: [10, 5],
  });
  expect(s.cons.map(({ t, refs }) => [t, refs])).toEqual([
    [
      'coincident',
      [
        { e: text.id, k: 'p' },
        { e: 'a', k: 'b' },
      ],
    ],
  ]);
  expect([s.tool, s.skDialog, newText().start, A.cmd]).toEqual(['select', null, null, null]);
  s.undo();
  expect([s.ents.length, s.cons.length]).toEqual([1, 0]);
});

test('a finished sketch takes the text that was placed, and names one that was not', () => {
  const { s, values } = start();
  values.text = 'Lid';
  s.skDialog!.finish();
  expect([s.ents.length, notes]).toEqual([
    1,
    ['The text “Lid” was left out of the sketch. It had no place yet'],
  ]);
  // The first finish only reported the missing place and left the dialog open, so a click can
  // still supply it and the second finish adds the text.
  click(s, [10, 5]);
  s.skDialog!.finish();
  expect(s.ents[1]).toMatchObject({ text: 'Lid' });
});

test('a text on a curve takes the curve under the next click, but no point or other text', () => {
  const { s, values } = start();
  s.ents.push({ id: 'p', t: 'point', p: [3, -5] });
  Object.assign(values, { ttype: 'path', text: 'Lid' });
  // The point is turned down as a path, and the pick stays empty instead of falling back to
  // something nearby.
  click(s, [3, -5]);
  expect(newText().path).toBeNull();
  click(s, [3, 5]);
  expect(idleTroubles(A.cmd!)).toEqual([]);
  // Typing 30 first shows that the 10 expected below comes from clearing the field, not from a
  // default that was never touched.
  typeNumber(A.cmd!, 'size', '30');
  typeNumber(A.cmd!, 'size', ''); // the usual height
  closeCommand(true);
  expect(s.ents[2]).toMatchObject({ path: 'a', p: [0, 0], size: 10, pathPts: [bar.a, bar.b] });
});

test('OK says what is missing and stays open', () => {
  const { s, values } = start();
  const ok = () => {
    closeCommand(true);
    return notes.at(-1);
  };
  // The text is trimmed before the check, so blanks and line breaks alone count as nothing typed.
  values.text = ' \n';
  expect(ok()).toBe('Type the text first');
  values.text = 'Lid';
  expect(ok()).toBe('Click where the text goes');
  values.ttype = 'path';
  expect(ok()).toBe('Click the curve the text should follow');
  // Three refused OKs add no curve and no undo step, and the dialog is still there.
  expect([s.ents.length, s.hist.length, s.skDialog?.tool]).toEqual([1, 0, 'sktext']);
});

test('what a text was to hang on may be undone before it is there', () => {
  const { s, values } = start();
  s.push();
  s.ents.push({ id: 'b', t: 'line', a: [-9, -9], b: [-5, -9] });
  values.text = 'Lid';
  click(s, [-5, -9]);
  // Undo removes line b but not the click that snapped to its end. The text is still made at that
  // place, without the constraint that would name a missing curve.
  s.undo();
  closeCommand(true);
  expect([s.ents.map(e => e.t), s.cons]).toEqual([['line', 'text'], []]);
});

test.each([
  ['another tool', 'line', (s: ReturnType<typeof openSketch>) => s.setTool('line')],
  ['Escape', 'select', s => s.escape()],
  ['Cancel', 'select', () => closeCommand(false)],
] as [string, string, (s: ReturnType<typeof openSketch>) => void][])(
  '%s drops the text',
  (_, tool, leave) => {
    const { s, values } = start();
    values.text = 'Lid';
    click(s, [2, 2]);
    // Choosing the tool again must not start over: the values object is still the same one.
    s.setTool('sktext');
    expect(A.cmd?.values).toBe(values);
    leave(s);
    expect([s.tool, s.ents.length, s.skDialog, newText().start, A.cmd]).toEqual([tool, 1, null, null, null]);
  },
);
