// Closed linkages, such as crank, rod and slider. The joints of a loop that nobody drives take the
// values that keep the loop closed, found by Newton steps from the rest position.
import { Sets } from '../../base/sets';
import { add, type Mat4, m4I, m4Inverse, m4Mul, m4Pt, sub, type Vec3 } from '../../base/vec';
import type { DatumAxis } from '../kernel/types';
import { AT_REST, placementOf, slides, turns } from './joints';
import type { Drive, Joint, JointDrives, Mechanism } from './types';

/** A joint between two parts; part 0 is the ground. */
interface Edge {
  id: string;
  kind: string;
  axis: DatumAxis;
  from: number;
  to: number;
}

/** Small enough for the linkage not to snap over into its mirror image, in degrees or millimetres. */
const STRIDE = 6;
const MOST_STRIDES = 240;
const CLOSED = 1e-6; // mm
/** The two sides of a joint must agree at these points around its origin. */
const PROBES: Vec3[] = [[0, 0, 0], [10, 0, 0], [0, 10, 0]]; // biome-ignore format: points

/** The place of every component, and what each joint does: what a driven part carries goes along with it. */
export function assemble(
  mechanism: Mechanism,
  drives: JointDrives,
): { places: Map<string, Mat4>; values: JointDrives } {
  const { edges, partOf } = graphOf(mechanism);
  const driveOf = ({ id, kind }: Edge): Drive =>
    kind !== 'rigid' && Object.hasOwn(drives, id) ? drives[id] : AT_REST;
  // Where two joints that do not agree move one part, the one that was driven last holds.
  const order = Object.keys(drives);
  const latestFirst = [...edges].sort((a, b) => order.indexOf(b.id) - order.indexOf(a.id));
  const values = new Map(latestFirst.map(edge => [edge, driveOf(edge)]));
  for (const linkage of linkagesOf(edges, partOf.size + 1)) {
    const solved = linkage.some(edge => Object.hasOwn(drives, edge.id)) && solve(linkage, drives);
    for (const [edge, value] of solved || []) values.set(edge, value);
  }
  const { places } = assembled(values);
  return {
    places: new Map(
      [...partOf].flatMap(([comp, part]) => (places.has(part) ? [[comp, places.get(part)!]] : [])),
    ),
    values: Object.fromEntries([...values].map(([{ id }, value]) => [id, value])),
  };
}

/** A rigid group is one part; what no joint moves belongs to the ground. */
function graphOf({ joints, rigid }: Mechanism) {
  const placed = [...joints.values()].filter(joint => joint.axis);
  const movable = [...placed.map(joint => joint.comp2), ...broughtAlong(placed, rigid)];
  const comps = [...new Set([...movable, ...rigid.flat()])];
  const sets = new Sets(comps.length);
  // A group that holds both sides of a joint would keep it from moving.
  const holds = (group: string[]) =>
    placed.some(
      ({ kind, comp1, comp2 }) => kind !== 'rigid' && group.includes(comp2) && group.includes(comp1!),
    );
  for (const group of rigid.filter(one => !holds(one)))
    for (const comp of group) sets.join(comps.indexOf(comp), comps.indexOf(group[0]));
  const moving = new Set(movable.map(comp => sets.root(comps.indexOf(comp))));
  const partOf = new Map(comps.map((comp, i) => [comp, moving.has(sets.root(i)) ? sets.root(i) + 1 : 0]));
  const edges = placed.map(({ id, kind, axis, comp1, comp2 }): Edge => {
    return { id, kind, axis: axis!, from: partOf.get(comp1 ?? '') ?? 0, to: partOf.get(comp2)! };
  });
  return { edges: edges.filter(edge => edge.from !== edge.to), partOf };
}

/** What stood still until a later joint brought it along to a part that does. */
function broughtAlong(joints: Joint[], rigid: string[][]): string[] {
  const seconds = new Set(joints.map(joint => joint.comp2));
  const brought = new Set(joints.flatMap(({ axis }) => axis?.brought ?? []));
  const still = joints.flatMap(({ comp1 }) => (seconds.has(comp1!) || brought.has(comp1!) ? [] : [comp1]));
  const held = new Set<string | null | undefined>(still);
  for (const comp of held)
    for (const { comp1, comp2 } of joints) {
      if (comp1 === comp) held.add(comp2);
      if (comp2 === comp) held.add(comp1);
    }
  const isTied = (comp: string) =>
    rigid.some(group => group.includes(comp) && group.some(other => still.includes(other)));
  return [...brought].filter(comp => held.has(comp) && !isTied(comp));
}

