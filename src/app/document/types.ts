// Records that the design file keeps beside the timeline.
import type { EditLock } from '../../../contract/share';
import type { Vec3 } from '../../base/vec';
import type { PickFingerprint } from '../../engine/kernel/types';
import type { SelectionItem } from '../selection/types';

export type { RevisionStamp } from '../../../contract/share';

export type LengthUnit = 'mm' | 'cm' | 'm' | 'in' | 'ft';
export type MassUnit = 'g' | 'kg' | 'oz' | 'lb';

export interface UserParameter {
  expr: string;
  unit?: string;
  comment?: string;
  fav?: boolean;
}

export interface NamedView {
  name: string;
  pos: Vec3;
  target: Vec3;
  up: Vec3;
  projection: string;
}

/** With what finds a face or an edge again when the model has changed. */
export type KeptItem = SelectionItem & {
  ref?: PickFingerprint;
  /** It was cut off a body of the list, and may be one with that again. */
  cutOff?: true;
};

export interface SelectionSet {
  name: string;
  items: KeptItem[];
}

export interface TimelineGroup {
  name: string;
  collapsed?: boolean;
}

export interface BrowserGroup {
  id: string;
  name: string;
  items: string[];
}
export interface BrowserGroups {
  bodies: BrowserGroup[];
  sketches: BrowserGroup[];
}

export interface ConfigColumn {
  key: string;
  kind: 'param' | 'suppress' | 'appearance' | 'visible';
  ref: string;
  label: string;
}
export interface ConfigRow {
  name: string;
  values: Record<string, string | boolean>;
}
export interface ConfigRule {
  ifKey: string;
  op: '=' | '≠' | '>' | '<' | '≥' | '≤';
  val: string;
  thenKey: string;
  thenVal: string;
  off?: boolean;
}
export interface ConfigTable {
  items: ConfigColumn[];
  rows: ConfigRow[];
  active: number;
  sel?: number;
  rules?: ConfigRule[];
}

export interface HiddenThings {
  bodies: Set<string>;
  sketches: Set<string>;
  planes: Set<string>;
  axes: Set<string>;
  points: Set<string>;
}

/** The open design among the others who have it open. */
export interface ShareSession {
  /** The lock of whoever edits the design while this window may only look. */
  ro: EditLock | null;
  /** The revision that the design had when it was opened or last saved. */
  base: string | null;
  timer: ReturnType<typeof setInterval> | null;
  /** What the bar over the view says. */
  state: null | 'ro' | 'free' | 'newer' | 'taken';
  /** Counts the designs attached, so that an answer for an earlier one is known as late. */
  seq: number;
  /** What the host calls this computer. */
  device?: string;
  newerBy?: string;
}
