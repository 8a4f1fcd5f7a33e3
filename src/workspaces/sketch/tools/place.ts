// Turns clicks into shapes. Every create tool collects clicks here and, once it has enough, gives the
// curves and constraints that they stand for; those go into the sketch as one undo step.
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import type { SketchEntity } from '../../../engine/sketchcore';
import { cid } from '../edit';
import { hideInline, liveInputs } from '../live';
import type { Shape } from '../shapes';
import type { EditedSketch, Making, SketchEditor } from '../sketch-editor';
import type { SnapResult } from '../types';
import { addTool } from './table';
import { dropClicks } from '../new-shape';

/** Below this, in millimetres, a shape has no size. */
export const TINY = 1e-6;

/** A tool that makes its whole shape from a fixed number of clicks. */
export interface ShapeTool {
  clicks: number;
  /** Null when the shape would have no size: the last click is then taken back. */
  make(s: Making, clicks: SnapResult[]): Shape | null;
  /** The shape with the pointer at `p`. */
  preview?(s: Making, clicks: Vec2[], p: Vec2): SketchEntity[];
}

export function addShapeTool(id: string, tool: ShapeTool): void {
  addTool(id, {
    place(s) {
      if (s.clicks.length < tool.clicks) return awaitClick(s);
      const shape = tool.make(s, s.clicks);
      if (shape) finishShape(s, shape);
      else takeBack(s);
    },
    preview(s) {
      if (!s.clicks.length || !s.cur) return [];
      const clicked = s.clicks.map(({ p }) => p);
      return tool.preview?.(s, clicked, s.cur.p) ?? [];
    },
  });
}

export function awaitClick(s: SketchEditor): void {
  const [before, last] = s.clicks.slice(-2);
  // Two clicks in one place give no shape, wherever the next one lands.
  if (last && dist(last.p, before.p) < TINY) s.clicks.pop();
  s.render();
  liveInputs(s);
}

export function takeBack(s: Pick<SketchEditor, 'clicks' | 'render'>): void {
  s.clicks.pop();
  s.render();
}

export function addShape(s: EditedSketch, { ents, cons }: Shape): void {
  s.push();
  s.ents.push(...ents);
  s.cons.push(...cons.map(c => ({ ...c, id: cid() })));
}

export function finishShape(s: SketchEditor, shape: Shape): void {
  addShape(s, shape);
  dropClicks(s);
  hideInline(s);
  s.analyze();
  s.render();
}
