import { displaySketches } from '../../app/display/sketches';
import type { Sketcher2 } from './sketcher';
import { useTheme } from './colours';

export function setTheme(s: Sketcher2, name: string): void {
  useTheme(name);
  for (const material of s.mats.values()) material.dispose();
  s.mats.clear();
  if (s.A.mode === 'sketch') s.render();
  else displaySketches();
}
