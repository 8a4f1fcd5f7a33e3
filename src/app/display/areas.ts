// The area of a sketch under the pointer. It shows through what the command has built on it, as a click goes through.
import { BufferGeometry, DoubleSide, Float32BufferAttribute, Mesh, MeshBasicMaterial } from 'three';
import { fillRings } from '../../base/triangulate';
import { m4Pt } from '../../base/vec';
import { toWorld } from '../../engine/kernel/planes';
import type { Picked } from '../selection/types';
import { A } from '../state';
import { bodyUnder } from './displayed-body';

export function areaOverlay({ sketch, region }: Picked<'profile'>, color: number): Mesh | undefined {
  const built = A.result.sketches[sketch];
  const area = built?.regions[region];
  if (!area) return undefined;
  const rings = [area.outer, ...area.holes].map(({ pts }) => pts);
  const away = bodyUnder(sketch)?.away;
  const corners = rings.flat().map(p => toWorld(built.plane, p));
  const places = away ? corners.map(p => m4Pt(away, p)) : corners;
  const geometry = new BufferGeometry().setIndex(fillRings(rings));
  geometry.setAttribute('position', new Float32BufferAttribute(places.flat(), 3));
  const look = { color, opacity: 0.45, transparent: true, depthTest: false, side: DoubleSide };
  const made = new Mesh(geometry, new MeshBasicMaterial(look));
  made.renderOrder = 6;
  return made;
}
