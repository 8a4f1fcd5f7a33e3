// Areas and curves of sketches that are picked, or lie under the pointer. They show through what the command has built
// on them, as a click goes through.
import {
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Vector3,
} from 'three';
import { fillRings } from '../../base/triangulate';
import { m4Pt } from '../../base/vec';
import { toWorld } from '../../engine/kernel/planes';
import { polylinesOf } from '../../engine/sketchcore/curves';
import type { Picked } from '../selection/types';
import { A } from '../state';
import { bodyUnder } from './displayed-body';

/**
 * Turns a picked region or curve of a sketch into objects in the given colour. Both functions look
 * the sketch up in the last result and lift its flat points into space through the sketch's plane.
 * Where the body under the sketch is displayed away from its place, the area takes that shift into
 * its vertices, while the curve passes it on to the viewer.
 */
export function areaOverlay({ sketch, region }: Picked<'profile'>, color: number): Mesh | undefined {
  const built = A.result.sketches[sketch];
  const area = built?.regions[region];
  if (!area) return undefined;
  const rings = [area.outer, ...area.holes].map(({ pts }) => pts);
  const away = bodyUnder(sketch)?.away;
  const corners = rings.flat().map(p => toWorld(built.plane, p));
  const places = away ? corners.map(p => m4Pt(away, p)) : corners;
  // The triangle numbers count through the rings in order, outer first, so the positions must keep
  // the order of the flattened rings.
  const geometry = new BufferGeometry().setIndex(fillRings(rings));
  geometry.setAttribute('position', new Float32BufferAttribute(places.flat(), 3));
  const look = { color, opacity: 0.45, transparent: true, depthTest: false, side: DoubleSide };
  const made = new Mesh(geometry, new MeshBasicMaterial(look));
  made.renderOrder = 6;
  return made;
}

export function curveOverlay({ sketch, entity }: Picked<'curve'>, colour: number): Object3D[] {
  const built = A.result.sketches[sketch];
  const curve = built?.feature.entities.find(({ id }) => id === entity);
  const away = bodyUnder(sketch)?.away;
  // A missing sketch or curve gives an empty list, so the plane is never read from an undefined
  // sketch.
  return (curve ? polylinesOf(curve) : []).map(line => {
    const pts = line.map(p => new Vector3(...toWorld(built.plane, p)));
    return A.viewer.edgeOverlay({ away }, { pts }, colour);
  });
}
