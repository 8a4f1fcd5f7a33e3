// The three analyses of a circuit: its operating point, its course in time, and its small-signal response.
import type { Progress } from '../../base/job';
import { toDegrees } from '../../base/numbers';
import { TAU } from '../../base/vec2';
import { ammetersOf, metersOf } from './report';
import { Matrix } from './solver/matrix';
import { dcSolve, type Solution } from './solver/newton';
import { Stepper } from './solver/stepper';
import { assemble, DC, prepare, type System, zeros } from './solver/system';
import type { AcResult, Circuit, CircuitSimOptions, ElementOf, OpResult, TranResult } from './types';
import { fmtEng } from './values';

const MOST_OUTPUTS = 200_000;
const LEAST_OUTPUTS_PER_PERIOD = 4;

const numberOr = (value: unknown, otherwise: number): number => Number(value) || otherwise;

export function timesOf(options: CircuitSimOptions): { tstop: number; tstep: number } {
  const tstop = numberOr(options.tstop, 0.01);
  return { tstop, tstep: numberOr(options.tstep, tstop / 1000) };
}

export const sweepOf = (options: CircuitSimOptions) => ({
  fstart: numberOr(options.fstart, 10),
  fstop: numberOr(options.fstop, 1e6),
  points: Math.max(1, Math.round(numberOr(options.points, 20))),
});

const notesOf = ({ warnings, nets }: Circuit, more: string[] = []) => ({
  warnings: [...warnings, ...more],
  nets,
});

const byNode = <T>({ nodeNames }: Circuit, read: (node: number) => T): Map<string, T> =>
  new Map(nodeNames.slice(1).map((name, k) => [name, read(k + 1)]));

function settle(sys: System): Solution {
  const solution = dcSolve(sys);
  if (solution) return solution;
  throw new Error(
    'The circuit could not be solved. Check for a part wired across a supply, or a loop of voltage sources',
  );
}

export function operatingPoint(circuit: Circuit): OpResult {
  const sys = prepare(circuit);
  const { x, it } = settle(sys);
  const v = byNode(circuit, node => x[node]);
  const devices = new Map([...metersOf(sys)].map(([ref, meter]) => [ref, meter(x, DC)]));
  return { type: 'op', v, devices, iterations: it, ...notesOf(circuit) };
}

/** Read once in a period, a wave looks like a flat line. */
const aliasing = ({ elems }: Circuit, tstep: number): string[] =>
  elems.flatMap(e => {
    if (!('src' in e) || e.src.type === 'dc') return [];
    const period = e.src.type === 'sin' ? 1 / e.src.freq : e.src.per;
    return period && period < LEAST_OUTPUTS_PER_PERIOD * tstep
      ? `${e.ref} repeats every ${fmtEng(period)}s, too fast to show at a step of ${fmtEng(tstep)}s — use a smaller step or a shorter time`
      : [];
  });

export function transient(circuit: Circuit, options: CircuitSimOptions, progress?: Progress): TranResult {
  const { tstop, tstep } = timesOf(options);
  if (!(tstop > 0 && tstep > 0)) throw new Error('Give a stop time and a step greater than zero');
  const steps = Math.max(1, Math.ceil(tstop / tstep - 1e-9));
  if (!(steps <= MOST_OUTPUTS))
    throw new Error('That is more than 200,000 steps — use a bigger step or a shorter time');
  const sys = prepare(circuit);
  const start = options.start === 'zero' ? zeros(sys) : dcSolve(sys)?.x;
  if (!start)
    throw new Error('The starting point of the circuit could not be solved. Try starting from zero');

  const stepper = new Stepper(sys, start, tstep, tstop, options.method === 'euler');
  const t = Array.from({ length: steps + 1 }, (_, s) => (s === steps ? tstop : s * tstep));
  const volts = circuit.nodeNames.map(() => t.slice());
  const probes = [...ammetersOf(sys)].map(([ref, meter]) => ({ ref, meter, amps: t.slice() }));
  for (let s = 0; s <= steps; s++) {
    stepper.advanceTo(t[s]);
    const { x, mode } = stepper;
    for (let node = 1; node <= sys.nN; node++) volts[node][s] = x[node];
    for (const { meter, amps } of probes) amps[s] = meter(x, mode);
    progress?.(s / steps);
  }
  const v = byNode(circuit, node => volts[node]);
  const i = new Map(probes.map(({ ref, amps }) => [ref, amps]));
  const notes = notesOf(circuit, aliasing(circuit, t[1]));
  return { type: 'tran', t, v, i, halvings: stepper.cuts, ...notes };
}

