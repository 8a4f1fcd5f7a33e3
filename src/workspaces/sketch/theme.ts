import type { Sketcher2 } from './sketcher';
import { useTheme } from './themes';

/** Everything is drawn in the new colours; finished sketches follow with the bodies. */
export function setTheme(s: Sketcher2, name: string): void {
  useTheme(name);
  for (const material of s.mats.values()) material.dispose();
  s.mats.clear();
  s.render();
}
