// Editing a diagram with pointer and keys, and operating it while it runs. The workspace feeds the events.
import { clamp } from '../../base/numbers';
import { readNumber } from '../../base/typed-number';
import { readValue, valueProblem } from '../controls/ladder/operands';
import { newId } from '../controls/blank';
import { COLOURS } from '../controls/sheet-drawing';
import { ARROWS, doublePresses, type Key, type Pointer, type SheetHost } from '../controls/sheet-host';
import { getBit, getNum, isNumberRef, setNum, writeBool } from '../controls/tags/access';
import { typedName } from '../controls/tags/names';
import type { FbdBlock, FbdSheet, FbdWire } from '../controls/types';
import { BLOCKS, blockType, constText, insOf, namesTag, newBlock, onGrid, pinNumber } from './blocks';
import { checkFBD, fbdTags } from './check';
import { fbdSVG } from './drawing';
import { H, OX, OY, type Point, pinIn, pinOut, sizeOf, W, wireCorners, wireEnds, wirePath } from './geometry';

/**
 * Refers to the block object itself rather than its id, so two pins are compared by identity.
 */
export interface BlockPin {
  block: FbdBlock;
  side: 'i' | 'o';
  pin: number;
}

const LIVE_HINT =
  'The diagram is live: green wires are on. Click a Tag in block to switch it or give it a number.';
const EDIT_HINT =
  'Drag from a pin to another pin to wire them. Drag a block to move it, double-click for its tag and settings, click a wire and press Delete to remove it.';

const pointOf = ({ block, side, pin }: BlockPin) => (side === 'i' ? pinIn : pinOut)(block, pin);

/**
 * Limits the top left corner so that the whole box stays inside the area. A block 90 wide can go
 * no further right than x = 910.
 */
function inArea(block: FbdBlock, x: number, y: number): { x: number; y: number } {
  const { w, h } = sizeOf(block);
  return { x: clamp(x, 0, W - w), y: clamp(y, 0, H - h) };
}

/**
 * Turns pointer and key events into changes of the host's sheet. A press starts a drag or a wire,
 * moves update it, and the release ends it. Whatever changes the diagram calls ui.snap() first,
 * since the undo step has to hold the state before the change. While ui.sim is set the diagram is
 * not edited: a press operates a tag, and Escape is the one key that acts.
 */
export class Fbd {
  ui: SheetHost;
  sel: string | null = null;
  selWire: string | null = null;
  /** The block type armed for placing. */
  tool: string | null = null;
  /**
   * dx and dy are where the pointer took hold inside the block, so the block does not jump under
   * it. moved tells whether this drag has made its undo step.
   */
  drag: { id: string; dx: number; dy: number; moved: boolean } | null = null;
  /** The wire being drawn. */
  rubber: { from: BlockPin; to: Point } | null = null;
  private isSecondPress = doublePresses();

  constructor(ui: SheetHost) {
    this.ui = ui;
  }

  /**
   * Read from the host at each use, so a sheet the host has swapped is picked up at once.
   */
  get sheet(): FbdSheet {
    return this.ui.sheet as FbdSheet;
  }

  local(e: Pointer): Point {
    const { x, y } = this.ui.toSheet(e);
    return [x - OX, y - OY];
  }

  selected(): FbdBlock | undefined {
    return this.sheet.blocks.find(block => block.id === this.sel);
  }

  /**
   * Later blocks are drawn over earlier ones, so the search runs from the end to find the one on
   * top.
   */
  blockAt(x: number, y: number): FbdBlock | undefined {
    return this.sheet.blocks.findLast(
      b => x >= b.x && y >= b.y && x <= b.x + sizeOf(b).w && y <= b.y + sizeOf(b).h,
    );
  }

