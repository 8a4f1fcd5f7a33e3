// Highlights of what is selected and of what lies under the pointer.
import { Mesh, MeshBasicMaterial, type Object3D, SphereGeometry } from 'three';
import { hook } from '../../base/hook';
import type { Vec3 } from '../../base/vec';
import type { KernelShape } from '../../engine/kernel/types';
import type { DisplayedBody, DisplayedEdge } from '../../viewer/types';
import type { SelectionItem } from '../selection/types';
import { A } from '../state';
import { AMBER, COL } from './colours';
import { displayedBody } from './displayed-body';
import { dots } from './dots';
import { keepOnScreen } from './datums';
import { clearGroup } from './groups';

/** Corners, middles and centre of a face that a click snaps to. */
export const snapCandidates = hook((_face: KernelShape): { p: Vec3; kind: string }[] => []);

/** Points of sketches that the open command takes. */
export const sketchPoints = hook((): { p: Vec3 }[] => []);

/** Objects in the overlay that other tools look after. */
const KEPT = ['bendLine', 'iso', 'comb', 'com', 'interf', 'persist'];

export function refreshOverlay(): void {
  if (!A.viewer) return;
  clearGroup(A.viewer.overlay, tags => !KEPT.some(tag => tags[tag]));
  if (A.cmd?.activeField?.sketchPoints) A.viewer.overlay.add(dots(sketchPoints(), COL.hover, 7, 11));
  const chosen = A.cmd?.allSelections() ?? A.selection;
  for (const item of chosen) show(item, COL.sel, 0.55);
  if (A.hover) show(A.hover, COL.hover, 0.3);
  if (A.cmd?.values.snaps && A.hover?.kind === 'face') showSnaps(A.hover);
}

function show(item: SelectionItem, colour: number, opacity: number): void {
  const object = highlight(item, colour, opacity);
  if (object) A.viewer.overlay.add(object);
}

function highlight(item: SelectionItem, colour: number, opacity: number): Object3D | null {
  const dot = dotOf(item);
  if (dot) return ball(dot, 5, colour);
  const body = bodyOf(item);
  if (!body?.mesh.visible) return null;
  if (item.kind === 'body') return A.viewer.bodyOverlay(body, colour);
  const edge = edgeOn(body, item);
  if (edge) return A.viewer.edgeOverlay(edge, colour);
  const group = faceOn(body, item);
  return group ? A.viewer.faceOverlay(body, group, colour, opacity) : null;
}

const bodyOf = (item: SelectionItem): DisplayedBody | undefined =>
  'body' in item ? displayedBody(item.body) : undefined;
const edgeOn = (body: DisplayedBody | undefined, item: SelectionItem): DisplayedEdge | undefined =>
  item.kind === 'edge' ? body?.edges.find(edge => edge.id === item.id) : undefined;
const faceOn = (body: DisplayedBody | undefined, item: SelectionItem) =>
  item.kind === 'face' ? body?.faceGroups.find(group => group.faceId === item.faceId) : undefined;

/** Where a dot stands for a pick: at points, and where a preview has taken the edge or face away. */
export function dotOf(item: SelectionItem): Vec3 | null {
  if (item.kind === 'point') return item.point;
  if (!A.cmd) return null;
  if (item.kind === 'edge') return edgeOn(bodyOf(item), item) ? null : item.mid;
  return item.kind !== 'face' || faceOn(bodyOf(item), item) ? null : item.point;
}

function showSnaps(item: SelectionItem & { kind: 'face' }): void {
  const face = item.faceId !== null && displayedBody(item.body)?.faces.get(item.faceId);
  if (!face) return;
  for (const { p, kind } of snapCandidates(face))
    A.viewer.overlay.add(kind === 'corner' ? ball(p, 4, AMBER) : ball(p, 3, COL.hover));
}

function ball(p: Vec3, pixels: number, color: number): Mesh {
  const made = new Mesh(
    new SphereGeometry(1, 16, 12),
    new MeshBasicMaterial({ color, depthTest: false, transparent: true }),
  );
  made.position.set(...p);
  made.renderOrder = 12;
  keepOnScreen(made, pixels);
  return made;
}
