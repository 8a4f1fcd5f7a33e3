// The columns of the table: commands, what is clicked for them, and what must have become of it by arithmetic. All places
// are those of the part as it is drawn: a block on the origin, in some columns with a hole or a round post.
import type { Vec3 } from '../../src/base/vec';
import { sheetThings } from './sheets';
import type { Size } from './ways';

/** Material by its volume and its middle; less than nothing where some is added. */
export type Piece = [volume: number, middle: Vec3];
/** A plane or an axis by any point of it and its direction, or a point. */
export interface Datum {
  o: Vec3;
  n?: Vec3;
}

export interface Thing {
  command: string;
  /** Where is clicked, one after the other; before it a field's key where that field does not come by itself. Numbers
   * in between are typed there, by the keys of their fields. */
  clicks: (Vec3 | string | Record<string, number>)[];
  /** Choices made before the clicks, and numbers typed after them. */
  choose?: Record<string, string>;
  set?: Record<string, number>;
  part?: 'hole' | 'post' | 'mesh' | 'sheet' | 'wall';
  /** A sketch of a circle: its middle, its radius and the way that it looks. */
  sketch?: { o: Vec3; r: number; n: Vec3 };
  /** A sketch of a line that lies on the part. */
  line?: [Vec3, Vec3];

  /** What has gone from the part. */
  takes?: Piece[];
  /** The new body. */
  makes?: Piece;
  datum?: Datum;
  /** What is left of the view, or where a sketch begins: it is shown, and the dialog left again. */
  shows?: { what: 'cut' | 'sketch' } & Required<Datum>;
  /** The distance that the dialog tells. */
  reads?: number;
  /** The point of the part that comes to lie on the stand. */
  lands?: Vec3;
  /** How large its sheet is, flat. */
  blank?: [number, number];
}

/** A click on this goes to the middle of a side of a small block that stands beside. */
export const STAND = 'the stand';

/** Round bars in or on the part. */
export const hole = ({ w, d }: Size) => ({ x: 0.27 * w, y: -0.15 * d, r: 0.12 * Math.min(w, d) });
export const post = ({ w, d, h }: Size) => ({
  x: -0.3 * w,
  y: 0.15 * d,
  r: 0.15 * Math.min(w, d),
  h: 0.7 * h,
});

const FRONT: Vec3 = [0, -1, 0];
const UP: Vec3 = [0, 0, 1];
const ALONG: Vec3 = [1, 0, 0];

