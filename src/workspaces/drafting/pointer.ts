// What the pointer does on the board: answers prompts, selects, drags grips and pans. Places are in pixels.
import { boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { dist, sub } from '../../base/vec2';
import { grips, moveGrip } from '../../engine/draft/grips';
import { boxHolds, touches } from '../../engine/draft/strokes';
import type { DraftEntity } from '../../engine/draft/types';
import type { DraftUI } from './command-line';
import { hasText } from './commands/annotate';
import { squared } from './prompts';
import { findSnap, gridStep } from './snaps';

const GRIP_PIXELS = 6;
const CLICK_PIXELS = 4;
export const MOST_GRIPPED = 300;

export class Pointer {
  mouse: Vec2 = [0, 0];
  hover: DraftEntity | undefined;
  box: { from: Vec2; shift: boolean } | null = null;
  grip: { e: DraftEntity; k: string; from: Vec2; pressed: Vec2 } | null = null;
  /** The point of the drawing that is held. */
  pan: Vec2 | null = null;

  constructor(private readonly ui: DraftUI) {}

  /** The point that the cursor means. */
  private resolve(): Vec2 {
    const { ui, grip } = this;
    const p = ui.view.toSheet(this.mouse);
    const base = ui.wait?.base;
    ui.snap = ui.osnap && (ui.wait || grip) ? findSnap(ui, p, base, grip?.e) : null;
    if (ui.snap) return ui.snap.p;
    if (ui.ortho && base) return squared(base, p);
    const step = gridStep(ui.view.k);
    return ui.gsnap ? [Math.round(p[0] / step) * step, Math.round(p[1] / step) * step] : p;
  }

  move(at: Vec2): void {
    const { ui } = this;
    this.mouse = at;
    if (this.pan) ui.view.pan(this.pan, at);
    else {
      ui.cur = this.resolve();
      const picks = !ui.wait || ui.wait.kind === 'entity' || ui.wait.kind === 'selection';
      this.hover =
        picks && !this.box && !this.grip ? ui.pick(ui.view.toSheet(at), ui.wait?.filter) : undefined;
    }
    ui.hooks.draw(false);
  }

  down(at: Vec2, shift = false): void {
    const { ui } = this;
    this.move(at);
    const p = ui.view.toSheet(at);
    const e = ui.pick(p, ui.wait?.filter);
    if (ui.wait?.kind === 'point') ui.answer(ui.cur);
    else if (ui.wait?.kind === 'entity') {
      if (e || ui.wait.orPoint) ui.answer(e ? { e, p } : ui.cur);
    } else if (ui.cmd || shift || !this.takeGrip(p)) {
      if (e) this.toggle([e], shift);
      else this.box = { from: at, shift };
    }
  }

  private takeGrip(p: Vec2): boolean {
    const { ui } = this;
    for (const e of ui.selected().slice(0, MOST_GRIPPED).filter(ui.editable)) {
      const grip = grips(e).find(one => dist(one.p, p) < GRIP_PIXELS / ui.view.k);
      if (!grip) continue;
      this.grip = { e, k: grip.k, from: grip.p, pressed: this.mouse };
      ui.cur = grip.p;
      return true;
    }
    return false;
  }

  private toggle(ents: DraftEntity[], remove: boolean): void {
    for (const { id } of ents) this.ui.sel[remove ? 'delete' : 'add'](id);
    this.ui.hooks.draw(true);
  }

  up(): void {
    const { ui, grip, box } = this;
    if (this.pan) this.pan = null;
    else if (grip) {
      this.drop();
      // A hand that trembles during a click must not move the object.
      if (dist(this.mouse, grip.pressed) > 2 && dist(ui.cur, grip.from) > 1e-9)
        ui.rep([grip.e], e => moveGrip(e, grip.k, ui.cur, grip.from));
      ui.after();
    } else if (box) {
      this.drop();
      this.selectIn(box.from, this.mouse, box.shift);
    }
  }

  /** Dragged to the left it also takes what it only touches. */
  private selectIn(from: Vec2, to: Vec2, shift: boolean): void {
    const { ui } = this;
    if (sub(to, from).every(side => Math.abs(side) > CLICK_PIXELS)) {
      const box = boxOf([from, to].map(at => ui.view.toSheet(at)));
      const hit = (e: DraftEntity) =>
        boxHolds(box, ui.boxOf(e)) || (to[0] < from[0] && touches(e, box, ui.D));
      this.toggle(ui.index.meeting(box).filter(hit), shift);
    } else if (!ui.wait && !shift) ui.select([]);
  }

  drop(): void {
    this.grip = this.box = this.ui.snap = null;
    this.ui.hooks.draw(false);
  }

  double(at: Vec2): void {
    const { ui } = this;
    const e = !ui.cmd && ui.pick(ui.view.toSheet(at));
    if (!e) return;
    ui.select([e]);
    void ui.run(hasText(e) ? 'TEXTEDIT' : 'PROPERTIES');
  }
}
