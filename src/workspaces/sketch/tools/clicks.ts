import { isTyped } from '../live/segment';
import type { SketchEditor } from '../sketch-editor';
import type { SnapResult } from '../types';
import { TOOLS } from './table';

/** One click of the active create tool. */
export function place(s: SketchEditor, click: SnapResult): void {
  // Where a value was typed, the pointer only shows the way: the shape need not end at the click.
  s.clicks.push(s.clicks.length && isTyped(s) ? { p: click.p, kind: 'grid' } : click);
  TOOLS.get(s.tool)?.place?.(s);
}
