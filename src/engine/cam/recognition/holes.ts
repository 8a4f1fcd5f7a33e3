// Round holes along Z, and which of them a tool reaches from above.
import { normAng, TAU } from '../../../base/vec2';
import { triangleNormal } from '../geometry/outlines';
import type { Box, CamBody, CamFace, MachiningContext, RecognizedHole } from '../types';
import { Zone } from '../geometry/zone';

const SAME = 1e-3;
/** A keyway leaves more of a hole's wall than this; a rounded corner or the end of a slot less. */
const WHOLE = 0.8 * TAU;

/** Where a face's axis stands, if it runs along Z. */
const uprightAxis = ({ axis }: CamFace) =>
  axis && Math.hypot(axis.d[0], axis.d[1]) < 1e-4 ? { x: axis.o[0], y: axis.o[1] } : null;

export const sameAxis = (a: { x: number; y: number }, b: { x: number; y: number }): boolean =>
  Math.hypot(a.x - b.x, a.y - b.y) < SAME;

type Arc = [from: number, to: number];
type Wall = Omit<RecognizedHole, 'through'> & { arcs: Arc[] };

/** A cylinder along Z that looks at its own axis. */
function wallOf({ mesh }: CamBody, face: CamFace): Wall | null {
  const at = face.surface === 'cylinder' && uprightAxis(face);
  if (!at) return null;
  const corner = (t: number, k: number) => {
    const v = 3 * mesh.idx[3 * t + k];
    return [mesh.pos[v] - at.x, mesh.pos[v + 1] - at.y];
  };
  let outwards = 0;
  const arcs = face.triangles.flatMap((t): Arc[] => {
    const [[x, y], n] = [corner(t, 0), triangleNormal(mesh, t)];
    outwards += x * n[0] + y * n[1];
    const turns = [0, 1, 2].map(k => corner(t, k)).map(([u, v]) => Math.atan2(x * v - y * u, x * u + y * v));
    const from = normAng(Math.atan2(y, x) + Math.min(...turns));
    return [[from, from + Math.max(...turns) - Math.min(...turns)]];
  });
  if (outwards > 0) return null;
  return { ...at, dia: 2 * face.axis!.r, top: face.box.max[2], bottom: face.box.min[2], face, arcs };
}

function covered(arcs: Arc[]): number {
  let [sum, reached] = [0, 0];
  for (const [from, to] of arcs.sort((a, b) => a[0] - b[0])) {
    sum += Math.max(0, to - Math.max(from, reached));
    reached = Math.max(reached, to);
  }
  return sum;
}

export function findHoles(bodies: CamBody[], modelBox: Box): RecognizedHole[] {
  let walls: Wall[] = [];
  for (const wall of bodies.flatMap(body => body.faces.flatMap(face => wallOf(body, face) ?? []))) {
    const joins = (other: Wall) =>
      sameAxis(wall, other) &&
      Math.abs(wall.dia - other.dia) < SAME &&
      wall.bottom < other.top + SAME &&
      other.bottom < wall.top + SAME;
    const [first, ...rest] = walls.filter(joins);
    if (!first) walls.push(wall);
    for (const other of first ? [wall, ...rest] : []) {
      first.top = Math.max(first.top, other.top);
      first.bottom = Math.min(first.bottom, other.bottom);
      first.arcs = first.arcs.concat(other.arcs);
    }
    if (rest.length) walls = walls.filter(other => !rest.includes(other));
  }
  return walls
    .filter(({ top, bottom, arcs }) => top - bottom >= 0.1 && covered(arcs) > WHOLE)
    .map(({ arcs, ...hole }) => ({ ...hole, through: hole.bottom <= modelBox.min[2] + SAME }));
}

/** The holes with no material above them. */
export function openHoles(ctx: MachiningContext): RecognizedHole[] {
  const above = new Map<number, Zone>();
  return ctx.holes().filter(({ x, y, dia, top }) => {
    if (!above.has(top)) above.set(top, new Zone(ctx.shadow(top + SAME)));
    const zone = above.get(top)!;
    return !zone.has([x, y]) && zone.distance([x, y]) > dia / 2 - 0.02;
  });
}

/** Holes of one size and depth share it. */
export const groupKey = ({ dia, through, top, bottom }: RecognizedHole): string =>
  `${dia.toFixed(2)}|${through ? 'T' : (top - bottom).toFixed(1)}`;

/** Where a tool first meets the part on a hole's axis: a counterbore or countersink may not be cut yet. */
export function mouthOf(ctx: MachiningContext, hole: RecognizedHole): number {
  let top = hole.top;
  for (const { faces } of ctx.bodies)
    for (const face of faces) {
      const at = uprightAxis(face);
      if (at && sameAxis(at, hole)) top = Math.max(top, face.box.max[2]);
    }
  return top;
}
