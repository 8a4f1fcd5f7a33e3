// Everything a running program remembers. Names come from the user, so every table is a Map.
import type { Statement, Value } from '../../plcst';
import { ANY_NAMES, type TagNames } from './names';

export type BaseType = 'BOOL' | 'INT' | 'DINT' | 'REAL' | 'STRING';
export interface Member {
  n: string;
  t: BaseType;
  init: Value;
}

export interface FunctionBlockDef {
  ok: boolean;
  error?: string;
  line?: number;
  name: string;
  vars: (Member & { dir: 'in' | 'out' | 'local' })[];
  ast: Statement[];
  /** The timers, counters and edge memories of the body; each instance has its own. */
  blocks: Set<string>;
}

/** A timer, counter, control, sequencer or PID record. Instructions that name one tag share one record. */
export interface StateRecord {
  pre: number;
  acc: number;
  pos?: number;
  en?: boolean;
  tt?: boolean;
  dn?: boolean;
  cu?: boolean;
  cd?: boolean;
  ov?: boolean;
  un?: boolean;
  eu?: boolean;
  em?: boolean;
  ul?: boolean;
  /** Of a PID loop: the integral, the previous error and the output. */
  i?: number;
  last?: number;
  cv?: number;
}

export interface FbdBlockState {
  out: Value[];
  q: boolean;
  prev: boolean;
  et: number;
  cv: number;
  /** What a Tag out block last received. */
  shown?: Value;
}

/** The index of the active step, and the milliseconds it has been active. */
export interface SfcChartState {
  at: number;
  t: number;
}

export interface PlcSimState {
  /** Every table goes by the name that these give a text. */
  names: TagNames;
  /** A three-position selector keeps 0, 1 or 2 here. */
  inputs: Map<string, boolean | number>;
  forces: Map<string, boolean | number>;
  bits: Map<string, boolean>;
  nums: Map<string, number>;
  strs: Map<string, string>;
  udt: Map<string, Map<string, Value>>;
  udtT: Map<string, ReadonlyMap<string, BaseType>>;
  /** Variables declared INT or DINT. */
  whole: Set<string>;
  arrays: Map<string, number[]>;
  timers: Map<string, StateRecord>;
  counters: Map<string, StateRecord>;
  /** Edge memories. */
  ons: Map<string, boolean>;
  scans: number;
  ms: number;
  fault: string | null;
  /** A fixed time for the clock tags. */
  now: number | null;
  /** The names known to be bits; filled by the first scan. */
  decl: Set<string> | null;
  /** Milliseconds gathered by each timed task. */
  tasks: Map<string, number>;
  stErr: Map<string, { line: number; error: string; step?: string }>;
  fbd: Map<string, FbdBlockState>;
  sfc: Map<string, SfcChartState>;
  /** Practice faults, by "sheet:row:column". */
  wfault: Map<string, 'open' | 'short'>;
  fbs: Map<string, FunctionBlockDef>;
  fbInst: Map<string, string>;
  fbDepth: number;
  dataSig: string | null;
}

export const newSimState = (): PlcSimState => ({
  names: ANY_NAMES,
  inputs: new Map(),
  forces: new Map(),
  bits: new Map(),
  nums: new Map(),
  strs: new Map(),
  udt: new Map(),
  udtT: new Map(),
  whole: new Set(),
  arrays: new Map(),
  timers: new Map(),
  counters: new Map(),
  ons: new Map(),
  scans: 0,
  ms: 0,
  fault: null,
  now: null,
  decl: null,
  tasks: new Map(),
  stErr: new Map(),
  fbd: new Map(),
  sfc: new Map(),
  wfault: new Map(),
  fbs: new Map(),
  fbInst: new Map(),
  fbDepth: 0,
  dataSig: null,
});

/** The entry of a map, made on first use. */
export function entryOf<K, V>(map: Map<K, V>, key: K, fresh: () => NoInfer<V>): V {
  let entry = map.get(key);
  if (entry === undefined) map.set(key, (entry = fresh()));
  return entry;
}

/** Stores what an edge memory sees now, and answers what it saw before. */
export function remember(st: PlcSimState, key: string, now: boolean): boolean | undefined {
  const before = st.ons.get(key);
  st.ons.set(key, now);
  return before;
}
