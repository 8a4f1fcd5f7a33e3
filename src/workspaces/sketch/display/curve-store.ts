// What the curves of the sketch being edited are drawn from. Their geometry is kept, so that a redraw
// makes only what changed.
import type { LineGeometry } from 'three/addons/lines/LineGeometry.js';
import type { SketchEntity } from '../../../engine/sketchcore';
import { closed, curveLines, lineGeometry } from './curves';

/** What a curve is drawn from, kept while the curve stays as it is. */
interface Kept {
  as: string;
  lines: LineGeometry[];
  /** The control polygon of a spline. */
  frame?: LineGeometry;
}

export class CurveStore {
  private kept = new Map<string, Kept>();

  /** Brings the geometry of all curves up to date; the text changes when any of them does. */
  update(ents: SketchEntity[]): string {
    const before = this.kept;
    this.kept = new Map();
    for (const e of ents) {
      const as = JSON.stringify(e);
      const old = before.get(e.id);
      const same = old?.as === as && (e.t !== 'text' || old.lines.length);
      this.kept.set(e.id, same ? old : { as, ...geometryOf(e) });
      if (same) before.delete(e.id);
    }
    for (const old of before.values()) free(old);
    return [...this.kept.values()].map(({ as }) => as).join();
  }
  get(id: string): Kept {
    return this.kept.get(id)!;
  }
  clear(): void {
    this.update([]);
  }
}

function geometryOf(e: SketchEntity): Omit<Kept, 'as'> {
  const lines = curveLines(e).map(pts => lineGeometry(pts));
  if (e.t !== 'spline2' || e.pts.length < 2) return { lines };
  return { lines, frame: lineGeometry(e.closed ? closed(e.pts) : e.pts) };
}

function free({ lines, frame }: Kept): void {
  for (const geometry of [...lines, frame]) geometry?.dispose();
}
