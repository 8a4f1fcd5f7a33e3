// Injection Molding: whether a part fills, and what that takes.
import { html } from 'lit-html';
import { BufferGeometry, Float32BufferAttribute, type Object3D, Points, PointsMaterial } from 'three';
import { choice, group } from '../../../app/commands/kit/rows';
import type { FieldOf, Option } from '../../../app/commands/types';
import { runJob } from '../../../app/jobs';
import { shared } from '../../../base/job';
import { clamp, roundTo } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { fillCavity, SHORT_SHOT } from '../../../engine/fem/moulding/fill-cavity.job';
import { bestGate } from '../../../engine/fem/moulding/gates';
import { meshCavity } from '../../../engine/fem/moulding/mesh-cavity.job';
import { knownPlastic, PLASTICS, plasticAt, plasticFor } from '../../../engine/fem/moulding/plastics';
import { type GateTrials, tryGates } from '../../../engine/fem/moulding/try-gates.job';
import { grouped, type StudyInput } from '../../../engine/fem/study/prepare';
import {
  DEFAULT_OPTIONS,
  type SimulationStudy,
  type Solved,
  type StudyOptions,
  type StudyResults,
} from '../../../engine/fem/study/types';
import { toast } from '../../../ui/messages';
import { addStudyKinds, cellReport } from '../kind-table';
import { simTag } from '../results/tags';
import { amount, facts } from '../windows';

/** Each worker takes a run of the trials. */
export async function shareOut(trials: GateTrials): Promise<number[] | null> {
  const each = Math.ceil(trials.gates.length / clamp(navigator.hardwareConcurrency || 1, 1, 8));
  const neighbours = { ...trials.neighbours, beside: shared(trials.neighbours.beside) };
  const speed = shared(trials.speed);
  const scores = await Promise.all(
    Array.from({ length: Math.ceil(trials.gates.length / each) }, (_, i) =>
      runJob(
        tryGates,
        { ...trials, neighbours, speed, gates: trials.gates.slice(i * each, (i + 1) * each) },
        { label: 'Trying injection locations' },
      ),
    ),
  );
  return scores.includes(null) ? null : (scores as number[][]).flat();
}

async function solve({ bodies, meshRes, loads, opts }: StudyInput): Promise<Solved | null> {
  const plastic = plasticAt(opts.plastic, opts.meltT, opts.moldT);
  const meshed = await runJob(meshCavity, { bodies, meshRes, loads }, { label: 'Meshing' });
  if (!meshed) return null;
  const { cavity, sources, picked, warnings } = meshed;
  const cells = grouped(cavity.mesh.nel);
  toast(picked ? `Filling ${cells} cells…` : `Finding the best injection location on ${cells} cells…`);
  if (!picked) {
    const gate = await bestGate(cavity, shareOut);
    if (gate === null) return null;
    sources.push(gate);
  }
  if (!knownPlastic(opts.plastic))
    warnings.push(`There are no figures for ${opts.plastic}, so it was filled as ${plastic.name}`);
  const solved = await runJob(fillCavity, { cavity, plastic, sources, picked, opts }, { label: 'Filling' });
  return solved && { ...solved, warnings };
}

function plasticFacts(name: string) {
  const { melt, mold, eject, shrink, maxLT } = plasticFor(name);
  return facts([
    ['Melt / mold temperature', `${melt} / ${mold} °C`],
    ['Ejection temperature', `${eject} °C`],
    ['Shrinkage (by volume)', `${shrink} %`],
    ['Usual longest flow ÷ wall', maxLT],
  ]);
}

const settings = (): FieldOf<StudyOptions>[] => [
  group('Injection Molding'),
  choice('plastic', 'Plastic', ...PLASTICS.map(({ name }): Option => [name, name])),
  { key: 'facts', type: 'html', html: ({ values }) => plasticFacts(values.plastic) },
  { ...amount('fillTime', 'Fill Time (0 = automatic)', 's'), least: 0 },
  { ...amount('meltT', 'Melt Temperature (0 = usual)', '°C'), least: 0 },
  { ...amount('moldT', 'Mold Temperature (0 = usual)', '°C'), least: 0 },
  { ...amount('maxP', 'Machine Pressure Limit', 'MPa'), least: 1, zero: DEFAULT_OPTIONS.maxP },
  choice('pull', 'Mold Opens Along', ...[...'ZYX'].map((axis): Option => [axis, axis])),
];

const TRAPS_SHOWN = 5;

