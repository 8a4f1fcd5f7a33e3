// The controls editor, one for the page: the sheet on show, the armed tool, the history and the run.
// What a kind of sheet does with them is in its row of the table of kinds.
import { drawBrowser } from '../../../app/document/hooks';
import { markChanged } from '../../../app/document/title';
import { setTabs } from '../../../app/shell/toolbar/toolbar';
import { A } from '../../../app/state';
import { nameOrNext } from '../../../base/names';
import {
  analyze,
  type ControlProject,
  type ControlSheet,
  cellKey,
  isLadder,
  type LadderDevice,
  type LadderAnalysis,
  newProject,
  newSheet,
  TYPES,
} from '../../../engine/controls';
import { type Cell, rowHeight, xOf, yOf } from '../../../engine/controls/drawing/grid';
import { type PlcSimSession, resetSession } from '../../../engine/controls/session';
import { Fbd } from '../../../engine/fbd';
import { watchParts } from '../../../engine/panel';
import { Sfc } from '../../../engine/sfc';
import { ask, toast } from '../../../ui/messages';
import { setStatus } from '../../../ui/status';
import { fbEditBlock, type LogicHost, sfEditStep } from '../logic';
import '../state';
import { History } from './history';
import { isLinked, on, tell } from './hooks';
import { KINDS, kindOf } from './kinds';
import { Run } from './simulator';
import { fitSheet, Surface } from './surface';

/** Of the tag window, and of the panel of a linked controller. */
const SIDE_WINDOW_WIDTH = 310;
const LIVE_HINT =
  'Simulator running. Click a pushbutton to press it (hold the mouse button), click a switch or overload to flip it. Stop to edit again.';

function toolHint(tool: string): string {
  if (tool === 'link')
    return 'Branch: click between two lines at a cell edge to add or remove a vertical wire (for parallel contacts like a seal-in).';
  if (tool === 'erase') return 'Erase: click a device or a branch wire to delete it.';
  const { name, kind } = TYPES[tool];
  return `${name}: click a spot on a line to place it${kind === 'out' ? ' (outputs go next to the right rail)' : ''}. Esc when done.`;
}

export class ControlsUI implements LogicHost {
  /** "select", "link", "erase" or an instruction type. */
  tool = 'select';
  /** The selected ladder cell. */
  sel: Cell | null = null;
  tagsOn = false;
  trendOn = false;
  /** References that pause the run when they change. */
  readonly breaks = new Set<string>();
  readonly history = new History(() => this.proj);
  readonly fbd: Fbd = new Fbd(this);
  readonly sfc: Sfc = new Sfc(this);
  readonly H: LogicHost['H'] = {
    toast,
    ask,
    editBlock: () => fbEditBlock(this),
    editStep: () => sfEditStep(this),
  };
  private run: Run | null = null;
  private made: Surface | null = null;
  private drawnSheet: string | null = null;
  private readonly derived = new Map<unknown, unknown>();
  private dropParts = (): void => undefined;

  // ---------- the project

  /** Undo replaces it: hold on to neither it nor its sheets. */
  get proj(): ControlProject {
    return (A.controls ??= newProject());
  }

  set proj(project: ControlProject) {
    this.history.replace(project);
  }

  get sheet(): ControlSheet {
    const { sheets } = this.proj;
    if (!sheets.length) sheets.push(newSheet());
    const sheet = sheets.find(({ id }) => id === A.ctSheet) ?? sheets[0];
    A.ctSheet = sheet.id;
    return sheet;
  }

  /** The device in the selected cell. */
  selected(): LadderDevice | undefined {
    const { sheet, sel } = this;
    return sel && isLadder(sheet) ? sheet.cells[cellKey(sel.r, sel.c)] : undefined;
  }

  /** What `of` makes of the project, worked out once between two edits. */
  cached<T>(of: (project: ControlProject) => T): T {
    if (!this.derived.has(of)) this.derived.set(of, of(this.proj));
    return this.derived.get(of) as T;
  }

