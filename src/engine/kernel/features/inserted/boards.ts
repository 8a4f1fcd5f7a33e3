// Printed circuit boards: one that the electronics workspace laid out, and one shaped after a flat face.
import { m4Move, m4Mul, m4Rot, scale, type Vec2, type Vec3 } from '../../../../base/vec';
import type { ProfilePick } from '../../../sketchcore/types';
import { applyOp } from '../../bodies';
import { orNone, sizeOr, warn } from '../../evaluation';
import {
  attempt,
  boxBetween,
  compound,
  cut,
  cylinder,
  detached,
  extrude,
  faceIn,
  isFlatFace,
  mirrored,
  moved,
  nameNew,
  normalAt,
  polygonFace,
  translated,
  volOf,
  wiresOfFace,
} from '../../occt';
import { findFaceAt } from '../../picks';
import type { KernelShape } from '../../types';
import { offsetFaces } from '../outlines';
import { describeFeature, feature } from '../registry';
import type { Board3d, PartBody, Placed, Side } from './board';
import { COPPER, copperOf } from './copper';
import { drilledOnce } from './drills';

declare module '../../types' {
  interface FeatureFields {
    /** Evaluated as an extrusion. */
    pcb: ProfilePick & { sketch: string; thickness?: number; layers?: number; copper?: number };
    pcb3d: { data: Board3d };
    pcbderive: {
      face: { o: Vec3 };
      clearance?: number;
      thickness?: number;
      offset?: number;
      holes?: boolean;
      flip?: boolean;
      layers?: number;
    };
  }
}

const ORIGIN: Vec3 = [0, 0, 0];
const UP: Vec3 = [0, 0, 1];
const PLAIN_OUTLINE: Vec2[] = [[0, 0], [60, 0], [60, 40], [0, 40]]; // biome-ignore format: a rectangle

const put = (shape: KernelShape, { x, y, rot = 0 }: Placed, z: number): KernelShape =>
  moved(shape, m4Mul(m4Move([x, y, z]), m4Rot(rot, ORIGIN, UP)));

describeFeature('pcb', { fromAreas: true });
feature('pcb3d', (f, bodies, _sketches, { comps }) => {
  const board = f.data ?? {};
  const t = sizeOr(board.thickness, 1.6, 'thickness');
  comps.list.push({ id: f.id, name: f.name || 'PCB', parent: null, transform: null });
  const add = (key: string, name: string, shape: KernelShape) =>
    bodies.push({ key: `${f.id}:${key}`, name, shape, comp: f.id });

  add('board', 'Board', drilledBoard(board, t));
  for (const side of ['top', 'bottom'] as const) {
    const copper = copperOf(board, side, side === 'top' ? t : -COPPER);
    if (copper) add(`cu_${side}`, side === 'top' ? 'Copper Top' : 'Copper Bottom', copper);
  }
  for (const { body, ...part } of board.parts ?? []) {
    if (!body) continue;
    const shape = attempt(() => partShape(body, part.side));
    const lift = body.dz ?? 0;
    if (!shape || !(volOf(shape) > 0)) warn(`${part.ref} has no size and is left out`);
    else {
      if (board.named) nameNew(shape, part.key ?? part.ref);
      const placed =
        part.side === 'bottom' ? put(mirrored(shape, ORIGIN, UP), part, -lift) : put(shape, part, t + lift);
      add(part.key ?? part.ref, part.ref, placed);
    }
  }
});

function drilledBoard({ outline = [], holes = [] }: Board3d, t: number): KernelShape {
  const corners = (outline.length >= 3 ? outline : PLAIN_OUTLINE).map(([x, y]): Vec3 => [x, y, 0]);
  const plain = extrude(polygonFace(corners), [0, 0, t]);
  nameNew(plain);
  const drills = drilledOnce(holes).map(({ x, y, d, id, key = id }) => {
    const drill = cylinder(d / 2, t + 0.2, [x, y, -0.1], UP);
    // By their number alone, a joint would go to another hole when a part before it is deleted.
    if (key) nameNew(drill, key);
    return drill;
  });
  if (!drills.length) return plain;
  const drilled = attempt(() => cut(plain, drills));
  if (drilled && volOf(drilled) > 0) return drilled;
  warn('The holes could not be drilled — the board is shown without them');
  return plain;
}

function partShape(
  { kind, d = 0, z = 0, len = 0, w = 0, h = 0, ox = 0, oy = 0 }: PartBody,
  side?: Side,
): KernelShape {
  if (kind === 'cyl') return cylinder(d / 2, z, ORIGIN, UP);
  if (kind === 'cylx') return cylinder(d / 2, len, [-len / 2, 0, d / 2], [1, 0, 0]);
  // A part on the bottom is mirrored, as its pads are.
  const x = side === 'bottom' ? -ox : ox;
  return boxBetween([x - w / 2, oy - h / 2, 0], [x + w / 2, oy + h / 2, z]);
}

describeFeature('pcbderive', { wholeFaces: true });
feature('pcbderive', (f, bodies) => {
  const found = findFaceAt(bodies, f.face?.o);
  if (!found) throw new Error('Pick the flat face the board should follow');
  if (!isFlatFace(found.face)) throw new Error('Pick a flat face');
  const n = scale(normalAt(found.face), f.flip ? -1 : 1);
  const clearance = orNone(f.clearance, 'clearance');
  const thickness = sizeOr(f.thickness, 1.6, 'thickness');
  if (thickness < 0) throw new Error('Board thickness must be more than zero');

  // With edges of its own, or the part would change with the board.
  const { outer, holes } = wiresOfFace(detached(found.face));
  const slabs = (wire: KernelShape, by: number) =>
    grown(wire, by).map(face => extrude(face, scale(n, thickness)));
  const plates = slabs(outer, -clearance);
  const cutOuts = f.holes === false ? [] : holes.map(hole => slabs(hole, clearance));
  const lost = cutOuts.filter(tools => !tools.length).length;
  if (lost)
    warn(`${lost === 1 ? 'A hole' : `${lost} holes`} of the face could not be carried into the board`);
  const whole = plates.length > 1 ? compound(plates) : plates[0];
  const board = whole && cutOuts.flat().length ? cut(whole, cutOuts.flat()) : whole;
  if (!board || !(volOf(board) > 0)) throw new Error('The clearance is too big for this face');
  applyOp(bodies, f.offset ? translated(board, scale(n, Number(f.offset))) : board, 'new', f.id);
});

/** The faces within a closed wire that has moved outwards; none where nothing is left or it cannot. */
function grown(wire: KernelShape, by: number): KernelShape[] {
  const face = faceIn(wire);
  return by ? offsetFaces(face, by) : [face];
}
