// Editing a chart with pointer and keys, and what the fields of the step dialog mean.
import { doublePresses, type Key, type Pointer, type SheetHost } from '../controls/sheet-host';
import { tagForm } from '../controls/tags/refs';
import type { SfcSheet, SfcStep } from '../controls/types';
import { checkSFC, newStep, renamedStep, stepName } from './chart';
import { MARGIN, STEP_HEIGHT, sfcSVG, stepTop, TO_BAR } from './drawing';

/**
 * `sel` is an id, not an index, so the selection stays on its step when others are inserted,
 * removed or swapped.
 */
export class Sfc {
  ui: SheetHost;
  sel: string | null = null;
  private isSecondPress = doublePresses();

  constructor(ui: SheetHost) {
    this.ui = ui;
  }

  get sheet(): SfcSheet {
    return this.ui.sheet as SfcSheet;
  }

  selected(): SfcStep | undefined {
    return this.sheet.steps.find(step => step.id === this.sel);
  }

  /**
   * The printed form gets no selection, run state or problems; the live one checks the chart again
   * at each call.
   */
  svg(sheet: SfcSheet, print = false): string {
    return sfcSVG(
      sheet,
      print ? { print } : { st: this.ui.sim?.st, sel: this.sel, problems: checkSFC(sheet) },
    );
  }

  stepAt(e: Pointer): SfcStep | undefined {
    const point = this.ui.toSheet(e);
    const [x, y] = [point.x - MARGIN.x, point.y - MARGIN.y];
    // The area takes in the box, the action and the transitions down to the bar. It ends 95 below
    // the step's top and the next begins at 122, so two steps cannot both match.
    return this.sheet.steps.find(
      (_, i) => x >= 40 && x <= 770 && y >= stepTop(i) - 4 && y <= stepTop(i) + STEP_HEIGHT + TO_BAR,
    );
  }

  private select(step?: SfcStep): void {
    this.sel = step?.id ?? null;
    this.ui.render();
  }

  down(e: Pointer): void {
    if (this.ui.sim) return;
    this.select(this.stepAt(e));
    // Comes after `select`, so the press is judged by the step now under the pointer.
    if (this.isSecondPress(this.sel, e.timeStamp)) this.ui.H.editStep();
  }

  /** After the selected step, or at the end. */
  add(): SfcStep {
    const [{ steps }, step] = [this.sheet, newStep(this.sheet)];
    this.ui.snap();
    // Without a selection `findIndex` gives -1, the sum is 0, and `steps.length` takes over, which
    // appends.
    steps.splice(steps.findIndex(({ id }) => id === this.sel) + 1 || steps.length, 0, step);
    this.select(step);
    this.ui.refresh();
    return step;
  }

  private remove(at: number): void {
    const { steps } = this.sheet;
    if (steps.length === 1) {
      this.ui.H.toast('A chart keeps at least one step', 'err');
      return;
    }
    this.ui.snap();
    steps.splice(at, 1);
    // After the splice, `steps[at]` is the step that followed; when the last one was removed, the
    // new last is selected.
    this.select(steps[at] ?? steps.at(-1));
    this.ui.refresh();
  }

  /**
   * Moves the selection, or with `carrying` swaps the two steps. A transition without a named
   * target leads to the following step, so a swap can change where it goes. An index beyond either
   * end does nothing.
   */
  private go(at: number, to: number, carrying?: boolean): void {
    const { steps } = this.sheet;
    if (!steps[to]) return;
    if (carrying) {
      this.ui.snap();
      [steps[at], steps[to]] = [steps[to], steps[at]];
    }
    this.select(steps[to]);
  }

  /** True when the key was used. */
  key(e: Key): boolean {
    // This is -1 when nothing is selected. ArrowDown is tried before the `at < 0` test so that it
    // can then select step 0, and its `at >= 0` guard prevents a swap with no step.
    const at = this.sheet.steps.findIndex(({ id }) => id === this.sel);
    if (this.ui.sim) {
      if (e.key !== 'Escape') return false;
      this.ui.stopSim();
    } else if (e.key === 'Insert' || (e.key === 'Enter' && e.shiftKey)) {
      this.add();
      this.ui.H.editStep();
    } else if (e.key === 'ArrowDown') this.go(at, at + 1, e.altKey && at >= 0);
    else if (at < 0) return false;
    else if (e.key === 'ArrowUp') this.go(at, at - 1, e.altKey);
    else if (e.key === 'Escape') this.select();
    else if (e.key === 'Enter') this.ui.H.editStep();
    else if (e.key === 'Delete' || e.key === 'Backspace') this.remove(at);
    else return false;
    return true;
  }
}

/** One line for each transition: "condition -> STEP". */
export const transitionLines = (step: SfcStep): string =>
  step.trans.map(({ cond, to }) => (to ? `${cond} -> ${to}` : cond)).join('\n');

/** The chart as the dialog's fields would make it, and the first mistake of that step. */
export function readStep(
  sheet: SfcSheet,
  id: string,
  name: string,
  action: string,
  transitions: string,
): { steps: SfcStep[]; problem?: string } {
  const trans = transitions
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .map(line => {
      // The tail may hold just word characters and blanks, so an arrow inside a quoted text is
      // passed over for the later one. Without an arrow the match is null, and the whole line
      // becomes the condition.
      const [, cond = line, to = ''] = /^(.*?)->([\w ]*)$/.exec(line) ?? [];
      return { cond: cond.trim(), to: tagForm(to) };
    });
  const step = { id, name: tagForm(name), action: action.trimEnd(), trans };
  // The old name is needed because `renamedStep` carries a new name into the other steps' texts
  // and targets. The edited step is already in the list, so its own mentions of the old name
  // change too.
  const before = sheet.steps.find(old => old.id === id);
  const steps = renamedStep(
    sheet.steps.map(old => (old === before ? step : old)),
    before ? stepName(before) : '',
    step.name,
  );
  // The check runs on a copy with the new steps, so `sheet` itself is left as it was.
  return { steps, problem: checkSFC({ ...sheet, steps }).find(problem => problem.id === id)?.msg };
}
