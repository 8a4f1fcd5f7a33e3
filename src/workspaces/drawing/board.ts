// The drawing that is being worked on: its selection, its tool and its own undo steps. Nothing here touches
// the page; the surface shows it.
import { UndoStack } from '../../base/undo-stack';
import type { Vec2 } from '../../base/vec';
import { type DrawnBody, DrawingEngine } from '../../engine/drawing/lines/engine';
import type { FlatResult } from '../../engine/drawing/lines/flat';
import { followModel } from '../../engine/drawing/follow/follow';
import { numbered, type Part, partsText } from '../../engine/drawing/parts';
import { newId } from '../../engine/drawing/record';
import { Sheet, type SnapPoint } from '../../engine/drawing/sheet';
import type {
  Drawing,
  DrawingDimension,
  DrawingView,
  MarkShape,
  Measure,
  NoteContent,
  SheetPrimitive,
  Weld,
} from '../../engine/drawing/types';
import { type BaseOptions, removeView } from '../../engine/drawing/views';
import { SheetView } from '../../ui/sheet-view';

export interface BoardHost {
  bodies(d: Drawing): DrawnBody[];
  /** What a new view leaves out for good. */
  hidden(d: Drawing): string[];
  flat(): FlatResult | null;
  parts(): Part[];
  /** With its heading. */
  table(of: 'holes' | 'bends', sheet: Sheet): string[][];
  /** The drawing was edited. */
  changed(): void;
  /** With `all` false, only what follows the pointer. */
  draw(all: boolean): void;
  toolChanged(): void;
}

export interface Click {
  q: Vec2;
  snap: SnapPoint | null;
}

export interface Preview {
  view?: DrawingView;
  prims?: SheetPrimitive[];
}

/** What a tool waits for. */
export interface Step {
  /** In place of the tool's own. */
  hint?: string;
  /** To the points of any view, or of this one. */
  snap?: true | DrawingView;
  preview?(at: Click): Preview | undefined;
}

/** A tool is written as the sequence of its clicks. */
export type Clicks<T = void> = Generator<Step, T, Click>;

export interface Tool {
  hint: string;
  /** It gives way to the select tool when it is through; others begin again. */
  once?: boolean;
  run?(ui: DrawingUI): Clicks;
}

const STEPS = 100;
// In pixels of the screen.
const SNAP = 4;
const PICK = 3;

export class DrawingUI {
  readonly engine: DrawingEngine;
  /** Of the drawing that is shown, or was shown last. */
  sheet!: Sheet;
  shown = false;
  /** The id of a view, dimension, note or mark. */
  sel: string | null = null;
  tool = 'select';
  step: Step = {};
  /** Of the paper, in millimetres from its upper left corner. */
  readonly view = new SheetView({ zoom: [0.2, 40], fit: [0.2, Infinity] }, { x: 40, y: 40, k: 2 });
  mouseQ: Vec2 | null = null;
  /** It waits for the click that places it, also while another tool is taken up. */
  pendingDim: DrawingDimension | null = null;
  /** Of the Drawing View dialog: the view that it edits, or the one that it would add. */
  editingView: DrawingView | null = null;
  pendingBase: BaseOptions = {};
  weldOpts: Weld = { kind: 'weld', wtype: 'fillet', side: 'arrow', size: '6' };
  table: Pick<NoteContent & { kind: 'table' }, 'cells' | 'shows'> = {};
  private clicks?: Clicks;
  /** The drawing as it was after the last step. */
  private lastSnap = '';
  private readonly history = new UndoStack<string>({
    take: () => this.lastSnap,
    restore: text => this.restore(text),
    limit: STEPS,
  });

  constructor(
    private readonly host: BoardHost,
    private readonly tools: Record<string, Tool>,
  ) {
    this.engine = new DrawingEngine(host.flat);
  }

  get d(): Drawing {
    return this.sheet.d;
  }

  get hint(): string {
    return this.step.hint ?? this.tools[this.tool].hint;
  }

  /** The drawing that is worked on from now on, whether it is seen or not. */
  take(d: Drawing): void {
    if (this.sheet?.d === d) return;
    this.sheet = new Sheet(d, this.engine);
    this.history.clear();
    this.lastSnap = JSON.stringify(d);
    this.sel = null;
  }

  show(d: Drawing): void {
    this.take(d);
    this.shown = true;
    this.pendingDim = null;
    this.readModel();
    this.setTool('select');
    this.host.draw(true);
  }

  // ---------- the model

  /** True when it has changed. Quick: nothing is worked out yet. */
  readModel(): boolean {
    return this.engine.setModel(this.host.bodies(this.d), this.d.views.length);
  }

  /** Brings the annotations up to the model. That is nothing the user did, and so no step. */
  catchUp(): void {
    const unedited = JSON.stringify(this.d) === this.lastSnap;
    this.readModel();
    this.follow();
    if (unedited) this.lastSnap = JSON.stringify(this.d);
  }

