// Texts, balloons, symbols, tables and pictures.
import { orSay } from '../../../app/document/say';
import { counted } from '../../../base/words';
import { notePrims } from '../../../engine/drawing/compose/notes';
import { COLORS } from '../../../engine/drawing/compose/pen';
import { bodyAt } from '../../../engine/drawing/picking';
import { firstFreeLetter } from '../../../engine/drawing/record';
import { bendLabels } from '../../../engine/drawing/tables';
import type { DrawingNote, NoteContent } from '../../../engine/drawing/types';
import { ask, toast } from '../../../ui/messages';
import type { Click, Clicks, DrawingUI, Tool } from '../board';
import { pickPicture } from '../pictures';
import { fcfDialog } from '../windows';
import { type OnView, onView, sketched, until, whenAnswered } from './steps';

/** Shows the note at the pointer, and answers it where the click puts it. */
function* placing<T extends NoteContent>(ui: DrawingUI, content: T, hint?: string, from?: OnView) {
  const noteAt = ({ q: [x, y] }: Click) => ({ ...content, view: from?.view.id, at: from?.at, x, y });
  const preview = (click: Click) =>
    sketched(COLORS.sel, pen => notePrims(ui.sheet, { id: '', ...noteAt(click) } as DrawingNote, pen, pen));
  return yield* until({ hint, preview }, noteAt);
}

/** What it points at, then where it goes. */
function* pointing<T extends NoteContent>(ui: DrawingUI, content: T, wrong: string, hint: string) {
  return yield* placing(ui, content, hint, yield* onView(ui, wrong));
}

const text = (hint: string, question: string): Tool => ({
  hint,
  *run(ui) {
    const [x, y] = (yield {}).q;
    whenAnswered(
      ui,
      ask(question),
      answer => answer && ui.addNotes({ kind: 'text', x, y, text: answer, size: 3.5 }),
    );
  },
});

function* leader(ui: DrawingUI): Clicks {
  const from = yield* onView(ui, 'Click the point the leader points at (on a view)', { snap: true });
  const note = yield* placing(ui, { kind: 'leader', size: 3.5 }, undefined, from);
  whenAnswered(ui, ask('Leader text'), answer => answer && ui.addNotes({ ...note, text: answer }));
}

function* balloon(ui: DrawingUI): Clicks {
  const from = yield* onView(ui, 'Click the part the balloon points at (on a view)');
  const part = bodyAt(ui.sheet, from.view, from.p)?.key;
  const n = (part && ui.itemOf(part)) || ui.d.notes.filter(note => note.kind === 'balloon').length + 1;
  if (!part)
    toast(
      `No part lies under the arrow, so the balloon has the next number, ${n} — for a part's own number, press Esc and B, and click the part itself`,
    );
  ui.addNotes(yield* placing(ui, { kind: 'balloon', part, n, r: 4 }, 'Click to place the balloon', from));
}

const datumLetters = ({ d }: DrawingUI) =>
  d.notes.flatMap(note => (note.kind === 'datum' && note.letter) || []);

function* datum(ui: DrawingUI): Clicks {
  const content = { kind: 'datum', letter: firstFreeLetter(datumLetters(ui)) } as const;
  const wrong = 'Click the datum feature (an edge of a view)';
  ui.addNotes(yield* pointing(ui, content, wrong, 'Click to place the datum identifier'));
}

function* surface(ui: DrawingUI): Clicks {
  const wrong = 'Click the surface (an edge of a view)';
  const note = yield* pointing(
    ui,
    { kind: 'surface', machined: true },
    wrong,
    'Click to place the surface texture symbol',
  );
  const question = 'Roughness (e.g. Ra 3.2) — leave empty for the plain symbol';
  whenAnswered(ui, ask(question, 'Ra 3.2'), answer => ui.addNotes({ ...note, text: answer }));
}

function* weld(ui: DrawingUI): Clicks {
  const wrong = 'Click the joint to weld (an edge of a view)';
  ui.addNotes(yield* pointing(ui, ui.weldOpts, wrong, 'Click to place the weld symbol'));
}

function* controlFrame(ui: DrawingUI): Clicks {
  const wrong = 'Click the toleranced feature (on a view)';
  const note = yield* pointing(ui, { kind: 'fcf' }, wrong, 'Click to place the feature control frame');
  fcfDialog(datumLetters(ui), ui.d.units, frame => ui.addNotes({ ...note, ...frame }));
}

const symbol = (hint: string, content: NoteContent, question: string, usual: string): Tool => ({
  hint,
  *run(ui) {
    const note = yield* pointing(
      ui,
      content,
      'Click the edge or face on a view',
      'Click to place the symbol',
    );
    whenAnswered(ui, ask(question, usual), answer => ui.addNotes({ ...note, text: answer.trim() }));
  },
});

function* table(ui: DrawingUI): Clicks {
  ui.addNotes(yield* placing(ui, { kind: 'table', ...ui.table }));
}

/** Millimetres. */
const PICTURE_WIDTH = 40;

function* image(ui: DrawingUI): Clicks {
  const [x, y] = (yield {}).q;
  whenAnswered(ui, orSay(pickPicture()), picture => {
    const [w, h] = [PICTURE_WIDTH, (PICTURE_WIDTH * picture.ph) / picture.pw];
    ui.addNotes({ kind: 'image', x: x - w / 2, y: y - h / 2, w, h, ...picture });
    ui.setTool('select');
    toast('Image placed — drag it to move; right-click it to change its width');
  });
}

function* bendIdentifier(ui: DrawingUI): Clicks {
  const labels = yield* until({}, ({ q }) => {
    const view = ui.sheet.viewAt(q);
    if (view?.dir !== 'flat') return 'Click a Flat Pattern view (Base View › Orientation › Flat Pattern)';
    const found = bendLabels(ui.sheet, view);
    return found.length ? found : 'That flat pattern has no bends';
  });
  ui.addNotes(...labels);
  toast(`Labelled ${counted(labels.length, 'bend')}`);
}

export const NOTE_TOOLS: Record<string, Tool> = {
  text: text('Click where the text goes.', 'Text'),
  note: text('Click where the note goes.', 'Note text'),
  leader: { hint: 'Click the point the leader points at, then where the text goes.', run: leader },
  balloon: { hint: '', run: balloon },
  datum: { hint: '', run: datum },
  surface: { hint: '', run: surface },
  fcf: { hint: '', run: controlFrame },
  weld: { hint: '', run: weld },
  table: { hint: '', once: true, run: table },
  edgesym: symbol(
    'Click the edge on a view, then where the edge symbol goes.',
    { kind: 'edge' },
    'Edge size: a minus for material removed (a chamfer or round, e.g. -0.3), a plus for a burr allowed (e.g. +0.2)',
    '-0.3',
  ),
  taper: symbol(
    'Click the tapered feature on a view, then where the symbol goes.',
    { kind: 'taper' },
    'Taper, as a ratio (e.g. 1:10)',
    '1:10',
  ),
  slope: symbol(
    'Click the sloped face on a view, then where the symbol goes.',
    { kind: 'taper', style: 'slope' },
    'Slope, as a ratio (e.g. 1:20)',
    '1:20',
  ),
  image: { hint: 'Click where the picture goes.', run: image },
  bendid: { hint: 'Click a Flat Pattern view to label its bends.', once: true, run: bendIdentifier },
};
