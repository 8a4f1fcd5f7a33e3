// The clicks that the active create tool has collected.
import { isTyped } from '../live/segment';
import type { Sketcher2 } from '../sketcher';
import type { SnapResult } from '../types';
import { NewShape } from '../new-shape';
import { TOOLS } from './table';

/** One click of the active create tool. */
export function place(s: Sketcher2, click: SnapResult): void {
  // Where a value was typed, the pointer only shows the way: the shape need not end at the click.
  s.clicks.push(s.clicks.length && isTyped(s) ? { p: click.p, kind: 'grid' } : click);
  TOOLS.get(s.tool)?.place?.(s);
}

/** Forgets what was clicked or picked for a shape that is not there yet, and the chain it belongs to. */
export function dropClicks(s: Sketcher2): void {
  s.making = new NewShape();
  s.clicks = [];
  s.pick = [];
  s.pending = null;
  s.chainStart = s.chainStartPt = null;
}
