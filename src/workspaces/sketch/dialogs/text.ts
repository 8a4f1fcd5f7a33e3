// The dialog of the Text tool. Where the text goes is clicked in the view, before or after it is typed.
import { dialogPanel } from '../../../app/commands/dialog/dialog';
import type { Command, DialogField, Option, Values } from '../../../app/commands/types';
import { A } from '../../../app/state';
import { toRadians } from '../../../base/numbers';
import {
  missingSigns,
  missingSignsWords,
  nid,
  polyOf,
  refreshTextPaths,
  type SketchEntity,
  type TextEntity,
} from '../../../engine/sketchcore';
import { drawPointer } from '../display/pointer';
import { ref, snapTies } from '../shapes';
import type { Sketch, SketchEditor } from '../sketch-editor';
import { addShape } from '../tools/place';
import type { SnapResult } from '../types';
import { openToolDialog, type ToolDialog, toolDialog } from './open';

/**
 * Serves as the default, as the value of an emptied field and as the replacement for a size of 0.
 */
const HEIGHT = 10;

/** What the dialog holds of a text that is not there yet. */
interface NewText {
  /** Where it starts. */
  start: SnapResult | null;
  /** The curve that it follows. */
  path: string | null;
  /** As it would be made now. */
  made: TextEntity | null;
}
/**
 * A new object each time, since the picks are written into it and must not leak into the next
 * text.
 */
const nothing = (): NewText => ({ start: null, path: null, made: null });
/**
 * One draft for the whole module. Closing the dialog replaces the object, so call newText again
 * rather than hold on to its result.
 */
let draft = nothing();
export const newText = (): Readonly<NewText> => draft;

const defaults = (): Values => ({
  ttype: 'text',
  text: '',
  size: HEIGHT,
  font: 'DejaVu Sans',
  bold: false,
  italic: false,
  underline: false,
  angle: 0,
  mirror: false,
  flipv: false,
});

const followsCurve = (values: Values): boolean => values.ttype === 'path';
const standsFree = (values: Values): boolean => !followsCurve(values);

/** A text on a curve is neither underlined nor mirrored. */
const forFree = (idle: string, options: Option[]) => (cmd: Command) =>
  options.map((option): Option => {
    // The fourth entry gives the reason why the option does nothing. Its value is left as it is,
    // so it counts again when the type goes back to a free text.
    const [key, caption, tip] = option;
    return followsCurve(cmd.values) && key === idle ? [key, caption, tip, 'no effect on a curve'] : option;
  });

/**
 * Also decides whether the notice is shown: empty words hide it.
 */
const boxes = ({ text, font, bold }: Values): string =>
  missingSignsWords(missingSigns(text, font, bold), 'in the solid');

const fields = (): DialogField[] => [
  {
    key: 'ttype',
    label: 'Type',
    type: 'icons',
    options: [
      ['text', 'sktext', 'Text'],
      ['path', 'spline', 'Text On Path'],
    ],
  },
  {
    key: 'path',
    label: 'Path',
    type: 'sel',
    hint: 'Click the curve the text follows',
    // Counts through pathOf, so a curve that an undo removed shows as not picked, although the
    // draft still holds its id.
    count: () => (pathOf(A.sketcher) ? 1 : 0),
    when: followsCurve,
  },
  {
    key: 'pos',
    label: 'Position',
    type: 'sel',
    hint: 'Click where the text starts',
    count: () => (draft.start ? 1 : 0),
    when: standsFree,
  },
  { key: 'text', label: 'Text', type: 'textarea' },
  { key: 'boxes', type: 'info', text: ({ values }) => boxes(values), when: values => !!boxes(values) },
  { key: 'size', label: 'Height', type: 'number', otherwise: HEIGHT },
  {
    key: 'font',
    label: 'Font',
    type: 'select',
    options: ['DejaVu Sans', 'DejaVu Serif', 'DejaVu Sans Mono'].map(name => [name, name]),
  },
  {
    key: 'style',
    label: 'Text Style',
    type: 'toggles',
    options: forFree('underline', [
      ['bold', 'B', 'Bold'],
      ['italic', 'I', 'Italic'],
      ['underline', 'U', 'Underline'],
    ]),
  },
  { key: 'angle', label: 'Angle', type: 'number', unit: 'deg', otherwise: 0, idle: followsCurve },
  {
    key: 'flip',
    label: 'Flip',
    type: 'toggles',
    options: forFree('mirror', [
      ['mirror', '⇄', 'Horizontal Flip'],
      ['flipv', '⇅', 'Vertical Flip'],
    ]),
  },
];