  get analysis(): LadderAnalysis {
    return this.cached(analyze);
  }

  /** Once before every change of the project. */
  snap(): void {
    this.history.push();
    this.dropParts = watchParts(this.proj);
    this.changed();
  }

  /** After a change that takes no undo step of its own. */
  changed(): void {
    this.derived.clear();
    markChanged();
  }

  undo(): boolean {
    return this.history.undo() && this.restored();
  }

  redo(): boolean {
    return this.history.redo() && this.restored();
  }

  private restored(): true {
    this.deselect();
    this.changed();
    if (this.shown && this.sheet.id !== this.drawnSheet) this.fit();
    this.refresh();
    return true;
  }

  designChanged(): void {
    this.stopSim();
    this.history.clear();
    this.derived.clear();
    this.deselect();
    if (this.made) this.made.placed = false;
    tell(on.designChanged);
    if (this.shown) this.enter();
  }

  // ---------- the element and the view

  get surface(): Surface {
    return (this.made ??= new Surface(this));
  }

  get el(): HTMLElement {
    return this.surface.el;
  }

  get shown(): boolean {
    return !!this.made && !this.made.el.hidden;
  }

  /** A box over the sheet, made on first use. Pointer and wheel on it do not reach the sheet. */
  panel(id: string): HTMLElement {
    return (
      document.getElementById(id) ?? this.el.appendChild(Object.assign(document.createElement('div'), { id }))
    );
  }

  enter(): void {
    this.el.hidden = false;
    if (!this.surface.placed) this.fit();
    this.setTool(this.tool);
    drawBrowser();
  }

  exit(): void {
    this.stopSim();
    this.el.hidden = true;
    tell(on.left);
  }

  fit(): void {
    if (!this.shown) return;
    const { width, height } = this.el.getBoundingClientRect();
    if (!width) return;
    const kind = kindOf(this.sheet);
    const right = SIDE_WINDOW_WIDTH * (+this.tagsOn + +isLinked());
    const { surface } = this;
    Object.assign(surface.view, { width, height });
    fitSheet(surface.view, kind.size(this.sheet), right, kind.fitsWhole);
    surface.place(false);
    this.render();
  }

  toSheet(event: { clientX: number; clientY: number }): { x: number; y: number } {
    return this.surface.toSheet(event);
  }

  /** Shows a sheet, fitted, and marks it in the tree. The armed tool stays. */
  open(sheet: ControlSheet): void {
    A.ctSheet = sheet.id;
    this.deselect();
    this.fit();
    drawBrowser();
  }

  /** As `open`, with the plain tool; a text takes the focus. */
  show(sheet: ControlSheet): void {
    this.setTool('select');
    this.open(sheet);
    const text = sheet.kind === 'st' && this.el.querySelector<HTMLTextAreaElement>('#ctST textarea');
    if (!text) return;
    text.focus();
    text.setSelectionRange(text.value.length, text.value.length);
  }

  /** Selects a cell of the ladder on show, where the user can see it. */
  pointOut({ r, c }: Cell): void {
    this.sel = { r, c };
    if (this.shown) this.surface.reveal(xOf(c + 0.5), yOf(r, rowHeight(this.proj)));
  }

  /** Adds a sheet as one undo step, and shows it. */
  addSheet<Sheet extends ControlSheet>(sheet: Sheet, at = this.proj.sheets.length): Sheet {
    this.snap();
    sheet.name = nameOrNext(sheet.name, this.proj.sheets);
    this.proj.sheets.splice(at, 0, sheet);
    this.show(sheet);
    return sheet;
  }

  // ---------- drawing

  /** After an edit. */
  render(): void {
    this.dropParts();
    this.derived.clear();
    this.redraw();
  }

  /** The sheet and the tree. */
  refresh(): void {
    this.render();
    drawBrowser();
  }

