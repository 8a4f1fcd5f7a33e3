// The drafting board: one flat drawing per design, drawn from a command line. Here it joins the window.
import { addDiagnostics } from '../../app/diagnostics';
import { addCommands } from '../../app/commands/table';
import { orSay } from '../../app/document/say';
import { markChanged } from '../../app/document/title';
import { A } from '../../app/state';
import type { Editor } from '../../app/workspace/types';
import { blankDraft } from '../../engine/draft/document';
import { setTextMeasurer } from '../../engine/draft/text';
import { toast } from '../../ui/messages';
import { DraftUI } from './command-line';
import { COMMANDS } from './commands/table';
import './drafting.css';
import { TYPED_ENTRIES } from './entries';
import { TIPS } from './tips';
import {
  draftBytes,
  draftNew,
  draftOpen,
  draftOpenData,
  draftSave,
  draftToSketch,
  draftWrite,
  onBoard,
} from './files';
import { onKey } from './keys';
import { draftLayers, draftRows, OPEN_ROWS } from './layer-windows';
import { canvasMeasurer } from './painter';
import { draftProps, showList } from './properties';
import { servicesOf } from './services';
import './state';
import { Surface } from './surface';

/** Made when the board is first shown. */
let surface: Surface | null = null;
/**
 * False until the current design's drawing has been brought into view once. After that, coming
 * back to the board keeps the user's own view.
 */
let fitted = false;

const ui: DraftUI = new DraftUI(
  {
    // An empty drawing in the design's units is made at the first request and stored, so later
    // calls get the same object.
    document: () => (A.draft ??= blankDraft(A.units)),
    params: () => A.params,
    changed: markChanged,
    // A redraw can be asked for before the board was ever shown, and is then simply dropped.
    draw: full => surface?.draw(full),
    toast,
    editText: (...what) => surface!.editText(...what),
    list: showList,
    layers: () => draftLayers(ui),
    properties: ents => draftProps(ui, ents),
    openFile: () => void orSay(draftOpen(ui)),
    saveFile: format => draftSave(ui, format),
    toSketch: () => draftToSketch(ui),
    newDrawing: () => void draftNew(ui),
  },
  COMMANDS,
);

// Without a page there is no canvas to measure text with, so the module can still be loaded there.
if (globalThis.document) setTextMeasurer(canvasMeasurer());
Object.assign(globalThis, { __DRAFT: ui });
addDiagnostics({
  draft: () => ({
    ui,
    open: draftOpenData,
    bytes: draftBytes,
    write: draftWrite,
    props: draftProps,
    layers: draftLayers,
  }),
});

/**
 * `onBoard` comes first because showing the board is what creates `surface`. The typed word must
 * name an entry of the command table, as the result of the lookup is not checked.
 */
function draftCmd(typed: string): void {
  if (!onBoard()) return;
  surface!.focus();
  void ui.run(ui.commandNamed(typed)!);
}

const RUNS: Record<string, () => unknown> = {
  ...Object.fromEntries(Object.entries(TYPED_ENTRIES).map(([id, [, typed]]) => [id, () => draftCmd(typed)])),
  // Unlike the drawing commands, this does nothing in another workspace and does not switch to the
  // board.
  df_zoomext: () => A.workspace === 'drafting' && ui.zoomExtents(),
  df_new: ui.hooks.newDrawing,
  df_open: ui.hooks.openFile,
  df_save: () => onBoard() && draftSave(ui, 'dwg'),
  df_dxf: () => draftSave(ui, 'dxf'),
  df_pdf: () => draftSave(ui, 'pdf'),
  df_svg: () => draftSave(ui, 'svg'),
  df_tosketch: ui.hooks.toSketch,
};
addCommands(Object.fromEntries(Object.entries(RUNS).map(([id, run]) => [id, { run, tip: TIPS[id] }])));

/**
 * Kept as one function because removing a listener needs the same reference, and the same capture
 * flag, that added it.
 */
const keys = (event: KeyboardEvent) => onKey(ui, surface!, event);

const TIP =
  '2D Drafting — type a command (L line, C circle, TR trim, DLI dimension…) or use the ribbon. Enter repeats the last command, Esc cancels.';

/**
 * The order matters: the root must be visible before it can be measured, and the size must be
 * known before the drawing is fitted to it. Calling this while the board is already shown is
 * harmless for the keys, since adding the same listener twice has no effect.
 */
function enter(): void {
  if (!surface) toast(TIP);
  surface ??= new Surface(ui);
  surface.root.hidden = false;
  addEventListener('keydown', keys, true);
  surface.resize();
  surface.focus();
  if (!fitted) ui.zoomExtents();
  fitted = true;
}

export const editor: Editor = {
  enter,
  exit() {
    // A command still waiting for input is ended before the board disappears.
    ui.cancel();
    surface!.root.hidden = true;
    removeEventListener('keydown', keys, true);
  },
  designChanged() {
    ui.reset();
    // The new drawing needs a fit of its own. If the board is not showing, that waits until it is
    // next entered.
    fitted = false;
    if (A.workspace === 'drafting') enter();
  },
  hidesModel: () => true,
  fit() {
    ui.zoomExtents();
    return true;
  },
  tree() {
    if (!fitted) for (const key of OPEN_ROWS) A.expand.add(key);
    return draftRows(ui);
  },
  undo: {
    undo: () => void ui.run('UNDO'),
    redo: () => void ui.run('REDO'),
    // A pending change counts as one more step back: three steps in the history and one pending
    // make four.
    steps: () => [ui.hist.length + Number(ui.pending), ui.fut.length],
  },
  unsaved: () => ui.pending,
  services: servicesOf(ui),
};
