// Takes entities apart into lines and arcs, and chains those into polylines again.
import type { Vec2 } from '../../base/vec';
import { dist } from '../../base/vec2';
import { type ArcEntity, type CircleEntity, intersectionsOn, type LineEntity } from '../sketchcore';
import { arcAt, line, plineSegs, straight, sweep } from './curves';
import { pictureOf } from './dimensions';
import { BY_BLOCK, blockOf, layerOf, present, styleOf } from './document';
import { insertMatrix } from './matrix';
import { strokes } from './strokes';
import { mtextRows } from './text';
import { transform } from './transform';
import type { Arc, Circle, Draft, DraftPrimitive, Insert, Line, Pline, Shape, Vertex } from './types';

/** What the geometry of sketches can cross, trim and arrange. */
export type SimplePiece = LineEntity | CircleEntity | ArcEntity;

/** The geometry alone, without id or style. */
export function bare(e: Line | Arc): Line | Arc;
export function bare(e: Line | Arc | Circle): Line | Arc | Circle;
export function bare(e: Line | Arc | Circle): Line | Arc | Circle {
  if (e.t === 'line') return line(e.a, e.b);
  const { c, r } = e;
  // The end angle is rebuilt from the sweep, so it is not below the start: an arc from 5 to 1
  // radians has sweep 2.28 and becomes 5 to 7.28.
  return e.t === 'circle' ? { t: 'circle', c, r } : { t: 'arc', c, r, a0: e.a0, a1: e.a0 + sweep(e) };
}

/**
 * Whole entities keep their id; parts get the id of their source and an index, so a caller can
 * trace a part back.
 */
export function simple(e: Shape, D: Draft, depth = 0): SimplePiece[] {
  const numbered = (pieces: (Line | Arc)[]) => pieces.map((one, i) => ({ ...bare(one), id: `${e.id}:${i}` }));
  switch (e.t) {
    case 'line':
    case 'circle':
    case 'arc':
      return [{ ...bare(e), id: e.id ?? '' }];
    case 'pline':
      return numbered(plineSegs(e));
    case 'ellipse':
    case 'spline': {
      const [pts] = strokes(e, D);
      // The index counts from the shortened list, so `pts[i]` is the point before `p`.
      return numbered(pts.slice(1).map((p, i) => line(pts[i], p)));
    }
    case 'insert':
      // Inserts are opened at depths 0 to 3. The limit ends the recursion when a block contains
      // itself, directly or through others.
      return depth > 3 ? [] : placed(e, D).flatMap(child => simple(child, D, depth + 1));
    default:
      return [];
  }
}

export function crossings(pieces: SimplePiece[], others: SimplePiece[]): Vec2[] {
  const found: Vec2[] = [];
  for (const piece of pieces)
    for (const p of intersectionsOn(piece, others)) if (found.every(q => dist(p, q) >= 1e-6)) found.push(p);
  return found;
}

/** The contents of the block where the insert puts them. */
export function placed(e: Insert, D: Draft): Shape[] {
  const block = blockOf(D, e.name);
  if (!block) return [];
  const M = insertMatrix(e, block);
  // `transform` hands back copies with new ids, so the block's own entities stay as they are and
  // two inserts of one block share no ids.
  return block.ents.map(child => transform(child, M));
}

function shapeOf(prim: DraftPrimitive): Shape {
  // Primitives other than `poly` are shapes already. A filled `poly` becomes a solid hatch, an
  // unfilled one an open polyline.
  if (prim.t !== 'poly') return prim;
  const pts = prim.pts.map(straight);
  return prim.fill ? { t: 'hatch', loops: [pts], pat: 'SOLID' } : { t: 'pline', pts, closed: false };
}

export const sidesOf = (e: Pline): (Line | Arc)[] =>
  plineSegs(e).map(seg => ({ ...bare(seg), ...styleOf(e) }));

/** A list that holds the entity itself when it does not break. */
export function explode(e: Shape, D: Draft): Shape[] {
  // The style is spread last, so what `styleOf` gives for the source wins over the piece's own.
  const styled = (pieces: Shape[]) => pieces.map(piece => ({ ...piece, ...styleOf(e) }));
  switch (e.t) {
    case 'pline':
      return sidesOf(e);
    case 'insert':
      return placed(e, D).map(child => {
        // Contents on layer '0', or on none, move to the layer of the insert; the others stay on
        // theirs.
        const layer = child.layer && child.layer !== '0' ? child.layer : e.layer;
        // Colour 0 means that the insert decides, so the child takes its colour from there.
        const color = child.color === 0 ? e.color : child.color;
        // Its own layer may have another line type than that of the insert.
        const inherited = e.lt ?? (layer === e.layer ? undefined : layerOf(D, e).lt);
        return present({ ...child, layer, color, lt: child.lt === BY_BLOCK ? inherited : child.lt });
      });
    case 'dim':
    case 'leader':
      return styled(pictureOf(e, D).map(shapeOf));
    case 'mtext':
      return styled(mtextRows(e, 0));
    case 'hatch':
      return styled(e.loops.map(pts => ({ t: 'pline', pts, closed: true })));
    default:
      return [e];
  }
}

