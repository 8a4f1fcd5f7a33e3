// Highlights of what is selected and of what lies under the pointer.
import { Mesh, MeshBasicMaterial, SphereGeometry } from 'three';
import { hook } from '../../base/hook';
import { addTo } from '../../base/maps';
import type { Vec3 } from '../../base/vec';
import type { FaceGroup, KernelShape } from '../../engine/kernel/types';
import type { DisplayedBody, DisplayedEdge } from '../../viewer/types';
import { pointNow } from '../commands/kit/before';
import { keepSelectionSaid } from '../selection/said';
import { piecesOf, placesOf } from '../selection/pieces';
import type { SelectionItem } from '../selection/types';
import { bodyOutline } from '../../viewer/bodies';
import { A } from '../state';
import { areaOverlay, curveOverlay } from './areas';
import { AMBER, COL, RED } from './colours';
import { bodyUnder, cornersOf, displayedBody, faceGroup, seenOn } from './displayed-body';
import { dots } from './dots';
import { keepOnScreen } from './datums';
import { clearGroup } from './groups';
import { isLost } from './lost-picks';

/** Corners, middles and centre of a face that a click snaps to. */
export const snapCandidates = hook((_face: KernelShape): { p: Vec3; kind: string }[] => []);

/** Points of sketches that the open command takes. */
export const sketchPoints = hook((): { p: Vec3 }[] => []);

/** Objects in the overlay that other tools look after. */
const KEPT = ['bendLine', 'iso', 'comb', 'com', 'interf', 'persist'];

export function refreshOverlay(): void {
  if (!A.viewer) return;
  keepSelectionSaid();
  clearGroup(A.viewer.overlay, tags => !KEPT.some(tag => tags[tag]));
  if (A.cmd?.activeField?.sketchPoints) A.viewer.overlay.add(dots(sketchPoints(), COL.hover, 7, 11));
  if (A.cmd?.def.selects) show(A.selection, AMBER, 0.4);
  show(A.cmd?.allSelections() ?? A.selection, COL.sel, 0.55);
  if (A.hover) show([A.hover], COL.hover, 0.3);
  const area = A.hover?.kind === 'profile' && areaOverlay(A.hover, COL.hover);
  if (area) A.viewer.overlay.add(area);
  // A field for points has a point under the pointer, which knows its face.
  if (A.cmd?.values.snaps && (A.hover?.kind === 'face' || A.hover?.kind === 'point')) showSnaps(A.hover);
}

/** The faces of a body are one object, so that thousands of them are drawn as fast as one. */
function show(items: SelectionItem[], colour: number, opacity: number): void {
  const faces = new Map<DisplayedBody, FaceGroup[]>();
  const { viewer } = A;
  for (const item of items.flatMap(piecesOf)) {
    if (item.kind === 'curve') for (const line of curveOverlay(item, colour)) viewer.overlay.add(line);
    const dots = dotsOf(item);
    for (const dot of dots) viewer.overlay.add(isLost(item) ? ball(dot, 7, RED) : ball(dot, 5, colour));
    const body = bodyOf(item);
    if (dots.length || !body?.mesh.visible) continue;
    const [edge, face] = [edgeOn(body, item), faceOn(body, item)];
    if (item.kind === 'body')
      viewer.overlay.add(A.cmd?.def.outlines ? bodyOutline(body, colour) : viewer.bodyOverlay(body, colour));
    else if (edge) viewer.overlay.add(viewer.edgeOverlay(body, edge, colour));
    else if (face) addTo(faces, body, face);
  }
  for (const [body, groups] of faces)
    viewer.overlay.add(viewer.faceOverlay(body, together(body, groups), colour, opacity));
}

function together(body: DisplayedBody, groups: FaceGroup[]): FaceGroup {
  if (groups.length === 1) return groups[0];
  // Facets of one smooth region all stand for that region.
  const distinct = new Map(groups.map(group => [group.region ?? group, group]));
  return { ...groups[0], region: { idx: [...distinct.values()].flatMap(group => cornersOf(body, group)) } };
}

const bodyOf = (item: SelectionItem): DisplayedBody | undefined =>
  'body' in item ? displayedBody(item.body) : undefined;
const edgeOn = (body: DisplayedBody | undefined, item: SelectionItem): DisplayedEdge | undefined =>
  item.kind === 'edge' ? body?.edges.find(edge => edge.id === item.id) : undefined;
const faceOn = (body: DisplayedBody | undefined, item: SelectionItem) =>
  item.kind === 'face' ? body && faceGroup(body, item.faceId) : undefined;

/** Where dots are seen for a pick: at points, and where a preview has taken the edge or face away. */
export function dotsOf(item: SelectionItem): Vec3[] {
  if (item.kind !== 'point' && (!A.cmd || edgeOn(bodyOf(item), item) || faceOn(bodyOf(item), item)))
    return [];
  const places = item.kind === 'point' ? [A.cmd ? pointNow(item, A.cmd) : item.point] : placesOf(item);
  const on = item.kind === 'point' && item.on ? bodyUnder(item.on.sketch)?.key : 'body' in item && item.body;
  return on ? places.map(p => seenOn(on, p)) : places;
}

function showSnaps(item: SelectionItem & { kind: 'face' | 'point' }): void {
  const face = item.faceId != null && displayedBody(item.body)?.faces.get(item.faceId);
  if (!face) return;
  for (const { p, kind } of snapCandidates(face)) {
    const place = seenOn(item.body, p);
    A.viewer.overlay.add(kind === 'corner' ? ball(place, 4, AMBER) : ball(place, 3, COL.hover));
  }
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
