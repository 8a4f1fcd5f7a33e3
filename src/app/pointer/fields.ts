// How the selection fields of a command take a click: one rule for each kind of field.
import { m4Inverse, m4Pt, type Vec3 } from '../../base/vec';
import { bendAt } from '../../engine/sheetmetal/fold-maps';
import type { Command, DialogField, SelFilter } from '../commands/types';
import { bodyUnder, displayedBody } from '../display/displayed-body';
import { lookForEnds } from '../display/loose-ends';
import { displaySketches } from '../display/sketches';
import { dotsOf } from '../display/overlay';
import { edgesUnder } from '../commands/kit/rounded';
import { pickConstruction } from '../selection/construction';
import { madeHere } from '../selection/corners';
import { pickToItem, pickAt } from '../selection/items';
import type { PickFilter, SelectionItem } from '../selection/types';
import { keyFor } from '../shell/keys/keymap';
import { A } from '../state';
import { isBehind, itemAt } from './pick';

/** Where the pointer is, and what is asked for there. */
interface Aim {
  x: number;
  y: number;
  filter: PickFilter;
  field: DialogField;
}
interface Click extends Aim {
  cmd: Command;
}
/** A text says what the field wants; null ignores the click. */
type Answer = SelectionItem | string | null;

/** What the preview has made turns about its axis, and cannot be that. */
function ownBodies(): Set<string> {
  const id = A.cmd?.preview?.id;
  const keys = A.viewer.bodies.map(({ key }) => key);
  return new Set(keys.filter(key => id && (key === id || key.startsWith(`${id}:`))));
}

/** For fields that take construction geometry: that first, else a face, an edge or a point of a body. */
export function datumOrPart({ x, y, filter: wanted, field }: Aim): SelectionItem | null {
  const filter = field.sketchLines ? { ...wanted, skip: ownBodies() } : wanted;
  const datum = pickConstruction(x, y, [filter.planes ? 'plane' : filter.axes ? 'axis' : 'cpoint']);
  if (datum) return datum;
  // A corner lies on edges, which would hide it.
  if (filter.cpoints && field.snap) return itemAt(x, y, { faces: true, points: true, want: 'point' });
  const item = pickToItem(pickAt(x, y, filter), filter.cpoints ? 'point' : undefined);
  if (filter.planes) return item?.kind === 'face' && (item.planar || field.anyFace) ? item : null;
  return item?.kind === (filter.axes ? 'edge' : 'point') ? item : null;
}

export function profileAt(x: number, y: number): SelectionItem | null {
  const hit = A.sketcher.pickProfile(x, y);
  return hit ? { kind: 'profile', sketch: hit.sk, region: hit.region } : null;
}

export function curveAt(x: number, y: number): SelectionItem | null {
  const hit = A.sketcher.pickCurve(x, y);
  if (!hit) return null;
  const away = bodyUnder(hit.sketch)?.away;
  const point = away ? m4Pt(m4Inverse(away), hit.point) : hit.point;
  return { kind: 'curve', sketch: hit.sketch, entity: hit.entity, point };
}

/** A straight line of a sketch. */
export function lineAt(x: number, y: number): SelectionItem | null {
  const curve = curveAt(x, y);
  if (curve?.kind !== 'curve') return null;
  const { entities } = A.result.sketches[curve.sketch].feature;
  return entities.some(({ id, t }) => id === curve.entity && t === 'line') ? curve : null;
}

const part = ({ x, y, filter, field }: Click): Answer => {
  const item = itemAt(x, y, filter);
  return item && field.planar && !(item.kind === 'face' && item.planar) ? 'Pick a flat face' : item;
};

/** Whoever clicks into an outline that only looks closed hears that it is open, and sees where. */
function openHere({ x, y, cmd }: Click): string | null {
  const sketches = Object.values(A.result.sketches).toReversed();
  const inDialog = sketches.filter(({ feature }) => feature.id === cmd.profileSketch);
  for (const { feature, plane } of [...inDialog, ...sketches]) {
    const place = A.sketcher.pointOn(plane, x, y);
    const ends = place ? lookForEnds(feature.id, place) : [];
    if (!ends.length) continue;
    displaySketches(false);
    const [where, them] = ends.length > 1 ? [`${ends.length} ends`, 'them'] : ['end', 'it'];
    return `This outline is open at the ${where} marked in the sketch. Edit the sketch and join ${them}, with Extend for instance.`;
  }
  return null;
}