/** The joints that lie on loops, in groups that hang together other than through the ground. */
function linkagesOf(all: Edge[], parts: number): Edge[][] {
  let edges = all;
  for (let before = -1; before !== edges.length; ) {
    before = edges.length;
    const joints = new Int32Array(parts);
    for (const part of edges.flatMap(edge => [edge.from, edge.to])) joints[part]++;
    edges = edges.filter(edge => [edge.from, edge.to].every(part => !part || joints[part] > 1));
  }
  const sets = new Sets(parts);
  for (const { from, to } of edges) if (from && to) sets.join(from, to);
  const rootOf = (edge: Edge) => sets.root(edge.to || edge.from);
  return [...new Set(edges.map(rootOf))].map(root => edges.filter(edge => rootOf(edge) === root));
}

function solve(edges: Edge[], drives: JointDrives): Map<Edge, Drive> | null {
  const driven = edges.filter(edge => edge.kind !== 'rigid' && Object.hasOwn(drives, edge.id));
  const free = edges
    .filter(edge => !driven.includes(edge))
    .flatMap(edge => [
      ...(turns(edge.kind) ? [{ edge, key: 'angle' as const }] : []),
      ...(slides(edge.kind) ? [{ edge, key: 'dist' as const }] : []),
    ]);
  const values = new Map<Edge, Drive>(edges.map(edge => [edge, { ...AT_REST }]));
  const assembleWith = (x: number[]) => {
    for (const [i, { edge, key }] of free.entries()) values.get(edge)![key] = x[i];
    return assembled(values);
  };

  const way = Math.max(0, ...driven.flatMap(({ id }) => [drives[id].angle, drives[id].dist].map(Math.abs)));
  const strides = Math.min(MOST_STRIDES, Math.ceil(way / STRIDE) || 1);
  let x: number[] | null = free.map(() => 0);
  for (let k = 1; x && k <= strides; k++) {
    for (const edge of driven) {
      const { angle, dist } = drives[edge.id];
      values.set(edge, { angle: (angle * k) / strides, dist: (dist * k) / strides });
    }
    x = newton(x, trial => assembleWith(trial).gaps);
  }
  if (x) assembleWith(x);
  return x && values;
}

/**
 * Walks out from the ground, along the first joint that can be reached each time. Each joint between two parts that are
 * placed already gives its gaps.
 */
function assembled(values: Map<Edge, Drive>) {
  const places = new Map<number, Mat4>([[0, m4I()]]);
  const gaps: number[] = [];
  const open = [...values.keys()];
  const isReached = ({ from, to }: Edge) => places.has(from) || places.has(to);
  for (let next = open.findIndex(isReached); next >= 0; next = open.findIndex(isReached)) {
    const [edge] = open.splice(next, 1);
    const [one, two] = [places.get(edge.from), places.get(edge.to)];
    const step = placementOf(edge.axis, values.get(edge)!);
    if (!one) places.set(edge.from, m4Mul(two!, m4Inverse(step)));
    else if (!two) places.set(edge.to, m4Mul(one, step));
    else
      for (const probe of PROBES) {
        const p = add(edge.axis.o, probe);
        gaps.push(...sub(m4Pt(one, m4Pt(step, p)), m4Pt(two, p)));
      }
  }
  return { places, gaps };
}

const dotOf = (a: number[], b: number[]) => a.reduce((sum, v, i) => sum + v * b[i], 0);

/** Gauss-Newton with slight damping, for freedoms that the loop leaves open. Null when the gaps stay. */
function newton(start: number[], gapsAt: (x: number[]) => number[]): number[] | null {
  const H = 1e-5;
  let x = start;
  for (let round = 0; round < 30; round++) {
    const gaps = gapsAt(x);
    if (gaps.every(gap => Math.abs(gap) < CLOSED)) return x;
    const slopes = x.map((_, i) =>
      gapsAt(x.map((v, j) => (i === j ? v + H : v))).map((g, r) => (g - gaps[r]) / H),
    );
    const rows = slopes.map((a, i) => [
      ...slopes.map((b, j) => dotOf(a, b) + (i === j ? 1e-9 : 0)),
      -dotOf(a, gaps),
    ]);
    for (const [i, pivot] of rows.entries())
      for (const row of rows) {
        const factor = row === pivot ? 0 : row[i] / pivot[i];
        for (let j = i; j < row.length; j++) row[j] -= factor * pivot[j];
      }
    const step = rows.map((row, i) => row[x.length] / row[i]);
    // Near a dead centre a full step would leap to another assembly of the linkage.
    const part = Math.min(1, (4 * STRIDE) / Math.max(...step.map(Math.abs)));
    x = x.map((v, i) => v + part * step[i]);
  }
  return null;
}
