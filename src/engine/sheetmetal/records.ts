// The records of the sheet metal features. Millimetres and degrees; a number that is 0 or missing is the default.
import type { Vec3 } from '../../base/vec';
import type { ProfilePick } from '../sketchcore/types';
import type { RuleTable, SheetMetalRule } from './rules';

export interface Named {
  id: string;
  name?: string;
}

/** The fields that every sheet metal record may have. */
export interface Ruled {
  rule?: string | null;
  ruleOverride?: Partial<SheetMetalRule>;
}

/** What flanges and hems share: the edges, and how much of each they take. */
export interface OnEdges extends Ruled {
  edges?: { mid?: Vec3; point?: Vec3 }[];
  flip?: boolean;
  width?: 'edge' | 'width' | 'offset';
  /** The width, or what is kept free at the start of the edge. */
  w1?: number;
  /** What is kept free at its end. */
  w2?: number;
  /** The names of its walls do not count what is cut from the sheet. Older records lack this. */
  ownWalls?: boolean;
  /** How thick its sheets were when it was first built, by body. */
  sheetsAtFirst?: Record<string, number>;
  /** From which end to which its walls were drawn then, by their numbers and in the frame of what they stand on. */
  waysAtFirst?: Record<string, Vec3>;
}

/** With a sketch it is a first sheet, else it stands on edges. */
export interface FlangeFields extends OnEdges, ProfilePick {
  sketch?: string;
  thickness?: number;
  height?: number;
  angle?: number;
  radius?: number;
  position?: 'inside' | 'outside' | 'adjacent' | 'tangent';
  /** The faces that the height is measured from. */
  datum?: 'inner' | 'outer';
  k?: number;
  reliefWidth?: number;
  reliefDepth?: number;
}

export interface HemFields extends OnEdges {
  htype?: 'closed' | 'open';
  length?: number;
  gap?: number;
}

export interface BendFields extends Ruled {
  curve?: { sketch: string; entity?: string | null };
  stationary?: { p: Vec3 } | Vec3 | null;
  angle?: number;
  position?: 'outside' | 'inside' | 'center';
  radius?: number;
  flip?: boolean;
  flipSide?: boolean;
}

export interface ContourFlangeFields extends Ruled {
  sketch: string;
  entity?: string | null;
  distance: number;
  direction?: 'one' | 'reverse' | 'sym';
  thickness?: number;
  radius?: number;
  flip?: boolean;
  k?: number;
}

export interface LoftedFlangeFields extends Ruled {
  sketch: string;
  entity?: string | null;
  sketch2: string;
  entity2?: string | null;
  thickness?: number;
  flip?: boolean;
}

export interface ConvertFields extends Ruled {
  body?: string | null;
  face?: { p: Vec3 } | null;
}

export interface UnfoldFields extends Ruled {
  all?: boolean;
  /** The ids of the features whose bends are laid flat. */
  bends?: string[];
  /** As it was picked; the first sheet stays where it is whichever it was. */
  face?: { p: Vec3 } | null;
}

export interface RulesFields {
  rules?: RuleTable;
  active?: string;
}
