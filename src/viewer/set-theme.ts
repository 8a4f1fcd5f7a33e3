// Gives the view and all that is in it the colours of a theme.
import type { MeshStandardMaterial } from 'three';
import { THEMES } from './themes';
import { rebuildKeepingVisibility } from './grid/index';
import type { Viewer } from './viewer';

export function setTheme(v: Viewer, name: string): void {
  v.T = Object.hasOwn(THEMES, name) ? THEMES[name] : THEMES.dark;
  rebuildKeepingVisibility(v);
  for (const body of v.bodies) {
    (body._mat as MeshStandardMaterial).color.set(body.look?.color ?? v.T.body);
    v.applyVS(body);
  }
  v.cube.restyle();
}
