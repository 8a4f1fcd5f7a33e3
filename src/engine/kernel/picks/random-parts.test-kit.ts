// For tests: random parts with rows of equal holes, bosses, steps and slots, and what becomes of them.
import type { Dice } from '../../../base/dice.test-kit';
import type { Vec3 } from '../../../base/vec';
import type { FeatureRecord } from '../types';

/** All that a part is made from; the truth about each pick follows from it. */
export interface Plan {
  size: Vec3;
  holes: { x0: number; pitch: number; n: number; y: number; r: number };
  bosses: { x0: number; pitch: number; n: number; y: number; r: number; h: number };
  step: { w: number; h: number };
  slot: { at: number; w: number };
  pattern: { n: number; pitch: number };
  gone: string[];
}

const row = ({ x0, pitch, n, y }: Plan['holes']) => Array.from({ length: n }, (_, i) => [x0 + i * pitch, y]);

export function plan(d: Dice): Plan {
  const [holes, bosses] = [d.whole(3, 5), d.whole(2, 4)];
  return {
    size: [d.between(150, 220), d.between(90, 120), d.between(8, 25)],
    holes: { x0: d.between(-60, -50), pitch: d.between(14, 20), n: holes, y: d.between(-12, -6), r: 3 },
    bosses: {
      x0: d.between(-60, -50),
      pitch: d.between(18, 24),
      n: bosses,
      y: d.between(12, 18),
      r: 6,
      h: d.between(5, 15),
    },
    step: { w: d.between(10, 14), h: d.between(4, 20) },
    slot: { at: d.between(35, 45), w: d.between(4, 6) },
    pattern: { n: d.whole(2, 4), pitch: d.between(9, 12) },
    gone: [],
  };
}

const rectangle = (id: string, a: number[], b: number[]) => ({ id, t: 'rect', a, b });
const sketch = (id: string, entities: object[]) => ({
  id,
  type: 'sketch',
  plane: 'XY',
  entities,
  constraints: [],
});

export function records({
  size: [w, d, h],
  holes,
  bosses,
  step,
  slot,
  pattern,
  gone,
}: Plan): FeatureRecord[] {
  const all = [
    { id: 'b', type: 'box', w, d, h, at: [0, 0, 0] },
    sketch('sb', row(bosses).map((c, i) => ({ id: `c${i}`, t: 'circle', c, r: bosses.r }))),
    { id: 'e', type: 'extrude', sketch: 'sb', distance: h + bosses.h, op: 'join' },
    { id: 's', type: 'box', w: step.w, d, h: h + step.h, at: [(w - step.w) / 2, 0, 0], op: 'join' },
    { id: 'h', type: 'hole', points: row(holes).map(p => [...p, h]), n: [0, 0, 1], diameter: 2 * holes.r, through: true },
    { id: 'g', type: 'hole', points: [[-60, -28, h]], n: [0, 0, 1], diameter: 5, through: true },
    { id: 'p', type: 'pattern', feature: 'g', nx: pattern.n, dx: pattern.pitch, ny: 1, dy: 0 },
    sketch('ss', [rectangle('r', [slot.at, -d], [slot.at + slot.w, d])]),
    { id: 'k', type: 'extrude', sketch: 'ss', startOffset: h - 3, distance: 100, op: 'cut' },
  ]; // biome-ignore format: records
  return all.map(f => ({ ...f, suppressed: gone.includes(f.id) })) as FeatureRecord[];
}

/** Where each pick has to be, undefined when what it was on is not there. */
export function truth(p: Plan, name: string): number[] | undefined {
  const [kind, i] = [name[0], Number(name.slice(1))];
  const [, , h] = p.size;
  const on = (id: string, at?: number[]) => (p.gone.includes(id) || !at ? undefined : at);
  if (kind === 'h') return on('h', i < p.holes.n ? [...row(p.holes)[i], h] : undefined);
  if (kind === 'u') return on('h', i < p.holes.n ? [...row(p.holes)[i], 0] : undefined);
  if (kind === 'e') return on('e', i < p.bosses.n ? [...row(p.bosses)[i], h + p.bosses.h] : undefined);
  // A boss that has moved off the plate has no foot on it.
  const isOnPlate = p.bosses.x0 + i * p.bosses.pitch - p.bosses.r < p.size[0] / 2;
  if (kind === 'f') return on('e', i < p.bosses.n && isOnPlate ? [...row(p.bosses)[i], h] : undefined);
  if (kind === 'g') return on('p', i < p.pattern.n ? [-60 + i * p.pattern.pitch, -28, h] : undefined);
  return on('s', [p.size[0] / 2 - p.step.w, 0, h + p.step.h]);
}

/** One change of many kinds at a time. */
export function change(p: Plan, d: Dice): Plan {
  const next = structuredClone(p);
  const fresh = plan(d);
  const kind = d.whole(0, 9);
  if (kind === 0) next.size = fresh.size;
  else if (kind === 1) next.holes = { ...fresh.holes, n: p.holes.n };
  else if (kind === 2) next.holes.x0 += p.holes.pitch * (d.next() < 0.5 ? 1 : -0.6);
  else if (kind === 3) next.bosses = { ...fresh.bosses, n: p.bosses.n };
  else if (kind === 4) next.bosses.x0 += p.bosses.pitch;
  else if (kind === 5) next.pattern = fresh.pattern;
  else if (kind === 6) next.step = fresh.step;
  else if (kind === 7) next.slot = fresh.slot;
  else if (kind === 8) next.gone = [['h', 'e', 's', 'k', 'p', 'g'][d.whole(0, 5)]];
  else next.gone = [];
  return next;
}