/** `drawn` is the size that the part had when it was clicked, where it has another one now. */
export function thingsOf(size: Size, drawn = size): Record<string, Thing> {
  const { w, d, h } = size;
  const mm = Math.min(drawn.w, drawn.d, drawn.h) / 13;
  const [front, side] = [-d / 2, w / 2];
  const frontEdge: Vec3 = [-0.1 * w, front, h];
  const backEdge: Vec3 = [0.2 * w, -front, h];
  const upright: Vec3 = [side, front, 0.4 * h];
  const top: Vec3 = [0.03 * drawn.w, 0.12 * drawn.d, h];
  const frontFace: Vec3 = [0.13 * drawn.w, front, 0.4 * drawn.h];
  const sideFace: Vec3 = [side, 0.1 * drawn.d, 0.45 * drawn.h];
  const [corner, left, back]: Vec3[] = [
    [side, front, h],
    [-side, front, h],
    [side, -front, h],
  ];
  const [bore, pin] = [hole(drawn), post(drawn)];
  const rim: Vec3 = [bore.x, bore.y - bore.r, h];
  const wall: Vec3 = [bore.x, bore.y + bore.r, h - 0.08 * h];
  const pinWall: Vec3 = [pin.x, pin.y - pin.r, h + 0.6 * pin.h];
  const pinTop: Vec3 = [pin.x + 0.3 * pin.r, pin.y, h + pin.h];

  const bar = (r: number, [x, y]: Vec3): Piece => [Math.PI * r * r * h, [x, y, h / 2]];
  const pushed = (by: number): Piece => [-by * w * h, [0, front - by / 2, h / 2]];
  const filled: Piece = [-Math.PI * bore.r ** 2 * h, [bore.x, bore.y, h / 2]];
  const radius = 2 * mm;
  const rounded = (1 - Math.PI / 4) * radius ** 2 * w;
  const inside = (radius * (10 - 3 * Math.PI)) / (3 * (4 - Math.PI));
  const c = 1.5 * mm;
  const bevel: Piece = [(c * c * w) / 2, [0, front + c / 3, h - c / 3]];
  const t = 1.6 * mm;
  const lean = h * Math.tan(Math.PI / 36);
  const out = 3 * mm;
  const pinArea = Math.PI * pin.r ** 2;
  const around = w * d - pinArea;

  // biome-ignore format: a table
  return {
    Fillet: { command: 'fillet', clicks: [frontEdge], set: { radius }, takes: [[rounded, [0, front + inside, h - inside]]] },
    'Fillet, two edges': {
      command: 'fillet', clicks: [frontEdge, backEdge], set: { radius }, takes: [[2 * rounded, [0, 0, h - inside]]],
    },
    Chamfer: { command: 'chamfer', clicks: [frontEdge], set: { distance: c }, takes: [bevel] },
    'Chamfer, an edge that the preview has shortened': {
      command: 'chamfer', clicks: [frontEdge, upright], set: { distance: c },
      takes: [
        bevel,
        [(c * c * h) / 2, [side - c / 3, front + c / 3, h / 2]],
        [-(c ** 3) / 3, [side - (3 * c) / 8, front + c / 4, h - (3 * c) / 8]],
      ],
    },
    Shell: {
      command: 'shell', clicks: [frontFace], set: { thickness: t },
      takes: [[(w - 2 * t) * (d - t) * (h - 2 * t), [0, -t / 2, h / 2]]],
    },
    'Shell, two faces': {
      command: 'shell', clicks: [top, [0.13 * w, front, 0.15 * h]], set: { thickness: t },
      takes: [[(w - 2 * t) * (d - t) * (h - t), [0, -t / 2, (h + t) / 2]]],
    },
    'Offset Face': { command: 'offsetface', clicks: [frontFace], set: { distance: out }, takes: [pushed(out)] },
    'Offset Face, a second one that only the preview has there': {
      command: 'offsetface', clicks: [frontFace, { distance: out }, [0, front - 0.5 * mm, h]],
      takes: [pushed(out), [-out * w * (d + out), [0, -out / 2, h + out / 2]]],
    },
    'Press Pull': { command: 'presspull', clicks: [frontFace], set: { distance: out }, takes: [pushed(out)] },
    'Press Pull, another one that only the preview has there': {
      command: 'presspull', clicks: [frontFace, { distance: out }, 'face', [0, front - 0.5 * mm, h]],
      takes: [[-out * w * d, [0, 0, h + out / 2]]],
    },
    Draft: { command: 'draft', clicks: [top, frontFace], set: { angle: 5 }, takes: [[-(w * h * lean) / 2, [0, front - lean / 3, h / 3]]] },
    Hole: { command: 'hole', clicks: [top], set: { diameter: 5 * mm }, takes: [bar(2.5 * mm, top)] },
    'Hole, two of them': {
      command: 'hole', clicks: [top, [-0.3 * w, -0.2 * d, h]], set: { diameter: 5 * mm },
      takes: [bar(2.5 * mm, top), bar(2.5 * mm, [-0.3 * drawn.w, -0.2 * drawn.d, h])],
    },
    'Fill Hole': { command: 'fillhole', part: 'hole', clicks: [wall], takes: [filled] },
    'Remove Faces': { command: 'simp2', part: 'hole', clicks: [wall], takes: [filled] },
    'Replace Face': {
      command: 'replaceface', part: 'post', clicks: [top, 'target', pinTop],
      takes: [[-around * pin.h, [(-pinArea * pin.x) / around, (-pinArea * pin.y) / around, h + pin.h / 2]]],
    },
    'Split Body': { command: 'splitbody', part: 'post', clicks: [frontFace, top], takes: [[w * d * h, [0, 0, h / 2]]] },
    Boss: {
      command: 'boss', clicks: [frontFace], set: { height: 4 * mm, od: 4 * mm, hd: 2 * mm, fillet: 0 },
      takes: [[-Math.PI * 3 * mm ** 2 * 4 * mm, [frontFace[0], front - 2 * mm, frontFace[2]]]],
    },
    'Extrude, to an object': {
      command: 'extrude', sketch: { o: [0, front - 9 * mm, h / 2], r: 2 * mm, n: FRONT },
      choose: { op: 'new', extent: 'object' }, clicks: [frontFace],
      makes: [Math.PI * (2 * mm) ** 2 * 9 * mm, [0, front - 4.5 * mm, h / 2]],
    },
    'Insert Fastener': { command: 'insfast', part: 'hole', clicks: [rim], datum: { o: [bore.x, bore.y, h] } },

    'Offset Plane': { command: 'offplane', choose: { base: 'face' }, clicks: [frontFace], set: { offset: 7 }, datum: { o: [0, front - 7, 0], n: FRONT } },
    'Tangent Plane': { command: 'tanplane', part: 'post', clicks: [pinWall], datum: { o: pinWall, n: FRONT } },
    Midplane: { command: 'midplane', part: 'post', clicks: [top, pinTop], datum: { o: [0, 0, h + pin.h / 2], n: UP } },
    'Perpendicular Plane': { command: 'perpplane', clicks: [frontEdge], datum: { o: [0, front, h], n: ALONG } },
    'Plane Through Two Edges': { command: 'plane2e', clicks: [frontEdge, backEdge], datum: { o: [0, 0, h], n: UP } },
    'Plane Through Three Points': { command: 'plane3p', clicks: [corner, left, back], datum: { o: [0, 0, h], n: UP } },
    'Plane Along Path': { command: 'planepath', clicks: [frontEdge], datum: { o: [0, front, h], n: ALONG } },
    'Plane at Angle': { command: 'angplane', clicks: [frontEdge], datum: { o: [3, front, h] } },
    'Axis Through Cylinder': { command: 'axiscyl', part: 'post', clicks: [pinWall], datum: { o: [pin.x, pin.y, 0], n: UP } },
    'Axis Perpendicular To Face': { command: 'axisperp', clicks: [top], datum: { o: top, n: UP } },
    'Axis Through Two Planes': { command: 'axis2pl', clicks: [top, frontFace], datum: { o: [0, front, h], n: ALONG } },
    'Axis Through Two Points': { command: 'axis2pt', clicks: [corner, left], datum: { o: [0, front, h], n: ALONG } },
    'Axis Through Edge': { command: 'axisedge', clicks: [frontEdge], datum: { o: [0, front, h], n: ALONG } },
    'Point At Vertex': { command: 'ptvertex', clicks: [corner], datum: { o: corner } },
    'Point Through Two Edges': { command: 'pt2e', clicks: [frontEdge, upright], datum: { o: corner } },
    'Point Through Three Planes': { command: 'pt3pl', clicks: [top, frontFace, sideFace], datum: { o: corner } },
    'Point At Center': { command: 'ptcenter', part: 'hole', clicks: [rim], datum: { o: [bore.x, bore.y, h] } },
    'Point At Edge And Plane': { command: 'ptedgepl', clicks: [frontEdge, sideFace], datum: { o: corner } },
    'Point Along Path': { command: 'ptpath', clicks: [frontEdge], datum: { o: [0, front, h] } },
    'Joint Origin': { command: 'jointorigin', clicks: [corner], datum: { o: corner } },

    Sketch: { command: 'sketch', clicks: [frontFace], shows: { what: 'sketch', o: [0, front, 0], n: FRONT } },
    'Section Analysis': { command: 'section', clicks: [frontFace], set: { offset: -4 }, shows: { what: 'cut', o: [0, front + 4, 0], n: FRONT } },
    Measure: { command: 'measure', clicks: [corner, left], reads: w },
    'Measure across': { command: 'measure', clicks: [left, back], reads: Math.hypot(w, d) },
    Joint: { command: 'joint', part: 'post', clicks: [STAND, corner], lands: corner },
    Align: { command: 'align', clicks: [frontFace, corner, STAND], lands: corner },

    // The mesh is the block with its post.
    'Plane Cut': { command: 'planecut', part: 'mesh', clicks: [frontFace, top], takes: [[w * d * h, [0, 0, h / 2]]] },
    'Erase and Fill': {
      command: 'erasefill', part: 'mesh', clicks: [frontFace, 'pts', pinWall, pinTop],
      takes: [[pinArea * pin.h, [pin.x, pin.y, h + pin.h / 2]]],
    },
    ...sheetThings(size),
  };
}
