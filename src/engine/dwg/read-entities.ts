// One entity of the library's document as drafting shapes.
import * as cad from '@node-projects/acad-ts';
import { isPoint } from '../../base/checks';
import type { Vec2 } from '../../base/vec';
import { add, crs, dist, dot, mid, mul, perp, sub, TAU } from '../../base/vec2';
import { rgbHex } from '../draft/colors';
import {
  along,
  fitSpline,
  heading,
  line,
  polygon,
  straight,
  sweep,
  withoutRepeats,
  xy,
} from '../draft/curves';
import { styleChanges } from '../draft/dim-style';
import { dimPrims, sectorOf } from '../draft/dimensions';
import { newDraft, nid, present } from '../draft/document';
import type { Matrix } from '../draft/matrix';
import { transform } from '../draft/transform';
import type { DimPoints, DimStyle, DraftColor, Insert, MText, Shape, Vertex } from '../draft/types';
import { lineLineInf } from '../sketchcore';
import type { FileEntity } from './cad-file';
import { mtextPlain, textPlain, unescaped } from './codes';
import { dimStyleIn, variablesIn, variablesOf } from './dimension-variables';
import { hatchIn, xyOf } from './read-hatch';

export interface ImportContext {
  /** Those that hold anything. */
  blocks: Map<string, FileEntity[]>;
  /** We wrote the file, so its dimensions are drawn by our rules. */
  own: boolean;
  /** The document's style of dimensions. */
  dim: DimStyle;
  inDxf: boolean;
}

/** Null: there is nothing to see. Undefined: something that has no place in a drawing, and is counted. */
type Made = Shape | Shape[] | null | undefined;

export function colorIn(color: cad.Color | null): DraftColor | undefined {
  if (color?.isTrueColor) return rgbHex(color.getRgb());
  return color && color.index >= 0 && color.index <= 255 ? color.index : undefined;
}

/** Seen from below: its own X axis runs the other way. */
const mirrored = (e: { normal?: cad.XYZ }) => (e.normal?.z ?? 1) < -0.5;
const FLIP: Matrix = [-1, 0, 0, 1, 0, 0];
const inWorld = (e: { normal?: cad.XYZ }, shape: Shape | null) =>
  shape && mirrored(e) ? transform(shape, FLIP) : shape;
const worldPoint = (e: { normal?: cad.XYZ }, { x, y }: cad.XYZ): Vec2 => [mirrored(e) ? -x : x, y];
const worldAngle = (e: { normal?: cad.XYZ }, angle = 0) => (mirrored(e) ? -angle : angle);

const polyline = (pts: Vertex[], closed: boolean, w?: number): Shape | null =>
  pts.length > 1 ? { t: 'pline', pts, closed, w: w || undefined } : null;
const vertexOf = ({ location, bulge }: { location: cad.XY | cad.XYZ; bulge: number }): Vertex => [
  ...xyOf(location),
  bulge || 0,
];

function heavyPolyline(e: cad.Polyline): Shape | null {
  const [FRAME, MESH, FACE] = [16, 64, 128];
  const drawn = ({ flags }: cad.Vertex) => !(flags & FRAME) && !(flags & FACE && !(flags & MESH));
  return polyline(
    [...e.vertices]
      .filter(one => one instanceof cad.Vertex)
      .filter(drawn)
      .map(vertexOf),
    e.isClosed,
  );
}

function ellipse(e: cad.Ellipse): Shape {
  const [start, end] = [e.startParameter ?? 0, e.endParameter ?? TAU];
  // An arc that passes parameter 0 ends below its start.
  const span = sweep({ a0: start, a1: end });
  const a0 = mirrored(e) ? -start - span : start;
  return {
    t: 'ellipse',
    c: xyOf(e.center),
    mx: xyOf(e.majorAxisEndPoint),
    ratio: e.radiusRatio,
    a0,
    a1: a0 + span,
  };
}

