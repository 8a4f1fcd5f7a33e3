// Editing an operator screen with pointer and keys. While the simulator runs, the same events work it.
import { clamp } from '../../../base/numbers';
import { newId } from '../blank';
import { ARROWS, DOUBLE_PRESS_MS, doublePresses, type Key, type Pointer } from '../sheet-host';
import type { HmiSheet } from '../types';
import { PANEL, screenPieces, selectionSVG } from './drawing';
import { Operator, type OperatorAction, type ScreenHost } from './operator';
import { liveView, OFFLINE, type ScreenView } from './view';
import { type HmiWidget, newWidget, onGrid, SMALLEST, WIDGETS, type WidgetType } from './widgets';
import { onPanel } from './screen';

export const SCREEN_LIVE_HINT =
  'The screen is live: press the buttons, drag the sliders, click a number entry to type a value.';
const EDIT_HINT =
  'Click a widget to select it, drag to move, drag its orange corner to resize, double-click for its tag and settings. Delete removes it. Press Run to use the screen.';

export interface ScreenHooks {
  editWidget(): void;
  operated(action: OperatorAction): void;
}

/** `dx` and `dy` lead from the pointer to the corner that it holds. */
interface Drag {
  mode: 'move' | 'size';
  dx: number;
  dy: number;
  moved: boolean;
}

const between = (value: number, low: number, high: number) => value >= low && value <= high;

export class Hmi {
  sel: string | null = null;
  /** The kind armed for placing. */
  tool: WidgetType | null = null;
  readonly operator: Operator;
  private drag: Drag | null = null;
  private wentAt = -Infinity;
  private readonly isSecondPress = doublePresses();

  constructor(
    private readonly ui: ScreenHost,
    private readonly hooks: ScreenHooks,
  ) {
    this.operator = new Operator(ui, hooks.operated);
  }

  get sheet(): HmiSheet {
    return this.ui.sheet as HmiSheet;
  }

  selected(): HmiWidget | undefined {
    return this.sheet.widgets.find(({ id }) => id === this.sel);
  }

  at(x: number, y: number): HmiWidget | undefined {
    return this.sheet.widgets.findLast(w => between(x - w.x, 0, w.w) && between(y - w.y, 0, w.h));
  }

  view(): ScreenView {
    return this.ui.sim ? liveView(this.ui.sim, this.operator.pressed) : OFFLINE;
  }

  svg(sheet: HmiSheet, print = false): string[] {
    return screenPieces(sheet, print ? OFFLINE : this.view(), { print });
  }

  overlay(): string {
    const widget = !this.ui.sim && this.selected();
    return widget ? selectionSVG(widget) : '';
  }

  setTool(type: WidgetType | null): void {
    this.tool = type;
    this.ui.el.style.cursor = type ? 'crosshair' : 'default';
    if (type) this.ui.hint(`${WIDGETS[type].name}: click on the screen to place it. Esc when done.`);
    else this.ui.hint(this.ui.sim ? SCREEN_LIVE_HINT : EDIT_HINT);
  }

  private local(e: Pointer): [number, number] {
    const { x, y } = this.ui.toSheet(e);
    return [x - PANEL.x, y - PANEL.y];
  }

  private select(widget?: HmiWidget): void {
    this.sel = widget?.id ?? null;
    this.ui.render();
  }

  private append(widget: HmiWidget): void {
    this.ui.snap();
    this.sheet.widgets.push(widget);
    this.sel = widget.id;
    this.ui.refresh();
  }

  private place(type: WidgetType, x: number, y: number): void {
    const [{ sheet }, kind] = [this, WIDGETS[type]];
    if (!between(x, 0, sheet.w) || !between(y, 0, sheet.h)) return;
    const corner = onPanel(sheet, kind, onGrid(x - kind.w / 2), onGrid(y - kind.h / 2));
    this.append({ ...newWidget(type, 0, 0), ...corner });
  }

  private grab(e: Pointer, mode: Drag['mode'], dx: number, dy: number): void {
    this.drag = { mode, dx, dy, moved: false };
    this.ui.el.setPointerCapture(e.pointerId);
  }

  down(e: Pointer): void {
    const [x, y] = this.local(e);
    const [hit, chosen] = [this.at(x, y), this.selected()];
    if (this.ui.sim) {
      // The second half of a double click on a go-to button would press whatever the next screen has there.
      if (hit?.type === 'nav') this.wentAt = e.timeStamp;
      else if (e.timeStamp - this.wentAt < DOUBLE_PRESS_MS) return;
      if (hit && this.operator.press(hit, x)) this.ui.el.setPointerCapture(e.pointerId);
    } else if (this.tool) this.place(this.tool, x, y);
    else if (chosen && between(x - chosen.x - chosen.w, -4, 10) && between(y - chosen.y - chosen.h, -4, 10))
      this.grab(e, 'size', chosen.w - x, chosen.h - y);
    else {
      this.select(hit);
      if (this.isSecondPress(this.sel, e.timeStamp)) this.hooks.editWidget();
      else if (hit) this.grab(e, 'move', hit.x - x, hit.y - y);
    }
  }

  move(e: Pointer): void {
    const [[x, y], widget, { drag, sheet }] = [this.local(e), this.selected(), this];
    this.operator.drag(x);
    if (!drag || !widget) return;
    const [across, down] = [onGrid(x + drag.dx), onGrid(y + drag.dy)];
    const change =
      drag.mode === 'move'
        ? onPanel(sheet, widget, across, down)
        : {
            w: clamp(across, SMALLEST.w, sheet.w - widget.x),
            h: clamp(down, SMALLEST.h, sheet.h - widget.y),
          };
    if (this.change(widget, change, !drag.moved)) drag.moved = true;
  }

  /** False when the widget is like that already: a hand that shakes during a click makes no undo step. */
  private change(widget: HmiWidget, to: Partial<HmiWidget>, undoStep = true): boolean {
    if (Object.entries(to).every(([key, value]) => widget[key as keyof HmiWidget] === value)) return false;
    if (undoStep) this.ui.snap();
    Object.assign(widget, to);
    this.ui.render();
    return true;
  }

  /** The pointer was lifted, or is lost. */
  up(): void {
    this.drag = null;
    this.operator.release();
  }

  private escape(): boolean {
    if (this.ui.sim) this.ui.stopSim();
    else if (this.tool) this.setTool(null);
    else if (this.sel) this.select();
    else return false;
    return true;
  }

  private remove(widget: HmiWidget): void {
    this.ui.snap();
    this.sheet.widgets = this.sheet.widgets.filter(other => other !== widget);
    this.sel = null;
    this.ui.refresh();
  }

  /** True when the key was used. */
  key(e: Key): boolean {
    if (e.key === 'Escape') return this.escape();
    const [widget, arrow] = [this.selected(), ARROWS.get(e.key)];
    if (this.ui.sim || !widget) return false;
    const shifted = (dx: number, dy: number) => onPanel(this.sheet, widget, widget.x + dx, widget.y + dy);
    const step = e.shiftKey ? 20 : 5;
    if (e.key === 'Delete' || e.key === 'Backspace') this.remove(widget);
    else if (e.key === 'Enter') this.hooks.editWidget();
    else if (e.key.toLowerCase() === 'd' && (e.ctrlKey || e.metaKey))
      this.append({ ...widget, id: newId('w'), ...shifted(15, 15) });
    else if (arrow) this.change(widget, shifted(arrow[0] * step, arrow[1] * step));
    else return false;
    return true;
  }
}
