// Gives the view and all that is in it the colours of a theme.
import type { MeshStandardMaterial } from 'three';
import { THEMES } from './themes';
import { type GridView, rebuildKeepingVisibility } from './grid/index';
import { applyVS, type Styled } from './styles';

export function setTheme(v: Styled & GridView & { cube: { restyle(): void } }, name: string): void {
  v.T = Object.hasOwn(THEMES, name) ? THEMES[name] : THEMES.dark;
  rebuildKeepingVisibility(v);
  for (const body of v.bodies) {
    (body._mat as MeshStandardMaterial).color.set(body.look?.color ?? v.T.body);
    applyVS(v, body);
  }
  v.cube.restyle();
}