function spline(e: cad.Spline): Shape | null {
  const ctrl = e.controlPoints.map(xyOf);
  if (ctrl.length < 2) {
    const fit = e.fitPoints.map(xyOf);
    const open = fit.length > 2 && e.isClosed && dist(fit[0], fit.at(-1)!) > 1e-9;
    return fitSpline(open ? [...fit, fit[0]] : fit);
  }
  const rational = e.weights.length === ctrl.length && e.weights.some(w => Math.abs(w - 1) > 1e-9);
  const w = rational ? [...e.weights] : undefined;
  return { t: 'spline', deg: e.degree || 3, ctrl, knots: [...e.knots], w, closed: e.isClosed };
}

function text(e: cad.TextEntity): Shape | null {
  const s = textPlain((e instanceof cad.AttributeDefinition && e.tag) || e.value || '');
  if (!s.trim()) return null;
  const MIDDLE = 4;
  const ha = [0, 1, 2, 0, 1][e.horizontalAlignment] ?? 0;
  const va = Number(e.horizontalAlignment) === MIDDLE ? 2 : e.verticalAlignment || 0;
  const p = worldPoint(e, ((ha || va) && e.alignmentPoint) || e.insertPoint);
  const wf = Math.abs(e.widthFactor - 1) > 1e-6 ? e.widthFactor : undefined;
  return { t: 'text', p, h: e.height || 2.5, s, rot: worldAngle(e, e.rotation), ha, va, wf };
}

function mtext(value: string, p: cad.XYZ, h: number, more: Partial<MText> = {}): Shape | null {
  const s = mtextPlain(value ?? '');
  return s.trim() ? { t: 'mtext', p: xyOf(p), h: h || 2.5, s, w: 0, rot: 0, at: 1, ...more } : null;
}

const MOST_COPIES = 10_000;

function insert(e: cad.Insert, context: ImportContext): Made {
  if (!e.block?.name) return undefined;
  const [p, rot] = [worldPoint(e, e.insertPoint), worldAngle(e, e.rotation)];
  const flip = mirrored(e) ? -1 : 1;
  const first: Insert = {
    t: 'insert',
    name: unescaped(e.block.name),
    p,
    sx: flip * (e.xScale ?? 1),
    sy: e.yScale ?? 1,
    rot,
  };
  // One insert may stand for a whole array.
  const [columns, rows] = [e.columnCount || 1, e.rowCount || 1];
  if (columns * rows > MOST_COPIES) return undefined;
  const copies = Array.from({ length: columns * rows }, (_, i) => {
    const [across, up] = [flip * (i % columns) * e.columnSpacing, Math.floor(i / columns) * e.rowSpacing];
    return i ? { ...first, p: along(along(p, heading(rot), across), perp(heading(rot)), up) } : first;
  });
  return [...copies, ...[...e.attributes].flatMap(attribute => entIn(attribute, context) ?? [])];
}

function distinct(corners: (cad.XYZ | null)[]): Vec2[] | null {
  const all = corners.flatMap(corner => (corner ? [xyOf(corner)] : []));
  const pts = all.filter((p, i) => all.slice(0, i).every(q => dist(p, q) > 1e-9));
  return pts.length > 2 ? pts : null;
}

/** Between two lines: from where they cross, on the sides on which the arc lies. */
function betweenLines(e: cad.DimensionAngular2Line): DimPoints | undefined {
  const [a, b, d, loc] = [e.firstPoint, e.secondPoint, e.definitionPoint, e.dimensionArc].map(xyOf);
  const lines = [[a, b], [xyOf(e.angleVertex), d]] as [Vec2, Vec2][]; // biome-ignore format: pairs
  const c = lineLineInf(...lines[0], ...lines[1]);
  if (!c) return undefined;
  const [u, v] = lines.map(([from, to]) => sub(to, from));
  const arc = sub(loc, c);
  const onSide = ([from, to]: [Vec2, Vec2], along: Vec2, forward: boolean) => {
    const ends = [from, to].filter(p => dot(sub(p, c), along) > 0 === forward && dist(p, c) > 1e-9);
    return ends.sort((p, q) => dist(q, c) - dist(p, c))[0] ?? add(c, mul(along, forward ? 1 : -1));
  };
  const [p1, p2] = [
    onSide(lines[0], u, crs(arc, v) / crs(u, v) > 0),
    onSide(lines[1], v, crs(u, arc) / crs(u, v) > 0),
  ];
  return { k: 'ang', c, p1, p2, loc };
}

