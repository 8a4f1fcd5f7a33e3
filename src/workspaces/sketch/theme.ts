/*
 * Switches the sketch theme, disposes and forgets the materials held so far, then redraws for the
 * current mode.
 */
import { displaySketches } from '../../app/display/sketches';
import type { SketchEditor } from './sketch-editor';
import { useTheme } from './colours';

export function setTheme(s: Pick<SketchEditor, 'mats' | 'A' | 'render'>, name: string): void {
  useTheme(name);
  for (const material of s.mats.values()) material.dispose();
  s.mats.clear();
  if (s.A.mode === 'sketch') s.render();
  else displaySketches();
}
