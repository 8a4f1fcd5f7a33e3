// The polylines that the curves of the sketch being edited are drawn from, kept while a curve stays as it is.
import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../../engine/sketchcore';
import { closed, curveLines } from './curves';

interface Kept {
  as: string;
  lines: Vec2[][];
  /** The control polygon of a spline. */
  frame: Vec2[][];
}

export class CurveStore {
  private kept = new Map<string, Kept>();

  /** Brings all curves up to date; the text changes when any of them does. */
  update(ents: SketchEntity[]): string {
    const before = this.kept;
    this.kept = new Map();
    for (const e of ents) {
      const as = JSON.stringify(e);
      const old = before.get(e.id);
      const same = old?.as === as && (e.t !== 'text' || old.lines.length);
      this.kept.set(e.id, same ? old : { as, ...linesOf(e) });
    }
    return [...this.kept.values()].map(({ as }) => as).join();
  }
  /** Makes some curves anew, which have moved. */
  renew(ents: SketchEntity[]): void {
    for (const e of ents) this.kept.set(e.id, { as: '', ...linesOf(e) });
  }
  /** Nothing for a curve that came after the last picture. */
  get(id: string): Omit<Kept, 'as'> | undefined {
    return this.kept.get(id);
  }
  clear(): void {
    this.kept.clear();
  }
}

function linesOf(e: SketchEntity): Omit<Kept, 'as'> {
  const hasFrame = e.t === 'spline2' && e.pts.length > 1;
  return { lines: curveLines(e), frame: hasFrame ? [e.closed ? closed(e.pts) : e.pts] : [] };
}