  /**
   * Pins on one side lie 18 units apart, so with a reach of less than 9 a point cannot hit two
   * neighbours. Where blocks overlap, the earlier block in the sheet wins.
   */
  pinAt(x: number, y: number): BlockPin | undefined {
    return this.sheet.blocks
      .flatMap(block => [
        ...insOf(block).map((_, pin): BlockPin => ({ block, side: 'i', pin })),
        ...blockType(block).outs.map((_, pin): BlockPin => ({ block, side: 'o', pin })),
      ])
      .find(pin => Math.hypot(pointOf(pin)[0] - x, pointOf(pin)[1] - y) < 9);
  }

  /**
   * Wire segments run straight across or straight down, so a segment's bounding box widened by 5
   * units is the strip around it. Each corner is tested with the one before it, which is why the
   * first is skipped.
   */
  wireAt(x: number, y: number): FbdWire | undefined {
    const near = (v: number, a: number, b: number) => v >= Math.min(a, b) - 5 && v <= Math.max(a, b) + 5;
    const hit = (p: Point, k: number, all: Point[]) =>
      k > 0 && near(x, p[0], all[k - 1][0]) && near(y, p[1], all[k - 1][1]);
    return wireEnds(this.sheet).find(({ ends }) => wireCorners(...ends).some(hit))?.wire;
  }

  /**
   * A print leaves out selection, live values and problems. While running, problems are left out
   * too and the live colours take their place.
   */
  svg(sheet: FbdSheet, print = false): string {
    const st = this.ui.sim?.st;
    return fbdSVG(
      sheet,
      print ? { print } : { st, sel: this.sel, selWire: this.selWire, problems: st ? [] : checkFBD(sheet) },
    );
  }

  /**
   * The wire being drawn, as a separate piece of SVG. It lies outside the group that fbdSVG
   * shifts, so it applies the margins itself.
   */
  overlay(): string {
    if (!this.rubber) return '';
    const { from, to } = this.rubber;
    // wirePath expects the output end first. When the wire was started at an input, the pointer
    // stands in for the output.
    const path = from.side === 'o' ? wirePath(...pointOf(from), ...to) : wirePath(...to, ...pointOf(from));
    return `<path transform="translate(${OX} ${OY})" d="${path}" fill="none" stroke="${COLOURS.orange}" stroke-width="2" stroke-dasharray="6 4"/>`;
  }

  /**
   * type must be a key of BLOCKS. The tool stays armed after a block is placed, so several can be
   * placed in a row; passing null disarms it.
   */
  setTool(type: string | null): void {
    this.tool = type;
    this.ui.el.style.cursor = type ? 'crosshair' : 'default';
    if (type)
      this.ui.hint(
        `${BLOCKS[type].name}: click on the sheet to place it. ${BLOCKS[type].help} Esc when done.`,
      );
    else this.ui.hint(this.ui.sim ? LIVE_HINT : EDIT_HINT);
  }

  /**
   * Sets both fields together, so a block and a wire are not left selected by turns; without
   * arguments it clears them.
   */
  private select(block?: FbdBlock, wire?: FbdWire): void {
    this.sel = block?.id ?? null;
    this.selWire = wire?.id ?? null;
    this.ui.render();
  }

  /**
   * Centres the block on the click, with a throwaway block to measure it. An AND of 90 by 62
   * placed at (445, 131) gets its corner at (400, 100). The dialog opens last, when the new block
   * is already selected.
   */
  private place(type: string, x: number, y: number): void {
    if (x < 0 || y < 0 || x > W || y > H) return;
    const probe = newBlock(type, 0, 0);
    const corner = inArea(probe, x - sizeOf(probe).w / 2, y - sizeOf(probe).h / 2);
    this.append(newBlock(type, corner.x, corner.y));
    if (namesTag(probe)) this.ui.H.editBlock();
  }

  private append(block: FbdBlock): void {
    this.ui.snap();
    this.sheet.blocks.push(block);
    this.select(block);
    this.ui.refresh();
  }