  private follow(): void {
    followModel(this.sheet);
    for (const note of this.d.notes)
      if (note.shows === 'parts') note.text = partsText(this.d, this.host.parts());
      else if (note.kind === 'table' && (note.shows === 'holes' || note.shows === 'bends'))
        note.cells = this.host.table(note.shows, this.sheet);
  }

  /** What the parts list calls a body. */
  itemOf(key: string): number | undefined {
    return numbered(this.d, this.host.parts()).find(part => part.key === key)?.items[0];
  }

  // ---------- editing

  /** One undo step. */
  edit(change: (d: Drawing) => unknown): void {
    this.catchUp();
    change(this.d);
    this.commit();
  }

  /** Makes one step of all that was changed since the last: by a drag, or while a dialog was open. */
  commit(): void {
    if (JSON.stringify(this.d) !== this.lastSnap) {
      this.follow();
      this.history.push();
      this.lastSnap = JSON.stringify(this.d);
      this.host.changed();
    }
    this.host.draw(true);
  }

  /** Takes back all that was changed since the last step. */
  rollBack(): void {
    this.restore(this.lastSnap);
  }

  private restore(text: string): void {
    for (const key of Object.keys(this.d)) Reflect.deleteProperty(this.d, key);
    Object.assign(this.d, JSON.parse(text));
    this.lastSnap = text;
    this.host.draw(true);
  }

  /** False when there is no step that way. */
  travel(way: 'undo' | 'redo'): boolean {
    if (!this.history[way]()) return false;
    this.startAfresh();
    this.host.changed();
    return true;
  }

  steps(): [back: number, forth: number] {
    return this.history.steps();
  }

  /** What the tool has collected may belong to a view that is gone. */
  private startAfresh(): void {
    this.sel = this.pendingDim = null;
    this.setTool(this.tool);
  }

  /** As a copy: its points may be those of a projection, which is shared. */
  private add<T extends object>(list: 'views' | 'dims' | 'notes' | 'marks', records: T[]): string {
    const copies = records.map(record => ({ id: newId(), ...JSON.parse(JSON.stringify(record)) }));
    this.edit(d => d[list].push(...copies));
    return copies[0]?.id;
  }

  /** A view that is placed now: what is hidden stays out of it for good. */
  placed(view: DrawingView): DrawingView {
    const without = view.kind === 'base' ? this.host.hidden(this.d) : [];
    if (!without.length) return view;
    return { ...view, without, origin: this.sheet.centreOf({ ...view, without, origin: undefined }) };
  }

  addView(view: DrawingView): string {
    return this.add('views', [this.placed(view)]);
  }

  addDimensions(view: DrawingView, ...dims: Measure[]): string {
    return this.add(
      'dims',
      dims.map(dim => ({ ...dim, view: view.id })),
    );
  }

  addMark(view: DrawingView, mark: MarkShape): void {
    this.add('marks', [{ ...mark, view: view.id }]);
  }

  addNotes(...notes: (NoteContent & { x: number; y: number; view?: string; at?: Vec2 })[]): string {
    return this.add('notes', notes);
  }

  select(id: string | null): void {
    this.sel = id;
    this.host.draw(true);
  }

  deleteSelected(): void {
    const { sel } = this;
    if (!sel) return;
    const stays = ({ id }: { id: string }) => id !== sel;
    const view = this.sheet.view(sel);
    this.edit(d => {
      if (view) removeView(d, view);
      Object.assign(d, {
        dims: d.dims.filter(stays),
        notes: d.notes.filter(stays),
        marks: d.marks.filter(stays),
      });
    });
    this.startAfresh();
  }

  // ---------- tools

  /** With `clicks` the tool goes on from there, as when a menu has chosen its view. */
  setTool(name: string, clicks = this.tools[name].run?.(this)): void {
    this.tool = name;
    this.clicks = clicks;
    this.step = clicks?.next().value ?? {};
    this.host.toolChanged();
    this.host.draw(false);
  }

  /** In millimetres: how near a line has to be to be clicked. */
  get reach(): number {
    return PICK / this.view.k;
  }

  pointAt(q: Vec2, snap = this.step.snap): Click {
    return {
      q,
      snap: snap ? this.sheet.snapAt(q, SNAP / this.view.k, snap === true ? undefined : [snap]) : null,
    };
  }

  toolClick(q: Vec2): void {
    const { clicks } = this;
    const next = clicks?.next(this.pointAt(q));
    if (!next || clicks !== this.clicks) return;
    if (next.done) this.setTool(this.tools[this.tool].once ? 'select' : this.tool);
    else this.step = next.value;
    this.host.draw(false);
  }

  /** Ends the tool, or else the selection. */
  escape(): void {
    if (this.tool === 'select' && !this.pendingDim) this.select(null);
    this.pendingDim = null;
    this.setTool('select');
  }
}
