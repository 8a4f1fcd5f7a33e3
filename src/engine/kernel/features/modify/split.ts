// Bodies cut into pieces, faces divided, and the cells between bodies and planes made solid.
import { dot, sub, type Vec3 } from '../../../../base/vec';
import {
  applyOp,
  bigPlaneFace,
  boundaryCells,
  type CellTool,
  existingBody,
  findBody,
  replaceByPieces,
  splitToolShape,
} from '../../bodies';
import { nextBodyName } from '../../evaluation';
import {
  faceCentre,
  facesOf,
  fuse,
  fuseKeepingSeams,
  shellOf,
  solidsOf,
  splitBy,
  splitSolids,
} from '../../occt';
import { findFaceAt } from '../../picks';
import type { KernelShape, PlaneFrame } from '../../types';
import type { SplitTool } from '../../references';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    splitbody: SplitTool;
    splitface: SplitTool & { faces?: { p: Vec3 }[]; stype?: string };
    boundaryfill: { tools?: CellTool[]; cells: number[]; removeTools?: boolean };
  }
}

feature('splitbody', (f, bodies, sketches, _ctx, resolve) => {
  const body = existingBody(bodies, f.body);
  const pieces =
    f.curve || f.tool || f.face?.p
      ? splitSolids(body.shape, splitToolShape(f, bodies, sketches, resolve, body))
      : piecesAbout(resolve.planeOf(f.plane ?? 'XY'), body.shape);
  if (pieces.length < 2) throw new Error('The splitting tool does not cut through the body');
  replaceByPieces(bodies, body, f.id, pieces);
});

/** Those on the side of the plane's normal come first. */
function piecesAbout(plane: PlaneFrame, shape: KernelShape): KernelShape[] {
  const height = (piece: KernelShape) =>
    facesOf(piece).reduce((sum, face) => sum + dot(sub(faceCentre(face), plane.o), plane.n), 0);
  const sides = (parts: readonly KernelShape[]) => {
    const above = parts.filter(part => height(part) > 1e-9);
    return [above, parts.filter(part => !above.includes(part))];
  };
  const pieces = splitSolids(shape, bigPlaneFace(plane, shape));
  if (solidsOf(shape).length) return sides(pieces).flat();
  return sides(facesOf(pieces[0]))
    .filter(faces => faces.length)
    .map(shellOf);
}

feature('splitface', (f, bodies, sketches, _ctx, resolve) => {
  const [first] = f.faces ?? [];
  const body = findBody(bodies, f.body) ?? (first && (findFaceAt(bodies, first.p)?.body ?? findBody(bodies)));
  if (!body) throw new Error('Body not found');
  const divided = splitBy(body.shape, [splitToolShape(f, bodies, sketches, resolve, body)]);
  const pieces = solidsOf(divided);
  const shape = pieces.length > 1 ? fuseKeepingSeams(pieces) : (pieces[0] ?? divided);
  if (facesOf(shape).length <= facesOf(body.shape).length)
    throw new Error('The splitting tool does not cross the face');
  body.shape = shape;
});

feature('boundaryfill', (f, bodies, _sketches, ctx) => {
  const tools = f.tools ?? [];
  const cells = boundaryCells(bodies, tools, ctx.planes);
  const chosen = [...new Set<number>(f.cells)].flatMap(i => (cells[i] ? [cells[i].shape] : []));
  if (!chosen.length) throw new Error('Pick at least one cell');
  if (f.removeTools) {
    const kept = bodies.filter(b => !tools.some(({ body }) => body === b.key || body === b.name));
    bodies.splice(0, bodies.length, ...kept);
  }
  if ((f.op ?? 'new') !== 'new') applyOp(bodies, fuse(chosen), f.op, f.id);
  else
    bodies.push(
      ...chosen.map((shape, i) => ({ key: i ? `${f.id}:${i}` : f.id, name: nextBodyName(), shape })),
    );
});
