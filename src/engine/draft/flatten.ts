// The document as coloured polylines, fills and lines of text: what is printed.
import type { Vec2 } from '../../base/vec';
import { add, sub } from '../../base/vec2';
import { activeColor, onPaper, type Rgb } from './colors';
import { line, loopPoly } from './curves';
import { pictureOf } from './dimensions';
import { blockOf, layerOf, ltypeOf } from './document';
import { hatchLines, isSolid } from './hatch';
import { applyM, IDENTITY, insertMatrix, lengthFactor, type Matrix, mulM, rotationOf } from './matrix';
import { strokes } from './strokes';
import { mtextRows } from './text';
import type { Draft, DraftColor, DraftPrimitive, Insert, Shape, Text } from './types';

/**
 * Points are already placed in the document and colours resolved, so a printer needs neither
 * blocks nor layers. A line without `dash` is solid.
 */
export type FlatPiece = { rgb: Rgb } & (
  | { t: 'poly'; pts: Vec2[]; fill?: boolean; dash?: number[]; w?: number }
  | { t: 'fill'; loops: Vec2[][] }
  | Text
);

export type Leaf = Exclude<Shape, Insert>;
/** How a line is drawn, with all that it inherits; `dashes` are those of its line type. */
export interface Look {
  color: DraftColor;
  dashes: number[];
}
export type Visit = (e: Leaf, M: Matrix, look: Look) => void;

/**
 * Ends the descent when a block contains itself: inserts at depths 0 to 8 are opened, one at depth
 * 9 is not.
 */
const DEEPEST = 8;

/** Goes down through inserts to what is shown of them, handing down placement, layer and look. */
export function walk(D: Draft, e: Shape, M: Matrix, visit: Visit, inherit?: Look, depth = 0): void {
  // Worked out for an insert too, since its look is what its children inherit.
  const look = { color: activeColor(D, e, inherit?.color), dashes: ltypeOf(D, e, inherit?.dashes) };
  if (e.t !== 'insert') {
    visit(e, M, look);
    return;
  }
  const block = blockOf(D, e.name);
  if (!block || depth > DEEPEST) return;
  // The insert's own matrix acts first and `M` after it, so nested placements build up from the
  // inside out.
  const placed = mulM(M, insertMatrix(e, block));
  for (const child of block.ents) {
    // A child on layer '0' is not tested, because it takes the layer of the insert, which was
    // tested before the walk came here.
    if (child.layer !== '0' && !layerOf(D, child).on) continue;
    const floats = (child.layer || '0') === '0';
    // A copy, as other inserts share the block's entities. `??` keeps a child's colour 0, which is
    // a value of its own.
    const shown = floats ? { ...child, layer: e.layer, color: child.color ?? e.color } : child;
    walk(D, shown, placed, visit, look, depth + 1);
  }
}

/**
 * Null means that the entity is stroked by `strokes`, with its line type and width.
 */
function primitives(e: Leaf, D: Draft): DraftPrimitive[] | null {
  switch (e.t) {
    case 'text':
      return [e];
    case 'mtext':
      return mtextRows(e);
    case 'dim':
    case 'leader':
      return pictureOf(e, D);
    case 'hatch':
      return hatchLines(e, 6000).map(([a, b]) => line(a, b));
    case 'point':
      return [0, 1].map(axis => {
        const arm: Vec2 = axis ? [0, 0.5] : [0.5, 0];
        return line(sub(e.p, arm), add(e.p, arm));
      });
    default:
      return null;
  }
}

function piecesOf(e: Leaf, M: Matrix, rgb: Rgb, dashes: number[], D: Draft): FlatPiece[] {
  const f = lengthFactor(M);
  const place = (pts: Vec2[]) => pts.map(p => applyM(M, p));
  // Must come before `primitives`: a solid hatch has no line families, so it would come out empty.
  if (e.t === 'hatch' && isSolid(e))
    return [{ t: 'fill', loops: e.loops.map(loop => place(loopPoly(loop))), rgb }];
  const prims = primitives(e, D);
  if (prims)
    return prims.map(prim => {
      if (prim.t === 'line') return { t: 'poly', pts: place([prim.a, prim.b]), rgb };
      if (prim.t === 'poly') return { ...prim, pts: place(prim.pts), rgb };
      const { s, ha, va, wf, rot = 0 } = prim;
      return { t: 'text', p: applyM(M, prim.p), h: prim.h * f, s, rot: rot + rotationOf(M), ha, va, wf, rgb };
    });
  // Gaps are negative in a line type, but here their place in the list tells them apart: [12.7,
  // -6.35] with `lts` 2 becomes [25.4, 12.7]. A factor of 0 counts as 1.
  const dash = dashes.map(length => Math.abs(length) * D.ltscale * (e.lts || 1) * f);
  const w = e.t === 'pline' ? (e.w ?? 0) * f : 0;
  return strokes(e, D, 0.005).map(pts => ({
    t: 'poly',
    pts: place(pts),
    rgb,
    w,
    ...(dash.length && { dash }),
  }));
}

export function flatten(D: Draft, dark = false): FlatPiece[] {
  const pieces: FlatPiece[] = [];
  const visit: Visit = (e, M, { color, dashes }) => {
    // The points that hold a dimension of another program are not printed.
    if ((e.t === 'line' && e.inf) || (e.t === 'point' && e.layer?.toLowerCase() === 'defpoints')) return;
    // A polyline of fewer than two points has nothing to stroke; fills and texts pass.
    for (const piece of piecesOf(e, M, onPaper(color, dark), dashes, D))
      if (piece.t !== 'poly' || piece.pts.length > 1) pieces.push(piece);
  };
  // Only top-level layers are tested here; `walk` tests those inside blocks.
  for (const e of D.ents) if (layerOf(D, e).on) walk(D, e, IDENTITY, visit);
  return pieces;
}
