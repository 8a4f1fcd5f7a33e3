// The drafting document: plain data in the document's own unit, Y up, angles in radians unless said.
// Nothing in it is changed in place but the list `ents`: undo and the caches rely on that.
import type { Vec2 } from '../../base/vec';

export type DraftUnit = 'mm' | 'in' | 'ft' | 'cm' | 'm';
/** An index of the palette (0 is ByBlock, 256 ByLayer) or "#rrggbb". */
export type DraftColor = number | string;
/** The bulge is tan(sweep / 4) of the segment that leaves the vertex; positive runs counter-clockwise. */
export type Vertex = [x: number, y: number, bulge: number];
/** Parallel hatch lines; `shift` moves them sideways from the origin. */
export type Family = [degrees: number, spacing: number, shift?: number];

export interface Style {
  layer?: string;
  color?: DraftColor;
  lt?: string;
  /** Multiplies the document's line type scale. */
  lts?: number;
  lw?: LineWeight;
}

/** In hundredths of a millimetre; -2 is ByBlock, -3 the program's own. Kept for the file: the canvas draws thin lines. */
export type LineWeight = number;

interface Common extends Style {
  id?: string;
}

/** What texts bring from a file and take back into it. */
interface Lettering {
  /** The name of its text style. */
  font?: string;
  /** The text with the file's own codes, for as long as `s` says the same: bold, underlined, coloured words. */
  coded?: string;
}

export interface Line extends Common {
  t: 'line';
  a: Vec2;
  b: Vec2;
  /** A construction line: neither framed nor printed. */
  inf?: boolean;
  /** Of a construction line: it begins at `a`. */
  ray?: boolean;
}
export interface Circle extends Common {
  t: 'circle';
  c: Vec2;
  r: number;
}
/** Counter-clockwise from `a0` to `a1`; equal angles mean a full turn. */
export interface Arc extends Common {
  t: 'arc';
  c: Vec2;
  r: number;
  a0: number;
  a1: number;
}
export interface Pline extends Common {
  t: 'pline';
  pts: Vertex[];
  closed?: boolean;
  w?: number;
}
export interface Ellipse extends Common {
  t: 'ellipse';
  c: Vec2;
  /** From the centre to the end of the major axis. */
  mx: Vec2;
  ratio: number;
  a0?: number;
  a1?: number;
}
export interface Spline extends Common {
  t: 'spline';
  deg?: number;
  ctrl: Vec2[];
  knots?: number[];
  w?: number[];
  fit?: Vec2[];
  closed?: boolean;
}
export interface Point extends Common {
  t: 'point';
  p: Vec2;
}
export interface Text extends Common, Lettering {
  t: 'text';
  p: Vec2;
  /** Height of the capitals. */
  h: number;
  s: string;
  rot?: number;
  /** 0 left, 1 centre, 2 right. */
  ha?: number;
  /** 0 baseline, 1 bottom, 2 middle, 3 top. */
  va?: number;
  wf?: number;
  /** How far the letters lean. */
  lean?: number;
}
export interface MText extends Common, Lettering {
  t: 'mtext';
  p: Vec2;
  h: number;
  s: string;
  /** Lines are wrapped to this width, unless it is 0. */
  w?: number;
  rot?: number;
  /** Where `p` lies on the box: 1 top left to 9 bottom right, row by row. */
  at?: number;
}
export interface Hatch extends Common {
  t: 'hatch';
  /** They nest by the even-odd rule. */
  loops: Vertex[][];
  pat?: string;
  sc?: number;
  /** In degrees. */
  ang?: number;
  /** The lines that a file brought, at their final angle and spacing. */
  fam?: Family[];
}

/** `style` holds what the dimension has otherwise than the document's style. */
export type DimPoints = { p1: Vec2; loc: Vec2; txt?: string; style?: Partial<DimStyle> } & (
  | { k: 'lin' | 'ali'; p2: Vec2; c?: undefined; ang?: number }
  | { k: 'rad' | 'dia'; p2?: undefined; c: Vec2; ang?: undefined }
  | { k: 'ang'; p2: Vec2; c: Vec2; ang?: undefined }
  /** How far `p1` lies from `c` along `ang`. */
  | { k: 'ord'; p2?: undefined; c: Vec2; ang?: number }
);
export type Dim = Common & { t: 'dim' } & DimPoints;

export interface Leader extends Common {
  t: 'leader';
  pts: Vec2[];
  s?: string;
  h?: number;
  noArrow?: boolean;
}
export interface Insert extends Common {
  t: 'insert';
  name: string;
  p: Vec2;
  sx?: number;
  sy?: number;
  rot?: number;
  /** A dimension of another program, shown by the picture that came with it. */
  isDim?: boolean;
  dim?: DimPoints;
}

export type Shape =
  Line | Circle | Arc | Pline | Ellipse | Spline | Point | Text | MText | Hatch | Dim | Leader | Insert;
/** A shape that stands in the document. */
export type DraftEntity = Shape & { id: string };

/** A piece of the picture of a dimension or leader. */
export type DraftPrimitive = Line | Text | { t: 'poly'; pts: Vec2[]; fill?: boolean };

export interface DraftLayer {
  name: string;
  color: DraftColor;
  lt: string;
  on: boolean;
  lock: boolean;
  lw?: LineWeight;
  /** False for what is drawn but not printed. */
  plot?: boolean;
}

/** A text style of a file, for whoever opens the drawing next: the canvas has one font. */
export interface TextStyle {
  name: string;
  /** The file of the font. */
  font: string;
  bigFont?: string;
  /** 0 where each text says its own. */
  h: number;
  wf: number;
  lean: number;
  bold?: boolean;
  italic?: boolean;
}

export interface Block {
  base?: Vec2;
  ents: Shape[];
}

/** Written behind the measurement, or with `limits` as the largest and the smallest size in its place. */
export interface Tolerance {
  plus: number;
  minus: number;
  dec: number;
  trim?: boolean;
  limits?: boolean;
}

export interface DimStyle {
  h: number;
  arrow: number;
  /** How far an extension line passes the dimension line. */
  ext: number;
  /** Between a measured point and its extension line. */
  off: number;
  gap: number;
  dec: number;
  scale: number;
  /** Multiplies what is measured. */
  lfac?: number;
  /** False keeps trailing zeros. */
  trim?: boolean;
  /** Decimals of angles. */
  adec?: number;
  /** Lengths are rounded to its multiples. */
  round?: number;
  /** Between the whole number and its decimals. */
  sep?: string;
  /** The text around a length, which stands at "<>". */
  post?: string;
  tol?: Tolerance | null;
}

export interface Draft {
  units: DraftUnit;
  layers: DraftLayer[];
  cur: string;
  /** Later ones paint over earlier ones. */
  ents: DraftEntity[];
  blocks: Record<string, Block>;
  /** Dashes are positive, gaps negative, dots 0. */
  ltypes: Record<string, number[]>;
  ltscale: number;
  dim: DimStyle;
  textH: number;
  textStyles?: TextStyle[];
}