// ---------- chains

interface Link {
  from: Vec2;
  to: Vec2;
  bulge: number;
  piece: Line | Arc;
}

function linksOf(piece: Line | Arc): Link[] {
  if (piece.t === 'line') return [{ from: piece.a, to: piece.b, bulge: 0, piece }];
  // One bulge cannot hold a full turn.
  const halves = dist(arcAt(piece, 0), arcAt(piece, 1)) < 1e-9 * piece.r && sweep(piece) > Math.PI ? 2 : 1;
  // For a full turn in one piece this would be the tangent of π/2, which has no usable value; two
  // halves give tan(π/4) = 1 each.
  const bulge = Math.tan(sweep(piece) / halves / 4);
  const link = (i: number) => ({
    from: arcAt(piece, i / halves),
    to: arcAt(piece, (i + 1) / halves),
    bulge,
    piece,
  });
  return halves === 2 ? [link(0), link(1)] : [link(0)];
}

/**
 * Walking an arc backwards turns its bulge round. The `&&` keeps a straight side at 0 instead of
 * -0.
 */
const reversed = (link: Link): Link => ({
  ...link,
  from: link.to,
  to: link.from,
  bulge: link.bulge && -link.bulge,
});

/** Takes the first link out of `rest`, and all that can be hung on either end. */
function takeChain(rest: Link[], tol: number): Link[] {
  // The links are removed from the caller's list, which afterwards holds just what did not fit.
  // Callers rely on this to see leftovers.
  const chain = rest.splice(0, 1);
  const takeAt = (p: Vec2) => {
    // At a branch the first fitting link in list order wins, so the order of the input can decide
    // the chain.
    const i = rest.findIndex(({ from, to }) => dist(from, p) <= tol || dist(to, p) <= tol);
    return i < 0 ? null : rest.splice(i, 1)[0];
  };
  // Grows at the end until nothing touches it, then the loop below grows at the start. A link that
  // fits with its far end is turned round first, so all links run the same way.
  for (let next: Link | null; (next = takeAt(chain.at(-1)!.to)); )
    chain.push(dist(next.from, chain.at(-1)!.to) <= tol ? next : reversed(next));
  for (let next: Link | null; (next = takeAt(chain[0].from)); )
    chain.unshift(dist(next.to, chain[0].from) <= tol ? next : reversed(next));
  return chain;
}

function plineOf(chain: Link[], tol: number): Pline {
  const end = chain.at(-1)!.to;
  // One link alone is not closed, however short it is.
  const closed = chain.length > 1 && dist(chain[0].from, end) <= tol;
  // A vertex carries the bulge of the side that leaves it. The end is added for open chains only:
  // three sides give three vertices when closed and four when open.
  const pts = chain.map(({ from, bulge }): Vertex => [from[0], from[1], bulge]);
  return { t: 'pline', pts: closed ? pts : [...pts, straight(end)], closed };
}

/** Null when the pieces are not one chain. */
function segsToPline(pieces: (Line | Arc)[], tol = 1e-6): Pline | null {
  const rest = pieces.flatMap(linksOf);
  const chain = rest.length ? takeChain(rest, tol) : null;
  // Leftover links mean a gap or a branch, and then there is no single polyline.
  return chain && !rest.length ? plineOf(chain, tol) : null;
}

/** What is left of a polyline, as polylines again wherever pieces touch. */
export function chainUp(pieces: (Line | Arc)[], source: Pline): Shape[] {
  const rest = pieces.flatMap(linksOf);
  const groups: Shape[] = [];
  // Each round removes at least one link, so this ends. A chain of one link gives back its
  // original line or arc; longer ones become polylines with the style and width of the source.
  while (rest.length) {
    const chain = takeChain(rest, 1e-6);
    groups.push(
      chain.length > 1
        ? present({ ...plineOf(chain, 1e-6), ...styleOf(source), w: source.w })
        : chain[0].piece,
    );
  }
  return groups;
}

export function join(ents: Shape[]): Pline | null {
  // Kinds other than polylines, lines and arcs are passed over and do not prevent a join of the
  // rest.
  const pieces = ents.flatMap(e =>
    e.t === 'pline' ? sidesOf(e) : e.t === 'line' || e.t === 'arc' ? [e] : [],
  );
  const joined = pieces.length > 1 ? segsToPline(pieces, 1e-5) : null;
  // The first entity sets the style. With an empty list `joined` is null, so `ents[0]` is not
  // touched.
  return joined && { ...joined, ...styleOf(ents[0]) };
}
