// A panelboard: circuits in numbered breaker spaces. Odd spaces are the left column, even ones the right;
// each row of two lies on the next phase.

export interface PanelCircuit {
  desc: string;
  va: number;
  amps: number;
  poles: number;
  /** As typed. */
  wire: string;
  type: string;
  /** Only "breaker" counts in totals and checks. */
  kind: string;
}

export interface Panel {
  id: string;
  name: string;
  /** The id of a supply system. */
  system: string;
  /** "main" breaker, or "mlo": main lugs only. */
  main: string;
  mainAmps: number;
  busAmps: number;
  spaces: number;
  fedFrom: string;
  location: string;
  aic: string;
  mounting: string;
  notes: string;
  /** By their first space. */
  circuits: Record<number, PanelCircuit>;
}

export interface SupplySystem {
  id: string;
  label: string;
  phases: string[];
  /** Volts from line to neutral, and from line to line. */
  vln: number;
  vll: number;
  highLeg?: string;
}

const ABC = ['A', 'B', 'C'];

// biome-ignore format: a table
export const SYSTEMS: SupplySystem[] = [
  { id: '120/240-1', label: '120/240 V, 1Φ 3W', phases: ['A', 'B'], vln: 120, vll: 240 },
  { id: '120/208-3', label: '120/208 V, 3Φ 4W', phases: ABC, vln: 120, vll: 208 },
  { id: '277/480-3', label: '277/480 V, 3Φ 4W', phases: ABC, vln: 277, vll: 480 },
  { id: '120/240-3d', label: '120/240 V, 3Φ 4W delta (high leg B)', phases: ABC, vln: 120, vll: 240, highLeg: 'B' },
  { id: '120-1', label: '120 V, 1Φ 2W', phases: ['A'], vln: 120, vll: 120 },
];

export const SPACES = [12, 16, 20, 24, 30, 32, 40, 42, 54, 60, 66, 72, 84];

let made = 0;

export const newPanel = (name = 'Panel A', overrides: Partial<Panel> = {}): Panel => ({
  id: `pn${Date.now().toString(36)}${made++}`,
  name,
  system: SYSTEMS[0].id,
  main: 'main',
  mainAmps: 200,
  busAmps: 200,
  spaces: 40,
  fedFrom: '',
  location: '',
  aic: '10,000',
  mounting: 'Surface',
  notes: '',
  circuits: {},
  ...overrides,
});

export const newCircuit = (overrides: Partial<PanelCircuit> = {}): PanelCircuit => ({
  desc: '',
  va: 0,
  amps: 20,
  poles: 1,
  wire: '12',
  type: '',
  kind: 'breaker',
  ...overrides,
});

/** Panel A to Panel Z, then Panel A1 and on. */
export function freePanelName(panels: Panel[]): string {
  for (let i = 0; ; i++) {
    const name = `Panel ${String.fromCharCode(65 + (i % 26))}${Math.floor(i / 26) || ''}`;
    if (!panels.some(panel => panel.name === name)) return name;
  }
}

export const sysOf = (panel: Panel): SupplySystem =>
  SYSTEMS.find(({ id }) => id === panel.system) ?? SYSTEMS[0];

export function phaseOfSlot(panel: Panel, n: number): string {
  const { phases } = sysOf(panel);
  return phases[(Math.ceil(n / 2) - 1) % phases.length];
}

export const slotsOf = (n: number, poles: number): number[] =>
  Array.from({ length: Math.max(1, poles) }, (_, i) => n + 2 * i);

/** The left space of each row. */
export const rowsOf = (panel: Panel): number[] => slotsOf(1, Math.ceil(panel.spaces / 2));

export interface Holder {
  start: number;
  circuit: PanelCircuit;
}

/** In the order of their first spaces. */
export const circuitsOf = (panel: Panel): Holder[] =>
  Object.entries(panel.circuits).map(([start, circuit]) => ({ start: Number(start), circuit }));

export const occupancy = (panel: Panel): Map<number, Holder> =>
  new Map(circuitsOf(panel).flatMap(held => slotsOf(held.start, held.circuit.poles).map(n => [n, held])));

/** Why a breaker cannot start at space `n`, or null. The circuit that starts there is not in its way. */
export function fits(panel: Panel, n: number, poles: number): string | null {
  const held = occupancy(panel);
  for (const space of slotsOf(n, poles)) {
    if (space > panel.spaces) return `Not enough spaces below circuit ${n}`;
    const start = held.get(space)?.start ?? n;
    if (start !== n) return `Space ${space} is already used by circuit ${start}`;
  }
  return null;
}

export function nextFree(panel: Panel, poles = 1): number | null {
  for (let n = 1; n <= panel.spaces; n++) if (!panel.circuits[n] && !fits(panel, n, poles)) return n;
  return null;
}

/** Moves into free spaces, or swaps with the circuit that starts at `to`. Answers why it could not. */
export function moveCircuit(panel: Panel, from: number, to: number): string | null {
  const { [from]: moving, [to]: displaced, ...circuits } = panel.circuits;
  if (!moving || from === to) return null;
  const trial: Panel = { ...panel, circuits };
  const place = (circuit: PanelCircuit, n: number) => {
    const refusal = fits(trial, n, circuit.poles);
    trial.circuits[n] = circuit;
    return refusal;
  };
  const refusal = place(moving, to) ?? (displaced ? place(displaced, from) : null);
  if (!refusal) panel.circuits = trial.circuits;
  return refusal;
}
