// The editor of schematic and board without its window: history, selection, the armed tool and its gesture.
import { hook } from '../../../base/hook';
import { UndoStack } from '../../../base/undo-stack';
import type { Vec2 } from '../../../base/vec';
import { counted, listInWords } from '../../../base/words';
import { boardExtent, schematicExtent } from '../../../engine/elec/extents';
import { SCHEMATIC_GRID, snapPoint } from '../../../engine/elec/geometry';
import { brdHit, type ElecHit, schHit } from '../../../engine/elec/hits';
import { joinedNets } from '../../../engine/elec/nets';
import { syncBoard } from '../../../engine/elec/sync';
import type {
  BoardPart,
  ElecIssue,
  ElectronicsDocument,
  Schematic,
  SchematicPart,
  Side,
} from '../../../engine/elec/types';
import { SheetView } from '../../../ui/sheet-view';
import { hintOf, type Mode, type Tool } from './tools';

/** How much must be drawn anew; each includes those after it. */
export type Stale = 'drawing' | 'view' | 'overlay';

export interface ElecHooks {
  document(): ElectronicsDocument;
  /** The document is no longer what was saved. */
  changed(): void;
  /** The selection or the armed tool is another. */
  stateChanged(): void;
  draw(stale: Stale): void;
  toast(message: string, kind?: 'err'): void;
  ask(
    label: string,
    initial?: string,
    problem?: (text: string) => string | undefined,
  ): Promise<string | null>;
  partProps(part: SchematicPart): void;
}

export interface Drag {
  item: { x: number; y: number };
  /** The snapped point of the press, and where the item was then. */
  start: Vec2;
  orig: Vec2;
  /** Of a schematic part, with the sheet at the press. */
  part?: { id: string; from: Schematic };
  moved: boolean;
}

export interface Route {
  pts: Vec2[];
  net: string;
  layer: Side;
  bend: number;
  w: number;
  /** The route as it was before its last undo step. */
  before: Route | null;
}

/** How the add tool places; null leaves the device's own. */
interface Ghost {
  rot: number;
  mirror: boolean;
  value: string | null;
  fp: string | null;
}
const plainGhost = (): Ghost => ({ rot: 0, mirror: false, value: null, fp: null });

/** Shows the tab where a step was made: nothing is taken back out of sight. */
export const showSheet = hook((_mode: Mode): void => undefined);

export class ElecUI {
  mode: Mode = 'sch';
  tool: Tool = 'select';
  readonly view = new SheetView({ up: true, zoom: [0.3, 200], fit: [0.5, 60] }, { x: 300, y: 300, k: 6 });
  /** Pixels at the left that the tree lies over. */
  covered = 0;
  sel: ElecHit | null = null;
  hover: ElecHit | null = null;
  /** Where the pointer last was, not snapped. */
  cursor: Vec2 | null = null;
  hint = '';
  issues: ElecIssue[] = [];
  layer: Side = 'top';
  addDev: string | null = null;
  ghost = plainGhost();
  wireBend = 0;

  /** The corners of the wire being drawn, or the first point of a measurement. */
  clicks: Vec2[] = [];
  drag: Drag | null = null;
  route: Route | null = null;
  /** The corners of a pour or outline. */
  poly: Vec2[] | null = null;
  /** A command that takes the next press for itself. */
  nextPress: ((p: Vec2) => void) | null = null;

  readonly steps = new UndoStack<string>({
    take: () => JSON.stringify({ sch: this.sch, brd: this.brd, mode: this.mode }),
    restore: text => this.restore(text),
    limit: 100,
  });

  constructor(readonly hooks: ElecHooks) {}

  get doc() {
    return this.hooks.document();
  }
  get sch() {
    return this.doc.sch;
  }
  get brd() {
    return this.doc.brd;
  }

  render(stale: Stale = 'drawing'): void {
    this.hooks.draw(stale);
  }

  // ---------- history

  /** Before every change. */
  snapshot(): void {
    this.steps.push();
  }

  /** After every change. */
  changed(): void {
    if (this.mode === 'sch') this.updateBoard();
    this.hooks.changed();
    this.render();
  }