/** Whoever clicks a face in place of an area hears what the command takes, and what moves faces. */
function noProfile(click: Click): string | null {
  const { x, y, cmd } = click;
  const open = openHere(click);
  if (open) return open;
  if (pickAt(x, y, { faces: true })?.kind !== 'face') return null;
  const key = keyFor('presspull');
  const instead = cmd.def.feature === 'extrude' ? ` Press Pull${key && ` (${key})`} moves faces.` : '';
  return `${cmd.def.name} takes closed sketch profiles.${instead}`;
}

/** What the field holds already and the view shows as a dot: a click on that takes it back. */
function dotAt({ x, y, field, cmd }: Click): SelectionItem | undefined {
  const held: SelectionItem[] = field.single ? [] : (cmd.values[field.key] ?? []);
  const isUnder = (place: Vec3) => {
    const [dotX, dotY] = A.viewer.toScreen(place);
    return Math.hypot(dotX - x, dotY - y) < 7 && !isCovered(place, x, y);
  };
  return held.find(item => dotsOf(item).some(isUnder));
}

/** Give or take what a rounding adds in a corner. */
const isCovered = (p: Vec3, x: number, y: number): boolean => isBehind(p, x, y, 20);

/** A round or a bevel that the preview has put in the place of a picked edge: a click on it takes the edge back. */
function cornerAt({ x, y, field, cmd }: Click): SelectionItem | undefined {
  const hit = field.corners && pickAt(x, y, { faces: true, edges: true });
  const shape = hit && displayedBody(hit.body)?.shape;
  if (!shape) return undefined;
  const { faces, edges } = madeHere(shape);
  const isMade = hit.kind === 'edge' ? edges.has(hit.edge.id) : faces.has(hit.faceId ?? -1);
  if (!isMade) return undefined;
  const held: SelectionItem[] = cmd.values[field.key] ?? [];
  const [first, ...others] = edgesUnder(hit.body, hit.point.toArray() as Vec3, held, cmd);
  if (others.length) cmd.values[field.key] = held.filter(one => !others.includes(one));
  return first;
}

const dotOrPart = (click: Click): Answer => dotAt(click) ?? part(click) ?? cornerAt(click) ?? null;

const RULES: Record<SelFilter, (click: Click) => Answer> = {
  bodies: part,
  faces: dotOrPart,
  edges: dotOrPart,
  points: dotOrPart,
  planes: click =>
    datumOrPart(click) ??
    (click.field.anyFace
      ? 'Pick a face, a surface or a construction plane'
      : 'Pick a flat face or a construction plane'),
  axes(click) {
    const line = click.field.sketchLines && lineAt(click.x, click.y);
    if (line) return line;
    // A flat face tells a direction too.
    const face = click.field.planar ? pickToItem(A.viewer.pick(click.x, click.y, { faces: true })) : null;
    const flat = face?.kind === 'face' && face.planar ? face : null;
    return datumOrPart(click) ?? flat ?? 'Pick an edge or a construction axis';
  },
  cpoints: click => datumOrPart(click) ?? 'Pick a point',
  curves: ({ x, y }) => curveAt(x, y) ?? 'Click a sketch curve (make the sketch visible first)',
  lprofiles: click => profileAt(click.x, click.y) ?? noProfile(click),
  profiles(click) {
    const { x, y, cmd } = click;
    const hit = profileAt(x, y);
    if (hit?.kind !== 'profile') return noProfile(click);
    if (cmd.values.sketch !== hit.sketch) {
      cmd.values.sketch = cmd.profileSketch = hit.sketch;
      cmd.values.profiles = [];
    }
    cmd.toggleProfile(hit.region);
    return null;
  },
  flangeedge: ({ x, y }) =>
    profileAt(x, y) ??
    pickToItem(pickAt(x, y, { edges: true })) ??
    'Pick an edge of a sheet, or a closed sketch profile for the first sheet',
  splittool({ x, y }) {
    const found = pickConstruction(x, y, ['plane']) ?? curveAt(x, y);
    if (found) return found;
    const hit = pickAt(x, y, { faces: true });
    if (hit?.kind !== 'face') return 'Pick a construction plane, a face, a sketch curve or a surface body';
    return pickToItem(hit, hit.bodyRef.surface ? 'body' : undefined);
  },
  bendfaces({ x, y }) {
    const face = pickToItem(pickAt(x, y, { faces: true }));
    if (face?.kind !== 'face') return null;
    const bend = bendAt(face.point, A.result.bends);
    return bend
      ? { kind: 'bendref', id: bend.id, point: face.point }
      : 'Click a bend (the round face between two flat faces)';
  },
};

export const fieldPick = (click: Click): Answer => RULES[click.field.filter ?? 'bodies'](click);
