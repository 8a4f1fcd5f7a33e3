// Picking the plane of a sketch: squares for the origin and construction planes, and flat faces.
import { comeClose } from '../../app/display/first-part';
import {
  BufferGeometry,
  DoubleSide,
  LineBasicMaterial,
  LineLoop,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  Vector3,
} from 'three';
import { closeCommand } from '../../app/commands/dialog/open';
import { itemBefore } from '../../app/commands/kit/before';
import { refreshOverlay } from '../../app/display/overlay';
import { clearGroup } from '../../app/display/groups';
import { rebuild } from '../../app/document/rebuild';
import { snapshot } from '../../app/document/undo';
import { pickToItem, sameItem } from '../../app/selection';
import type { SelectionItem } from '../../app/selection/types';
import { setTabs } from '../../app/shell/toolbar/toolbar';
import { dot, norm, scale } from '../../base/vec';
import { comesLater, findFaceAt, regenerate } from '../../engine/kernel';
import { ORIGIN_PLANES, planeFromNormal } from '../../engine/kernel/planes';
import type { PlaneFrame, SketchPlaneRef } from '../../engine/kernel/types';
import { toast, untoast } from '../../ui/messages';
import type { SketchEditor } from './sketch-editor';
import { planeMatrix } from './snap/hits';

type FaceItem = Extract<SelectionItem, { kind: 'face' }>;
export type PlaneHit =
  { plane?: keyof typeof ORIGIN_PLANES; ref?: string; obj: Mesh; face?: undefined } | { face: FaceItem };

type PlanePicker = Pick<SketchEditor, 'A' | 'v' | 'planes' | 'enter'>;

const PICK_PLANE = 'Select a plane or a flat face to sketch on';
const SIDE = 60;
const COLOURS = { XY: '#4A90E2', XZ: '#5CB85C', YZ: '#D9534F', construction: '#F0B24A' };
const DIM = 0.2;
const LIT = 0.45;
/** A construction plane on a face is meant when both are under the pointer. */
const ON_FACE = 0.5;

const markPicking = (on: boolean): void =>
  void globalThis.document?.getElementById('view')?.classList.toggle('picking', on);

export function startPlanePick(s: PlanePicker): void {
  const { A } = s;
  closeCommand(false);
  A.mode = 'pickPlane';
  // The squares are small beside the grid of an empty design.
  comeClose();
  clearGroup(s.planes);
  for (const name of ['XY', 'XZ', 'YZ'] as const)
    s.planes.add(square(ORIGIN_PLANES[name], SIDE, SIDE / 2, COLOURS[name], { plane: name }));
  for (const [id, plane] of Object.entries(A.result.planes))
    if (!A.hidden.planes.has(id))
      s.planes.add(square(plane, plane.size ?? SIDE, 0, COLOURS.construction, { ref: id }));
  toast(PICK_PLANE);
  markPicking(true);
  if (!A.planePickFor) setTabs('sketch');
}

/** `shift` moves the square's middle along both axes of its plane. */
function square(plane: PlaneFrame, side: number, shift: number, color: string, tags: object): Mesh {
  const made = new Mesh(
    new PlaneGeometry(side, side).translate(shift, shift, 0),
    new MeshBasicMaterial({ color, transparent: true, opacity: DIM, side: DoubleSide, depthWrite: false }),
  );
  const [lo, hi] = [shift - side / 2, shift + side / 2];
  const corners = [
    [lo, lo],
    [hi, lo],
    [hi, hi],
    [lo, hi],
  ].map(([x, y]) => new Vector3(x, y, 0));
  const outline = new LineLoop(new BufferGeometry().setFromPoints(corners), new LineBasicMaterial({ color }));
  made.add(outline);
  made.matrixAutoUpdate = false;
  made.matrix.copy(planeMatrix(plane));
  Object.assign(made.userData, tags);
  return made;
}

export function planeHit(s: PlanePicker, x: number, y: number): PlaneHit | null {
  const picked = s.v.pick(x, y, { faces: true });
  const item = pickToItem(picked);
  const face = item?.kind === 'face' && item.planar ? item : null;
  s.v.setRay(x, y);
  s.planes.updateMatrixWorld();
  const squares = s.v.raycaster.intersectObjects(s.planes.children, false);
  const depth = picked?.kind === 'face' ? picked.dist : Infinity;
  // Before a face the squares of the origin do not count: they lie in front of every part that stands on it.
  const near = face
    ? squares.find(({ object, distance }) => object.userData.ref && distance <= depth + ON_FACE)
    : squares[0];
  if (near) return { ...near.object.userData, obj: near.object as Mesh };
  return face && { face };
}

export function hoverPlane(s: PlanePicker, x: number, y: number): void {
  const hit = planeHit(s, x, y);
  for (const made of s.planes.children as Mesh<PlaneGeometry, MeshBasicMaterial>[])
    made.material.opacity = hit && !hit.face && hit.obj === made ? LIT : DIM;
  const { A } = s;
  const before = A.hover;
  A.hover = hit?.face ?? null;
  if (A.hover && before ? !sameItem(A.hover, before) : A.hover !== before) refreshOverlay();
}

export function pickPlaneAt(s: PlanePicker, x: number, y: number): void {
  const hit = planeHit(s, x, y);
  if (!hit) return void toast(PICK_PLANE); // its first words have long faded
  const { planePickFor: editId } = s.A;
  if (hit.face)
    choosePlane(s, planeOnFace(editId ? itemBefore(hit.face, { editId, newId: null }) : hit.face));
  else if (hit.ref) {
    const { o, x: along, n } = s.A.result.planes[hit.ref];
    choosePlane(s, { o, x: along, n, ref: hit.ref });
  } else choosePlane(s, structuredClone(ORIGIN_PLANES[hit.plane!]));
}

/** Independent of where the face ends, so that sketches on one plane share their origin. */
function planeOnFace({ point, center, normal }: FaceItem): PlaneFrame {
  const n = norm(normal!);
  return { ...planeFromNormal(scale(n, dot(center!, n)), n), face: { p: point } };
}

/** What a sketch cannot stand on, because it is not there yet when the sketch is built. */
function laterThan(
  { A }: Pick<SketchEditor, 'A'>,
  sketch: string,
  plane: SketchPlaneRef,
): string | undefined {
  if (typeof plane === 'string') return undefined;
  const later = comesLater(plane.ref, sketch, A.features);
  if (later || !plane.face) return later && (later.name ?? 'This plane');
  const { smRules, smActive, features } = A;
  const at = features.findIndex(f => f.id === sketch);
  const { bodies } = regenerate(features, at, { smRules, smActive });
  return findFaceAt(bodies, plane.face.p) ? undefined : 'This face';
}

export function choosePlane(s: PlanePicker, plane: SketchPlaneRef) {
  const { A } = s;
  const id = A.planePickFor;
  cancelPlanePick(s);
  if (!id) return s.enter(plane);
  const feature = A.features.find(f => f.id === id);
  if (!feature) return;
  const later = laterThan(s, id, plane);
  if (later) return toast(`${later} comes after this sketch`, 'err');
  snapshot();
  feature.plane = plane;
  delete feature.refs; // the same place may be on another face now
  rebuild();
  toast('Sketch plane redefined');
}

export function cancelPlanePick(s: PlanePicker): void {
  const { A } = s;
  const forNew = A.mode === 'pickPlane' && !A.planePickFor;
  untoast(PICK_PLANE);
  clearGroup(s.planes);
  A.planePickFor = null;
  A.mode = 'model';
  markPicking(false);
  A.hover = null;
  refreshOverlay();
  if (forNew) setTabs('model');
}