function dimPoints(e: cad.Dimension): DimPoints | undefined {
  const [at, label] = [xyOf(e.definitionPoint), xyOf(e.textMiddlePoint)];
  if (e instanceof cad.DimensionAligned) {
    const ends = { p1: xyOf(e.firstPoint), p2: xyOf(e.secondPoint), loc: at };
    return e instanceof cad.DimensionLinear
      ? { k: 'lin', ...ends, ang: e.rotation || 0 }
      : { k: 'ali', ...ends };
  }
  if (e instanceof cad.DimensionRadius) return { k: 'rad', c: at, p1: xyOf(e.angleVertex), loc: label };
  if (e instanceof cad.DimensionDiameter)
    return { k: 'dia', c: mid(at, xyOf(e.angleVertex)), p1: xyOf(e.angleVertex), loc: label };
  if (e instanceof cad.DimensionAngular3Pt)
    return { k: 'ang', c: xyOf(e.angleVertex), p1: xyOf(e.firstPoint), p2: xyOf(e.secondPoint), loc: at };
  if (e instanceof cad.DimensionOrdinate) {
    const ang = (e.isOrdinateTypeX ? 0 : Math.PI / 2) - (e.horizontalDirection || 0);
    return { k: 'ord', c: at, p1: xyOf(e.featureLocation), loc: xyOf(e.leaderEndpoint), ang };
  }
  return e instanceof cad.DimensionAngular2Line ? betweenLines(e) : undefined;
}

/** A single blank stands for no text at all. */
const ownText = ({ text }: cad.Dimension) =>
  !text || text === '<>' ? undefined : text.trim() ? mtextPlain(text) : ' ';

/** What stands in the picture that a dimension brought. */
const textIn = (picture: FileEntity[]): string =>
  picture
    .flatMap(e => (e instanceof cad.MText || e instanceof cad.TextEntity ? mtextPlain(e.value) : []))
    .join(' ')
    .trim();

/** Some programs put the arc point of a reflex angle on the wrong side; what they show is what counts. */
function asShown(dim: DimPoints, value: number, shown: string): DimPoints {
  const near = (angle: number) => Math.abs(Number.parseFloat(shown.replace(',', '.')) - angle) < 0.51;
  const reflex = dim.k === 'ang' && near(360 - value) && !near(value);
  return reflex ? { ...dim, loc: sub(mul(dim.c, 2), dim.loc) } : dim;
}

function dimension(e: cad.Dimension, context: ImportContext): Made {
  const name = e.block?.name ?? '';
  const picture = context.blocks.get(name);
  const asPicture: Insert = { t: 'insert', name, p: [0, 0], sx: 1, sy: 1, rot: 0, isDim: true };
  const points = dimPoints(e);
  if (!points || !Object.values(points).filter(Array.isArray).every(isPoint(2)))
    return picture ? asPicture : undefined;
  const active = { ...variablesIn(e.style), ...variablesOf(e.getStyleOverrideMap() ?? []) };
  const dim: DimPoints = present({
    ...points,
    txt: ownText(e),
    style: styleChanges(dimStyleIn(active), context.dim),
  });
  if (!picture) return { t: 'dim', ...dim };
  const { label, value } = dimPrims(dim, { ...newDraft(), dim: context.dim });
  const shown = textIn(picture);
  // A picture from elsewhere stays one when we have saved it.
  const byOurRules = shown === label.trim() && (dim.k !== 'ang' || sectorOf(dim).first === dim.p1);
  if (context.own && byOurRules) return { t: 'dim', ...dim };
  return { ...asPicture, dim: asShown(dim, value, shown) };
}

function leader(vertices: cad.XYZ[], noArrow = false): Shape | null {
  const pts = withoutRepeats(
    vertices.map(p => straight(xyOf(p))),
    false,
  ).map(xy);
  return pts.length > 1 ? { t: 'leader', pts, ...(noArrow && { noArrow }) } : null;
}

