// Working a live screen: what a press on each kind of widget writes.
import { clamp, roundTo } from '../../../base/numbers';
import { readValue } from '../ladder/operands';
import { sheetsOf } from '../project';
import type { PlcSimSession } from '../session';
import type { SheetHost } from '../sheet-host';
import { getBit, getNum, setNum, writeBool } from '../tags/access';
import { ANY_NAMES } from '../tags/names';
import type { ControlProject, ControlSheet } from '../types';
import { type HmiWidget, scaleOf } from './widgets';

export type OperatorAction =
  /** A momentary button. Every press is followed by its release. */
  | { kind: 'press' | 'release'; tag: string }
  /** A switch, or a button whose tag stays as it was put. */
  | { kind: 'bit'; tag: string; on: boolean }
  | { kind: 'value'; tag: string; value: number };

export interface ScreenHost extends Omit<SheetHost, 'H'> {
  readonly proj: ControlProject;
  readonly sim: PlcSimSession | null;
  readonly H: Pick<SheetHost['H'], 'toast' | 'ask'>;
  open(sheet: ControlSheet): void;
  /** Redraws the sheet and the tree. */
  refresh(): void;
  /** Has the next tick of the run redraw. */
  touchSim(): void;
}

export class Operator {
  /** The id of the button under the finger. */
  pressed: string | null = null;
  /** The tag of that button, if it is momentary. */
  held: string | null = null;
  private slide: HmiWidget | null = null;

  constructor(
    private readonly ui: ScreenHost,
    private readonly tell: (action: OperatorAction) => void,
  ) {}

  /** The one way out of a screen for whatever the operator does. */
  private act(action: OperatorAction): void {
    const st = this.ui.sim?.st;
    if (!(st?.names ?? ANY_NAMES).refOf(action.tag)) return;
    if (st && action.kind === 'value') setNum(st, action.tag, action.value);
    else if (st) writeBool(st, action.tag, action.kind === 'bit' ? action.on : action.kind === 'press');
    this.ui.touchSim();
    this.tell(action);
  }

  /** True when the widget follows the pointer until it is lifted. */
  press(widget: HmiWidget, x: number): boolean {
    const { type, mode, tag = '' } = widget;
    const flip = () => this.act({ kind: 'bit', tag, on: !getBit(this.ui.sim!.st, tag) });
    this.release();
    if (type === 'button') {
      this.pressed = widget.id;
      if (mode === 'toggle') flip();
      else if (mode === 'set' || mode === 'reset') this.act({ kind: 'bit', tag, on: mode === 'set' });
      else this.act({ kind: 'press', tag: (this.held = tag) });
    } else if (type === 'slider') {
      this.slide = widget;
      this.drag(x);
    } else if (type === 'sw') flip();
    else if (type === 'entry' && tag) void this.enter(widget, tag);
    else if (type === 'nav') this.goTo(widget.target);
    return type === 'button' || type === 'slider';
  }

  drag(x: number): void {
    const { slide } = this;
    if (!slide) return;
    const [lo, hi] = scaleOf(slide);
    const share = clamp((x - slide.x - 8) / (slide.w - 16), 0, 1);
    this.act({ kind: 'value', tag: slide.tag ?? '', value: roundTo(lo + (hi - lo) * share, 2) });
  }

  release(): void {
    const { held } = this;
    this.pressed = this.held = this.slide = null;
    this.ui.touchSim();
    if (held) this.act({ kind: 'release', tag: held });
  }

  private async enter({ text, min, max, units }: HmiWidget, tag: string): Promise<void> {
    const { ui } = this;
    const [least, most] = [limit(min) ?? -Infinity, limit(max) ?? Infinity];
    const read = (typed: string, limits = {}) => {
      // The operator may say the unit that the screen leaves out.
      const plain = units ? typed : typed.replace(/(?<=\d)\s*\p{L}+\s*$/u, '');
      return readValue(plain, { unit: units, ...limits });
    };
    const label = [text || 'Value', rangeInWords(least, most)].join(' ').trim();
    const problem = (typed: string) => read(typed, { least, most }).problem;
    const answer = await ui.H.ask(label, String(getNum(ui.sim!.st, tag)), problem);
    if (answer === null || !ui.sim) return;
    const { value, problem: unread } = read(answer);
    if (unread) ui.H.toast(unread, 'err');
    else this.act({ kind: 'value', tag, value: Math.min(most, Math.max(least, value)) });
  }

  private goTo(target: string | undefined): void {
    const screen = sheetsOf(this.ui.proj, 'hmi').find(({ name, id }) => name === target || id === target);
    if (screen) this.ui.open(screen);
  }
}

/** Undefined for a blank one. */
const limit = (value: unknown): number | undefined =>
  value === '' || !Number.isFinite(Number(value ?? '-')) ? undefined : Number(value);

function rangeInWords(least: number, most: number): string {
  if (least === -Infinity) return most === Infinity ? '' : `(${most} or less)`;
  return most === Infinity ? `(${least} or more)` : `(${least} to ${most})`;
}