  /** Copper goes with its net, which may be drawn anew a moment later. */
  private updateBoard(): void {
    const before = this.brd.traces.map(({ id, net }) => ({ id, net }));
    syncBoard(this.sch, this.brd);
    const left = new Set(this.brd.traces.map(({ id }) => id));
    const gone = before.filter(({ id }) => !left.has(id));
    const nets = listInWords([...new Set(gone.flatMap(({ net }) => net ?? []))]);
    if (gone.length)
      this.hooks.toast(
        `${counted(gone.length, 'trace')} of ${nets} went from the board with the net (Ctrl+Z takes it back)`,
      );
  }

  /** Tells of nets that an edit has made one, which may not have been meant. False when there are none. */
  sayJoined(before: Schematic): boolean {
    const [joined] = joinedNets(before, this.sch);
    if (joined) this.hooks.toast(`${joined.join(' and ')} are one net now (Ctrl+Z takes it back)`);
    return !!joined;
  }

  /** One undo step. */
  edit(change: () => void): void {
    this.snapshot();
    change();
    this.changed();
  }

  /** A wire or route under way goes back by the same step, so that it goes on from what is still there. */
  undo(): boolean {
    const { route, clicks, tool, mode } = this;
    if (!this.steps.undo()) return false;
    if (mode !== this.mode) return true;
    if (tool === 'wire') this.clicks = clicks.slice(0, -1);
    if (route?.before) this.setRoute(route.before);
    return true;
  }

  redo(): boolean {
    return this.steps.redo();
  }

  private restore(text: string): void {
    const { sch, brd, mode } = JSON.parse(text) as ElectronicsDocument & { mode: Mode };
    // Which layers are shown is no part of an undo step.
    Object.assign(this.doc, { sch, brd: { ...brd, layers: this.brd.layers } });
    this.letGo();
    this.hooks.changed();
    if (mode !== this.mode) showSheet(mode);
    this.render();
  }

  /** Forgets whatever points into records that are no longer the document's. */
  letGo(): void {
    this.sel = this.hover = this.drag = null;
    this.clicks = [];
    if (this.route) this.setRoute(null);
  }

  // ---------- modes and tools

  setMode(mode: Mode): void {
    this.mode = mode;
    this.issues = [];
    this.letGo();
    this.setTool('select');
  }

  setTool(tool: Tool, device: string | null = null): void {
    this.tool = tool;
    this.clicks = [];
    this.route = this.poly = this.nextPress = null;
    if (tool === 'add') {
      this.addDev = device ?? this.addDev;
      this.ghost = plainGhost();
    }
    this.setHint(hintOf(tool, this.mode, this.layer));
    this.hooks.stateChanged();
  }

  setHint(text: string): void {
    this.hint = text;
    this.render('overlay');
  }

  setRoute(route: Route | null): void {
    this.route = route;
    if (!route) return void this.setHint(hintOf(this.tool, this.mode, this.layer));
    const { net, layer } = route;
    if (layer !== this.layer) this.render();
    this.layer = layer;
    this.setHint(
      `Routing ${net} on ${layer.toUpperCase()} — click to add corners, finish on a ${net} pad. Space = change layer.`,
    );
  }

  // ---------- what is pointed at

  snapPt(p: Vec2): Vec2 {
    return snapPoint(p, this.mode === 'sch' ? SCHEMATIC_GRID : this.brd.grid);
  }

  hitAt(p: Vec2): ElecHit | null {
    return this.mode === 'sch'
      ? schHit(this.sch, p, this.view.k)
      : brdHit(this.brd, p, this.view.k, this.layer);
  }

  select(hit: ElecHit | null): void {
    this.sel = hit;
    this.hooks.stateChanged();
    this.render();
  }

  /** On the board, the part of the same reference. */
  schematicPart(hit: ElecHit | null): SchematicPart | undefined {
    const key = this.mode === 'sch' ? 'id' : 'ref';
    return hit?.kind === 'part' ? this.sch.parts.find(part => part[key] === hit.id) : undefined;
  }

  boardPart(hit: ElecHit | null): BoardPart | undefined {
    return hit?.kind === 'part' ? this.brd.parts.find(part => part.ref === hit.id) : undefined;
  }

  fit(): void {
    const extent = this.mode === 'sch' ? schematicExtent(this.sch) : boardExtent(this.brd);
    this.view.fit(extent, { left: this.covered + 20, right: 20, top: 30, bottom: 90 });
    this.render('view');
  }
}