/** The picked curve, unless an undo has taken it away. */
const pathOf = (s: Sketch): SketchEntity | undefined => (draft.path ? s.E(draft.path) : undefined);

/** Null until the place that its kind needs is picked. */
function textOf(s: Sketch, values: Values): TextEntity | null {
  const { text, size, font, bold, italic, underline, angle, mirror, flipv } = values;
  const path = followsCurve(values) ? pathOf(s) : undefined;
  // A text on a curve gets its place from the curve, so [0, 0] merely fills p. Without a curve
  // this is undefined, just as for a free text that has no start, and both end in null.
  const p = followsCurve(values) ? path && [0, 0] : draft.start?.p;
  if (!p) return null;
  // Each call makes a new id, so the text that OK adds is not the one last previewed. Anything
  // that refers to the text must use the id of the same call.
  const made: TextEntity = {
    id: nid(),
    t: 'text',
    p: [p[0], p[1]],
    text,
    size: size || HEIGHT,
    font,
    bold,
    italic,
    underline,
    mirror,
    flipv,
    angle: toRadians(angle),
  };
  // The text is not in the sketch yet, so it is handed over together with its curve. This fills in
  // the points it follows: for a line from (0, 5) to (10, 5), those two ends.
  if (path) {
    made.path = path.id;
    refreshTextPaths([made, path]);
  }
  return made;
}

/**
 * The words are checked before the place, and the first thing missing is returned, which keeps the
 * dialog open. Up to addShape the sketch is not touched, so a refusal leaves no trace in it.
 */
function accept(s: SketchEditor, values: Values): string | undefined {
  if (!values.text.trim()) return 'Type the text first';
  const made = textOf(s, values);
  if (!made)
    return followsCurve(values) ? 'Click the curve the text should follow' : 'Click where the text goes';
  // Only a free text hangs on what its start snapped to; one on a curve gets no ties.
  const ties = made.path || !draft.start ? [] : snapTies(draft.start, ref(made, 'p'));
  // The origin 'O' and the new text are let through by name, because the sketch would not find the
  // text before it is added. A tie to a curve that was undone after the click is dropped, while
  // the text itself is still made.
  const isThere = ({ e }: { e: string }) => e === 'O' || e === made.id || !!s.E(e);
  addShape(s, { ents: [made], cons: ties.filter(({ refs }) => refs.every(isThere)) });
  s.analyze();
}

const dialog: ToolDialog = {
  defaults,
  fields,
  accept,
  // Blanks alone are no loss, so finishing a sketch says nothing about them.
  entry: ({ text }) => (text.trim() ? `The text “${text.trim()}”` : ''),
  lacks: 'It had no place yet',
  // The text is built anew after every change, and is null as long as its place is missing.
  preview(s, values) {
    draft.made = textOf(s, values);
    drawPointer(s);
  },
  clear() {
    draft = nothing();
  },
};
export const textDialog = toolDialog(dialog);

export function openTextDialog(s: SketchEditor): void {
  // The answer depends on the values at the moment of asking, so switching the type in the open
  // dialog switches between picking a curve and placing a start.
  openToolDialog(s, 'sktext', dialog, values => (followsCurve(values) ? id => pickPath(s, id) : undefined));
}

function pickPath(s: SketchEditor, id: string | null): void {
  const e = id && s.E(id);
  // A refused pick leaves an earlier path as it was. Texts are excluded by type, and anything that
  // yields fewer than two points has no course to follow.
  if (!e || e.t === 'text' || polyOf(e).length < 2) return;
  draft.path = id;
  picked(s);
}

export function startText(s: SketchEditor, click: SnapResult): void {
  // A later click moves the start and keeps what was typed, since the dialog is opened only if
  // there is none.
  draft.start = click;
  if (!s.skDialog) openTextDialog(s);
  picked(s);
}

/** What comes next is the text: it wants the focus, which the click took away, and no mark on it. */
function picked(s: SketchEditor): void {
  s.cur = null;
  s.skDialog?.refresh();
  // The focus is set last, so that drawing the dialog again cannot take it away.
  dialogPanel()?.querySelector('textarea')?.focus({ preventScroll: true });
}
