// Records that the design file keeps beside the timeline.
import type { Vec3 } from '../../base/vec';
import type { SelectionItem } from '../selection/types';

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

export interface SelectionSet {
  name: string;
  items: SelectionItem[];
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

/** Stamped on every save, so that two people who share a folder notice each other's work. */
export interface RevisionStamp {
  id: string;
  n: number;
  by?: string;
  at: number;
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

export interface ProjectMember {
  name: string;
  email: string;
  role?: string;
}

/** Who holds a shared design open. */
export interface EditLock {
  name: string;
  email?: string;
  device: string;
  session: string;
  since?: number;
  beat?: number;
  stale?: boolean;
}
export interface ShareSession {
  ro: EditLock | null;
  base: string | null;
  timer: ReturnType<typeof setInterval> | null;
  state: null | 'ro' | 'free' | 'newer' | 'taken';
  seq?: number;
  newerBy?: string;
}