function multiLeader({ contextData: data }: cad.MultiLeader): Made {
  if (!data) return undefined;
  const lines = data.leaderRoots.flatMap(({ lines, connectionPoint }) =>
    lines.map(({ points }) => leader(connectionPoint ? [...points, connectionPoint] : points)),
  );
  const note = data.textLocation && mtext(data.textLabel, data.textLocation, data.textHeight);
  const made = [...lines, note].filter(shape => !!shape);
  return made.length ? made : undefined;
}

const ENDLESS = 100_000;

function endless(base: cad.XYZ, direction: cad.XYZ, back: number): Shape {
  const [p, u] = [xyOf(base), xyOf(direction)];
  return { ...line(along(p, u, -back), add(p, [u[0] * ENDLESS, u[1] * ENDLESS])), inf: true };
}

function shapesOf(e: cad.Entity, context: ImportContext): Made {
  if (e instanceof cad.Seqend) return null; // only the end of a list of vertices or attributes
  if (e instanceof cad.Line) return line(xyOf(e.startPoint), xyOf(e.endPoint));
  if (e instanceof cad.Arc)
    return inWorld(e, { t: 'arc', c: xyOf(e.center), r: e.radius, a0: e.startAngle, a1: e.endAngle });
  if (e instanceof cad.Circle) return inWorld(e, { t: 'circle', c: xyOf(e.center), r: e.radius });
  if (e instanceof cad.LwPolyline)
    return inWorld(
      e,
      polyline(e.vertices.map(vertexOf), e.isClosed, e.constantWidth || e.vertices[0]?.startWidth),
    );
  if (e instanceof cad.Polyline) return inWorld(e, heavyPolyline(e));
  if (e instanceof cad.Ellipse) return ellipse(e);
  if (e instanceof cad.Spline) return spline(e);
  if (e instanceof cad.Point) return { t: 'point', p: xyOf(e.location) };
  if (e instanceof cad.TextEntity) return text(e);
  if (e instanceof cad.MText)
    return mtext(e.value, e.insertPoint, e.height, {
      w: e.rectangleWidth || 0,
      rot: e.rotation || 0,
      at: e.attachmentPoint || 1,
    });
  if (e instanceof cad.Insert) return insert(e, context);
  if (e instanceof cad.Solid) {
    const pts = distinct([e.firstCorner, e.secondCorner, e.fourthCorner, e.thirdCorner]);
    return inWorld(e, pts && { t: 'hatch', loops: [pts.map(straight)], pat: 'SOLID' });
  }
  if (e instanceof cad.Face3D) {
    const pts = distinct([e.firstCorner, e.secondCorner, e.thirdCorner, e.fourthCorner]);
    return pts && polygon(pts);
  }
  if (e instanceof cad.Hatch) return inWorld(e, hatchIn(e, context.inDxf));
  if (e instanceof cad.Dimension) return dimension(e, context);
  if (e instanceof cad.Leader) return leader(e.vertices, !e.arrowHeadEnabled);
  if (e instanceof cad.MultiLeader) return multiLeader(e);
  if (e instanceof cad.MLine)
    return (
      polyline(
        e.vertices.map(v => straight(xyOf(v.position))),
        false,
      ) ?? undefined
    );
  if (e instanceof cad.Ray) return endless(e.startPoint, e.direction, 0);
  if (e instanceof cad.XLine) return endless(e.firstPoint, e.direction, ENDLESS);
  return undefined;
}

export const isInherited = (lineType: string): boolean => /^by(layer|block)$/i.test(lineType);

/** Undefined for an entity that has no place in a drawing. */
export function entIn(e: cad.Entity, context: ImportContext): Shape[] | undefined {
  const made = e.isInvisible ? null : shapesOf(e, context);
  if (!made) return made === null ? [] : undefined;
  const lineType = unescaped(e.lineType?.name ?? '');
  const style = {
    layer: unescaped(e.layer?.name || '0'),
    color: colorIn(e.color),
    lt: lineType && !isInherited(lineType) ? lineType : undefined,
  };
  // The attributes of an insert come with a style of their own.
  return [made].flat().map(shape => (shape.layer ? shape : present({ ...shape, ...style, id: nid() })));
}