  /**
   * The order of the cases matters. An armed tool places even on top of a block, and pins come
   * before blocks because they lie on the box's edge, where blockAt finds the block as well.
   */
  down(e: Pointer): void {
    const [x, y] = this.local(e);
    const [block, pin] = [this.blockAt(x, y), this.pinAt(x, y)];
    if (this.ui.sim) {
      if (block?.type === 'in' && block.tag) void this.operate(block);
    } else if (this.tool) this.place(this.tool, x, y);
    else if (pin) {
      this.rubber = { from: pin, to: [x, y] };
      this.ui.el.setPointerCapture(e.pointerId);
      this.ui.render();
    } else {
      this.select(block, block ? undefined : this.wireAt(x, y));
      // Must follow the selection, since the press is counted against the block now selected. A
      // second press opens the dialog and starts no drag.
      if (this.isSecondPress(this.sel, e.timeStamp)) this.ui.H.editBlock();
      else if (block) {
        this.drag = { id: block.id, dx: x - block.x, dy: y - block.y, moved: false };
        this.ui.el.setPointerCapture(e.pointerId);
      }
    }
  }

  move(e: Pointer): void {
    const { drag, rubber } = this;
    if (this.ui.sim || !(drag || rubber)) return;
    const [x, y] = this.local(e);
    const block = this.sheet.blocks.find(({ id }) => id === drag?.id);
    if (rubber) rubber.to = [x, y];
    else if (drag && block) {
      // Snaps to the grid first and limits afterwards, so a block can rest against the border even
      // where that is off the grid.
      const corner = inArea(block, onGrid(x - drag.dx), onGrid(y - drag.dy));
      // A hand that shakes during a click makes no undo step.
      if (corner.x === block.x && corner.y === block.y) return;
      if (!drag.moved) this.ui.snap();
      drag.moved = true;
      Object.assign(block, corner);
    }
    this.ui.render();
  }

  up(e: Pointer): void {
    const from = this.rubber?.from;
    // Cleared before the check for a running program, so a gesture that was under way when it
    // started leaves nothing behind.
    this.rubber = this.drag = null;
    if (this.ui.sim || !from) return;
    const to = this.pinAt(...this.local(e));
    // Letting go on the pin where the wire began counts as a change of mind: no wire and no
    // message.
    if (to && !(to.block === from.block && to.side === from.side && to.pin === from.pin))
      this.connect(from, to);
    this.ui.render();
  }

  /**
   * Accepts the pins in either order. Refusals come before the snapshot, so they leave no undo
   * step.
   */
  connect(a: BlockPin, b: BlockPin): void {
    if (a.side === b.side)
      this.ui.H.toast('A wire runs from an output (right side) to an input (left side)', 'err');
    else if (a.block === b.block) this.ui.H.toast('A block cannot be wired to itself', 'err');
    else {
      const [from, to] = a.side === 'o' ? [a, b] : [b, a];
      this.ui.snap();
      // An input takes one wire, so a new one replaces what was there. An output may feed several
      // inputs and keeps its other wires.
      const others = this.sheet.wires.filter(wire => wire.b !== to.block.id || wire.i !== to.pin);
      this.sheet.wires = [
        ...others,
        { id: newId('fw'), a: from.block.id, o: from.pin, b: to.block.id, i: to.pin },
      ];
    }
  }

  /** A click on a Tag in block of a running diagram. */
  async operate(block: FbdBlock): Promise<void> {
    const st = this.ui.sim?.st;
    const tag = (block.tag ?? '').trim().toUpperCase();
    if (!st) return;
    // The program's state may not yet know the tag as a number, so the way the diagram uses it
    // counts too.
    if (isNumberRef(st, tag) || fbdTags(this.sheet).some(use => use.name === tag && use.kind === 'number')) {
      const answer = await this.ui.H.ask(`${tag}: a number`, String(getNum(st, tag)), valueProblem);
      // The program can stop or start anew while the question is open. The answer is then dropped,
      // as st would belong to a run that is over.
      if (answer === null || this.ui.sim?.st !== st) return;
      const { value, problem } = readValue(answer);
      if (problem) this.ui.H.toast(problem, 'err');
      else setNum(st, tag, value);
    } else writeBool(st, tag, !getBit(st, tag));
    this.ui.render();
  }