  /** When the project is as it was, and only the run or a selection has changed. */
  redraw(): void {
    if (!this.shown) return;
    // What is drawn between two scans may be undone by the next one, back to the signature of the last.
    this.touchSim();
    const { sheet, el } = this;
    if (sheet.id !== this.drawnSheet) {
      this.drawnSheet = sheet.id;
      tell(on.letGo);
      this.disarm();
    }
    el.toggleAttribute('data-running', this.running);
    el.toggleAttribute('data-tags', this.tagsOn);
    el.toggleAttribute('data-trend', this.trendOn);
    this.surface.paper.draw(kindOf(sheet).svg(sheet, false));
    this.renderHover();
    tell(on.rendered);
  }

  /** Only the marks over the sheet. */
  renderHover(): void {
    this.surface.overlay.draw(kindOf(this.sheet).overlay?.(this.sheet) ?? '');
  }

  hint(text: string): void {
    if (this.made) this.made.hint.textContent = text;
  }

  // ---------- tools and keys

  setTool(tool: string): void {
    if (tool !== 'select') {
      this.stopSim();
      this.sel = null;
    }
    this.tool = tool;
    if (!this.shown) return;
    this.disarm();
    this.redraw();
    setTabs('model');
  }

  /** Puts away the tools that kinds have of their own; cursor and hint are then those of the sheet. */
  private disarm(): void {
    for (const kind of KINDS.values()) kind.disarm?.();
    const { hint, liveHint = LIVE_HINT } = kindOf(this.sheet);
    const armed = this.tool !== 'select' && isLadder(this.sheet);
    this.el.style.cursor = armed ? 'crosshair' : 'default';
    this.hint(armed ? toolHint(this.tool) : this.running ? liveHint : hint);
  }

  private deselect(): void {
    this.sel = null;
    for (const kind of KINDS.values()) kind.deselect?.();
  }

  /** True when the key was used. */
  onKey(event: KeyboardEvent): boolean {
    const kind = kindOf(this.sheet);
    if (kind.key?.(event, this.sheet)) return true;
    if (kind.onlyOwnKeys) return false;
    if (event.key === 'Escape' && this.running) this.stopSim();
    else if (event.key === 'f' || event.key === 'F6') this.fit();
    else return false;
    return true;
  }

  // ---------- the run

  get sim(): PlcSimSession | null {
    return this.run?.sim ?? null;
  }

  get running(): boolean {
    return !!this.run;
  }

  startSim(): void {
    if (this.run) return;
    this.deselect();
    this.run = new Run(this);
    this.run.tick();
    this.simChanged();
  }

  stopSim(): void {
    if (!this.run) return;
    tell(on.letGo);
    this.run.end();
    this.run = null;
    this.simChanged();
  }

  private simChanged(): void {
    tell(on.simChanged);
    this.setTool('select');
    setStatus(this.run ? 'PLC simulator running' : 'Ready');
    drawBrowser();
  }

  pauseSim(paused = !this.sim?.paused): void {
    if (!this.sim) return;
    this.sim.paused = paused;
    if (!paused) Object.assign(this.sim, { why: '', prev: null });
  }

  stepSim(): void {
    this.pauseSim(false);
    this.run?.scanOnce(50);
    this.pauseSim(true);
    this.touchSim();
  }

  setSimSpeed(speed: number): void {
    if (this.sim) this.sim.speed = speed;
  }

  resetSim(): void {
    if (!this.sim) return;
    tell(on.letGo);
    resetSession(this.sim);
    tell(on.simChanged);
    this.touchSim();
  }

  /** A tick ahead of its time, so that the program sees a press however short it is. */
  tickNow(): void {
    this.run?.tick();
  }

  /** The next tick redraws, whether or not a tag has changed. */
  touchSim(): void {
    if (this.run) this.run.signature = null;
  }
}

export const ui = new ControlsUI();
