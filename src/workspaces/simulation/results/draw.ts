// Results on the model: the bodies coloured and deformed, a cut through them, mesh lines and tags.
import { fitTree } from '../../../app/browser/scroll';
import {
  BufferAttribute,
  type BufferGeometry,
  LineBasicMaterial,
  LineSegments,
  type Mesh,
  Plane,
  Vector3,
} from 'three';
import { clearGroup } from '../../../app/display/groups';
import { A } from '../../../app/state';
import type { Vec3 } from '../../../base/vec';
import { pointAt } from '../../../engine/fem/mesh/finer';
import { keptSurface } from '../../../engine/fem/mesh/iso';
import { boundaryEdges } from '../../../engine/fem/mesh/sample';
import { extremesAt } from '../../../engine/fem/solver/vectors';
import {
  colourScale,
  movementOf,
  type ShownField,
  simDeformScale,
  simFieldValues,
} from '../../../engine/fem/study/fields';
import { cutAt, cutFace, type Skin, sampled, simDense } from '../../../engine/fem/study/skin';
import type { VoxelMesh } from '../../../engine/fem/mesh/voxelize';
import type { StudyResults } from '../../../engine/fem/study/types';
import { byCorner } from '../faces';
import type { StudyKind } from '../kind-table';
import { simGroup } from '../stage';
import { legendPanel, simLegend, withUnit } from './legend';
import { movable, painted } from './paint';
import { simTag } from './tags';

const denseSkins = new WeakMap<BufferGeometry, Skin & { mesh: VoxelMesh }>();

function denseOf(geometry: BufferGeometry, mesh: VoxelMesh): Skin {
  if (denseSkins.get(geometry)?.mesh !== mesh) {
    const [positions, normals] = ['position', 'normal'].map(name =>
      Float32Array.from(byCorner(geometry, name)),
    );
    denseSkins.set(geometry, { ...simDense({ positions, normals }, mesh), mesh });
  }
  return denseSkins.get(geometry)!;
}

/** The drawn displacements of points; null while nothing is deformed. */
type Moves = (points: ArrayLike<number>) => Float32Array | null;

function movesOf(r: StudyResults): Moves {
  const { u } = movementOf(r);
  const factor = u && !r.slice ? simDeformScale(r) : 0;
  return points => (factor ? sampled(r.mesh, points, u!, 3).map(mm => factor * mm) : null);
}

function clearResults(): void {
  clearGroup(simGroup);
  for (const body of A.viewer.bodies) A.viewer.applyVS(body);
}

export function hideResults(): void {
  if (simGroup.children.length) clearResults();
  legendPanel()?.remove();
  fitTree();
}

export function drawResults(r: StudyResults, kind: StudyKind | undefined): void {
  clearResults();
  const field = simFieldValues(r);
  const scale = colourScale(r, field);
  const moves = movesOf(r);
  const paint = (geometry: BufferGeometry) =>
    painted(geometry, sampled(r.mesh, geometry.getAttribute('position').array, field.v), scale);
  const bodies = A.viewer.bodies.filter(({ key, visible }) => visible && r.bodies.includes(key));
  for (const { mesh, lines } of bodies) mesh.visible = lines.visible = false;

  const kept =
    r.field === 'crit' && !r.isoOff && !r.slice && r.crit && keptSurface(r.mesh, r.crit, r.isoLevel);
  const surfaces: (Mesh | LineSegments)[] = [];
  if (kept) {
    const geometry = movable(Float32Array.from(kept.pos), null).setIndex(new BufferAttribute(kept.idx, 1));
    geometry.computeVertexNormals();
    surfaces.push(paint(geometry));
  } else
    for (const { mesh } of bodies) {
      const { positions, normals } = denseOf(mesh.geometry, r.mesh);
      surfaces.push(
        paint(movable(positions, moves(positions)).setAttribute('normal', new BufferAttribute(normals, 3))),
      );
    }
  if (r.showMesh) surfaces.push(meshLines(r, moves));
  for (const surface of surfaces) simGroup.add(surface);

  if (r.slice) {
    const cut = cutAt(r.mesh, r.slice);
    const clippingPlanes = [new Plane(new Vector3().setComponent(r.slice.ax, -1), cut)];
    A.viewer.renderer.localClippingEnabled = true;
    for (const { material } of surfaces) Object.assign(material, { clippingPlanes });
    simGroup.add(paint(movable(cutFace(r.mesh, r.slice.ax, cut), null)));
  } else for (const mark of kind?.marks?.(r) ?? []) simGroup.add(mark);
  drawTags(r, field, moves);
  deform(1);
  simLegend(field, scale, r);
}

function meshLines({ mesh }: StudyResults, moves: Moves): LineSegments {
  const points = Float32Array.from(boundaryEdges(mesh));
  const material = new LineBasicMaterial({ color: '#1d2229', opacity: 0.55, transparent: true });
  return new LineSegments(movable(points, moves(points)), material);
}

/** On the side that a slice keeps. */
export const isKept = ({ slice, mesh }: StudyResults, p: Vec3): boolean =>
  !slice || p[slice.ax] <= cutAt(mesh, slice) + 1e-4;

function drawTags(r: StudyResults, { v, unit }: ShownField, moves: Moves): void {
  const tag = (p: Vec3, text: string, colour: string) => {
    if (!isKept(r, p)) return;
    const made = simTag(p, text, colour);
    made.userData.path = [new Vector3(...p), new Vector3(...(moves(p) ?? []))];
    simGroup.add(made);
  };
  if (r.showMinMax) {
    const [low, high] = extremesAt(v);
    tag(pointAt(r.mesh, high), `Max ${withUnit(v[high], unit)}`, '#ff3b30');
    tag(pointAt(r.mesh, low), `Min ${withUnit(v[low], unit)}`, '#2f6bff');
  }
  for (const { p } of r.probes ?? []) {
    const [value] = sampled(r.mesh, p, v);
    tag(p, Number.isNaN(value) ? 'Not meshed' : withUnit(value, unit), '#f5a623');
  }
}

/** Shows a share of the deformation, from 0 to 1. */
export function deform(share: number): void {
  for (const object of simGroup.children) {
    (object as Mesh).morphTargetInfluences?.fill(share);
    const [from, by] = object.userData.path ?? [];
    if (from) object.position.copy(from).addScaledVector(by, share);
  }
  A.viewer.requestRender();
}
