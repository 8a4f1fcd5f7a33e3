// A circuit board as the design keeps it, in millimetres.
import type { Vec2 } from '../../../../base/vec';

export type Side = 'top' | 'bottom';
export interface Placed {
  x: number;
  y: number;
  /** Degrees. */
  rot?: number;
}
export interface Trace {
  a: Vec2;
  b: Vec2;
  w: number;
}
export interface Pad extends Placed {
  w: number;
  h: number;
  shape?: string;
}
/** A standing cylinder ("cyl"), a lying one ("cylx") or a box. */
export type PartBody = { kind?: string } & Partial<
  Record<'d' | 'z' | 'len' | 'w' | 'h' | 'ox' | 'oy' | 'dz', number>
>;

export interface SolidPart extends Placed {
  ref: string;
  side?: Side;
  body?: PartBody | null;
  dev?: string;
  /** Of the part on the schematic, which keeps it under any reference. */
  id?: string;
  /** What its body is known by, where that is not the reference. */
  key?: string;
}

export interface SolidHole {
  x: number;
  y: number;
  d: number;
  /** Of the pad, via or hole on the board. */
  id?: string;
  /** What picks on its wall know it by, where that is not the id. */
  key?: string;
}

export interface Board3d {
  /** Faces of parts are named by the part. On boards of before they have running numbers. */
  named?: boolean;
  thickness?: number;
  outline?: Vec2[];
  holes?: SolidHole[];
  copper?: Partial<Record<Side, Trace[]>>;
  pads?: Partial<Record<Side, Pad[]>>;
  parts?: SolidPart[];
}