  /**
   * Undoes one layer for each press: the running program, then the wire being drawn, the tool and
   * the selection. False means there was nothing to leave.
   */
  private escape(): boolean {
    if (this.ui.sim) this.ui.stopSim();
    else if (this.rubber) {
      this.rubber = null;
      this.ui.render();
    } else if (this.tool) this.setTool(null);
    else if (this.sel || this.selWire) this.select();
    else return false;
    return true;
  }

  private remove(): boolean {
    const { sheet, sel, selWire } = this;
    // A selection can outlive what it names, for instance after an undo. Nothing is then removed
    // and no undo step is made.
    if (!this.selected() && !sheet.wires.some(wire => wire.id === selWire)) return false;
    this.ui.snap();
    sheet.blocks = sheet.blocks.filter(block => block.id !== sel);
    // Drops the selected wire and also those at either end of the removed block, which would
    // otherwise point to an id that is gone.
    sheet.wires = sheet.wires.filter(wire => wire.id !== selWire && wire.a !== sel && wire.b !== sel);
    this.select();
    this.ui.refresh();
    return true;
  }

  /** True when the key was used. */
  key(e: Key): boolean {
    // Escape is handled before the check for a running program, because it is what stops one.
    if (e.key === 'Escape') return this.escape();
    if (this.ui.sim) return false;
    if (e.key === 'Delete' || e.key === 'Backspace') return this.remove();
    const [block, arrow] = [this.selected(), ARROWS.get(e.key)];
    if (!block) {
      if (e.key !== 'f' && e.key !== 'F6') return false;
      this.ui.fit();
    } else if (e.key === 'Enter') this.ui.H.editBlock();
    else if (e.key.toLowerCase() === 'd' && (e.ctrlKey || e.metaKey))
      this.append({ ...structuredClone(block), id: newId('fb'), x: block.x + 20, y: block.y + 20 });
    else if (arrow) {
      const step = e.shiftKey ? 50 : 10;
      this.ui.snap();
      Object.assign(block, inArea(block, block.x + arrow[0] * step, block.y + arrow[1] * step));
      this.ui.render();
    } else return false;
    return true;
  }
}

/** What the block dialog reads; `def` holds the typed text of each number field, by pin. */
export interface BlockSettings {
  tag?: string;
  value?: string;
  n?: number;
  /**
   * The complete list of negated inputs, not a change to it: an empty array clears them.
   */
  neg: number[];
  def: Map<number, string>;
}

/**
 * Writes the dialog's answers into the block. An undefined tag, value or n leaves that field
 * alone, whereas neg is replaced. It takes no snapshot, so a caller that wants an undo step has to
 * make it first.
 */
export function applySettings(
  sheet: FbdSheet,
  block: FbdBlock,
  { tag, value, n, neg, def }: BlockSettings,
): void {
  if (tag !== undefined) block.tag = typedName(tag);
  if (value !== undefined) block.value = constText(value);
  if (n !== undefined) {
    block.n = n;
    // Wires to inputs that no longer exist go as well: from four inputs to two, those at pins 2
    // and 3 are dropped.
    sheet.wires = sheet.wires.filter(wire => wire.b !== block.id || wire.i < n);
  }
  // Comes after n is set, because the number of inputs is asked of the block as it now is.
  block.neg = neg.filter(pin => pin < insOf(block).length);
  if (!block.neg.length) delete block.neg;
  for (const [pin, text] of def) {
    // A text that gives no number removes the preset, so that the pin counts as unwired again in
    // checkFBD. A pin missing from the map keeps what it had.
    const number = readNumber(text, pinNumber(block, pin)).value;
    if (Number.isNaN(number)) delete block.def?.[pin];
    else (block.def ??= {})[pin] = number;
  }
}
