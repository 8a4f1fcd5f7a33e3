// Sections and analyses that the user keeps while a design is open, and the rules and rates saved with it.
import type { Vec3 } from '../../base/vec';
import type { Process, ShopRates } from '../../engine/dfm/tables';
import type { PickFingerprint } from '../../engine/kernel/types';
import type { SelectionItem } from '../selection/types';
import { addState } from '../state';

export interface SectionEntry {
  name: string;
  on: boolean;
  /** What lies on the side that `n` points to is cut away. */
  plane: { o: Vec3; n: Vec3 };
  /** The plane or face that it is parallel to. */
  base: SelectionItem;
  offset: number;
  flip: boolean;
  /** By which the face is found again, and whether the user knows that it is gone. */
  seat?: PickFingerprint;
  lost?: boolean;
}

export interface PullValues {
  dir: SelectionItem[];
  flip: boolean;
}

/** The values of the dialogs whose analyses can be kept. */
export interface AnalysisValues {
  comb: { curves: SelectionItem[]; density: number; scale: number };
  zebra: { bodies: SelectionItem[]; style: 'horizontal' | 'vertical' | 'spherical'; density: number };
  curv: { bodies: SelectionItem[]; r: number };
  minrad: { bodies: SelectionItem[]; r: number };
  env: { bodies: SelectionItem[] };
  draft: PullValues & { bodies: SelectionItem[]; angle: number; tol: number };
}
export type AnalysisKind = keyof AnalysisValues;

export type AnalysisEntry = {
  [K in AnalysisKind]: { kind: K; name: string; on: boolean; cfg: AnalysisValues[K] };
}[AnalysisKind];

/** Walls in millimetres, the draft in degrees. */
export interface PlasticRules {
  process: 'fdm' | 'sla' | 'molded';
  nominal: number;
  min: number;
  draft: number;
}

declare module '../state' {
  interface AppState {
    sections: SectionEntry[];
    analyses: AnalysisEntry[];
    plasticRules: PlasticRules | null;
    costRates: Partial<ShopRates> | null;
    showCOM: boolean;
    /** As they were last chosen. */
    dfmProcess: Process;
    costProcess: Process;
  }
}

addState({
  sections: [],
  analyses: [],
  plasticRules: null,
  costRates: null,
  showCOM: false,
  dfmProcess: 'machining',
  costProcess: 'machining',
});