function marks({ molding, field }: StudyResults): Object3D[] {
  const { gates, autoGate, weldPts, traps } = molding!;
  const gate = simTag(gates[0], autoGate ? 'Gate (best spot)' : 'Gate', '#ffd23f');
  if (!['fill', 'conf', 'weld'].includes(field)) return [gate];
  const welds = new Points(
    new BufferGeometry().setAttribute('position', new Float32BufferAttribute(weldPts.flat(), 3)),
    new PointsMaterial({
      color: '#ff3dbb',
      size: 6,
      sizeAttenuation: false,
      depthTest: false,
      transparent: true,
    }),
  );
  welds.renderOrder = 997;
  return [gate, welds, ...traps.slice(0, TRAPS_SHOWN).map(({ p }) => simTag(p, 'Air trap', '#9ad0ff', 0.7))];
}

const percent = (share: number) => (100 * share).toFixed(0);
const badIf = (bad: boolean, text: string) => (bad ? html`<b class="bad">${text}</b>` : text);

function summary({ molding }: StudyResults) {
  const m = molding!;
  const { name, melt, mold, maxLT } = m.material;
  const fills =
    m.shortShot > SHORT_SHOT
      ? badIf(true, `NO — about ${percent(m.shortShot)} % of the part is out of reach (short shot)`)
      : m.hardToFill > 0.02
        ? `Yes, but ${percent(m.hardToFill)} % of it is hard to fill`
        : 'Yes';
  const tooLong = m.ltRatio > maxLT;
  const reach = tooLong
    ? `— more than ${name} normally manages (${maxLT})`
    : `(this plastic manages about ${maxLT})`;
  const rows: [string, unknown][] = [
    ['Plastic', `${name} — melt ${melt} °C, mold ${mold} °C`],
    ['Injection location', m.autoGate ? 'chosen automatically (most even fill)' : `${m.picked} picked`],
    ['Fill time', `${m.fillTime.toFixed(2)} s`],
    [
      'Injection pressure',
      badIf(m.pressure > m.maxPressure, `${m.pressure.toFixed(0)} MPa (machine limit ${m.maxPressure})`),
    ],
    ['Will it fill?', fills],
    ['Not connected to the gate', m.unfilled > 0 && badIf(true, `${grouped(m.unfilled)} cells`)],
    ['Wall thickness', `${m.tNom.toFixed(2)} mm typical · ${m.tMin.toFixed(2)} to ${m.tMax.toFixed(2)} mm`],
    ['Longest flow ÷ wall', badIf(tooLong, `${m.ltRatio.toFixed(0)} ${reach}`)],
    ['Weld lines', m.welds ? 'yes — shown in pink where two flow fronts meet' : 'none found'],
    ['Air traps', m.traps.length ? `${m.traps.length} last-to-fill spots (put vents there)` : 'none'],
    [
      'Deepest sink mark',
      m.sinkMax > 0.005 ? `${m.sinkMax.toFixed(3)} mm (thick sections)` : 'none expected',
    ],
    ['Cooling time', `${m.coolTime.toFixed(1)} s (thickest wall ${m.tMax.toFixed(1)} mm)`],
    ['Cycle time', `≈ ${m.cycleTime.toFixed(0)} s`],
    [
      'Clamp force',
      `${m.clampTonnes.toFixed(1)} tonnes (projected area ${(m.projectedArea / 100).toFixed(1)} cm²)`,
    ],
    ['Shot weight', `${m.shotWeight.toFixed(1)} g`],
  ];
  return html`${facts(rows.filter(([, figure]) => figure))}
    <p class="dim">Estimates from generic material data — good for comparing designs and gate positions before talking to a molder.</p>`;
}

function report(results: StudyResults, study: SimulationStudy) {
  const m = results.molding!;
  const place = (p: Vec3) => p.map(at => roundTo(at, 2));
  return {
    ...cellReport(results, study),
    plastic: m.material.name,
    fill_time_s: roundTo(m.fillTime, 3),
    pressure_mpa: roundTo(m.pressure, 2),
    pressure_limit_mpa: m.maxPressure,
    short_shot_fraction: roundTo(m.shortShot, 4),
    hard_to_fill_fraction: roundTo(m.hardToFill, 4),
    wall_mm: roundTo(m.tNom, 3),
    wall_min_mm: roundTo(m.tMin, 3),
    wall_max_mm: roundTo(m.tMax, 3),
    flow_length_mm: roundTo(m.flowLength, 2),
    flow_to_wall: roundTo(m.ltRatio, 1),
    weld_cells: m.welds,
    air_traps: m.traps.map(({ p }) => place(p)),
    sink_mm: roundTo(m.sinkMax, 4),
    cooling_time_s: roundTo(m.coolTime, 2),
    cycle_time_s: roundTo(m.cycleTime, 1),
    clamp_tonnes: roundTo(m.clampTonnes, 3),
    shot_g: roundTo(m.shotWeight, 3),
    injection_location: m.gates.map(place),
    auto_location: m.autoGate,
  };
}

addStudyKinds({
  molding: { solve, settings, marks, summary, report, summaryAtOnce: true, ownMaterials: true },
});