type Source = ElementOf<'V'> | ElementOf<'I'>;

/** The sources that drive a sweep, each with its magnitude. */
export function acDrives({ elems }: Circuit, source?: string): Map<Source, number> {
  const candidates = elems.filter((e): e is Source => e.t === 'I' || (e.t === 'V' && !e.supply));
  const chosen = candidates.filter(e => (source ? e.ref === source : e.src.ac));
  return new Map((chosen.length ? chosen : candidates.slice(0, 1)).map(e => [e, source ? 1 : e.src.ac || 1]));
}

export function acSweep(circuit: Circuit, options: CircuitSimOptions, progress?: Progress): AcResult {
  const { fstart, fstop, points } = sweepOf(options);
  if (!(fstart > 0 && fstop > fstart))
    throw new Error('The stop frequency has to be higher than the start frequency, and both above zero');
  const count = Math.max(1, Math.ceil(Math.log10(fstop / fstart) * points - 1e-9));
  if (!(count <= MOST_OUTPUTS)) throw new Error('That is more than 200,000 frequencies — use fewer points');
  const sys = prepare(circuit);
  const { x } = settle(sys);
  const drives = acDrives(circuit, options.source);
  if (!drives.size)
    throw new Error('An AC sweep needs a voltage source in the circuit to act as the input signal');

  const responseAt = smallSignal(sys, x, drives);
  const f = Array.from({ length: count + 1 }, (_, k) => (k === count ? fstop : fstart * 10 ** (k / points)));
  const responses = f.map((frequency, k) => {
    progress?.(k / count);
    return responseAt(TAU * frequency);
  });
  const v = byNode(circuit, node => {
    const mag = responses.map(r => Math.hypot(r[re(node)], r[im(node)]));
    const db = mag.map(size => 20 * Math.log10(Math.max(size, 1e-30)));
    return { mag, db, ph: responses.map(r => toDegrees(Math.atan2(r[im(node)] + 0, r[re(node)] + 0))) };
  });
  const source = [...drives.keys()].map(e => e.ref);
  const drive = [...drives].map(([e, size]) => ({ size, unit: e.t === 'V' ? 'V' : 'A' }) as const);
  return { type: 'ac', f, v, source, drive, op: byNode(circuit, node => x[node]), ...notesOf(circuit) };
}

// A complex system is solved as a real one of twice the size; ground stays unknown 0.
const im = (unknown: number): number => 2 * unknown;
const re = (unknown: number): number => Math.max(0, 2 * unknown - 1);

/** The circuit linearised at `x`, as a function from angular frequency to its phasors. */
function smallSignal(sys: System, x: Float64Array, drives: Map<Source, number>) {
  assemble(sys, x, DC);
  const slopes = sys.A.entries();
  const Y = new Matrix(2 * sys.A.n);
  const input = new Float64Array(Y.n + 1);
  for (const [e, size] of drives) {
    const [into, from] = e.t === 'V' ? [sys.states[sys.elems.indexOf(e)].br, 0] : [e.p, e.n];
    input[re(into)] += size;
    input[re(from)] -= size;
  }
  return (omega: number): Float64Array => {
    Y.clear();
    for (const [row, col, g] of slopes) for (const part of [re, im]) Y.add(part(row), part(col), g);
    for (const { a, b, br, size, parasitic } of sys.stores) {
      if (parasitic) continue;
      const [p, q, y] = br ? [br, 0, -omega * size] : [a, b, omega * size];
      Y.couple(im(p), im(q), re(p), re(q), y);
      Y.couple(re(p), re(q), im(p), im(q), -y);
      // A floating capacitor must not leave the matrix singular.
      for (const part of [re, im]) Y.add(part(p), part(p), Math.abs(y) * 1e-15);
    }
    const response = new Float64Array(input.length);
    if (!Y.solve(input.slice(), response)) throw new Error('The AC sweep could not be solved');
    return response;
  };
}
