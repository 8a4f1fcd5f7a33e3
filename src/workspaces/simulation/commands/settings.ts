// The dialogs for a study's options, its material and gravity.
import { check, choice, group, idle, info, length, plain } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { Command, FieldOf, Option } from '../../../app/commands/types';
import { clamp } from '../../../base/numbers';
import { SURFACES } from '../../../engine/fem/fatigue';
import { MATERIALS, materialFor } from '../../../engine/fem/materials';
import { CELLS_ACROSS, grouped } from '../../../engine/fem/study/prepare';
import {
  DEFAULT_OPTIONS,
  DIRECTIONS,
  type MeshSize,
  optionsOf,
  type SimulationStudy,
  STANDARD_GRAVITY,
  type StudyOptions,
  type StudyType,
} from '../../../engine/fem/study/types';
import { kindOf } from '../kind-table';
import { studyMaterial } from '../model';
import { isGenerative, simStudy } from '../state';
import { changeSetup } from '../studies';
import { amount, facts } from '../windows';

export const MESH_SIZE = choice(
  'meshRes',
  'Mesh Size',
  ['coarse', 'Coarse (fast)'],
  ['medium', 'Medium'],
  ['fine', 'Fine (slow)'],
);
const TOWARDS = DIRECTIONS.map((name): Option => [name, name === '-Z' ? '-Z (down)' : name]);

const GROUPS: Partial<Record<StudyType, FieldOf<StudyOptions>[]>> = {
  thermalstress: [group('Thermal Stress'), amount('tref', 'Stress-free Temperature', '°C')],
  nonlinear: [
    group('Material Curve'),
    { ...amount('etPct', 'Hardening after yield (tangent modulus)', '% of E'), above: 0, zero: 1 },
  ],
  fatigue: [
    group('Fatigue'),
    choice(
      'loading',
      'Load Cycle',
      ['reversed', 'Fully reversed (+load to −load)'],
      ['zerobased', 'Zero to load (on / off)'],
      ['ratio', 'Stress ratio R (min ÷ max)'],
    ),
    { ...plain('R', 'Stress Ratio R', 0.1), when: v => v.loading === 'ratio' },
    choice(
      'surface',
      'Surface Finish',
      ...Object.entries(SURFACES).map(([key, { label }]): Option => [key, label]),
    ),
    { ...amount('cycles', 'Design Life', 'cycles'), above: 0, zero: DEFAULT_OPTIONS.cycles },
  ],
  event: [
    group('Drop'),
    { ...length('height', 'Drop Height'), above: 0, zero: DEFAULT_OPTIONS.height },
    choice('dropDir', 'Falls Towards', ...TOWARDS),
  ],
  shape: [
    group('Shape Optimization'),
    { ...amount('targetPct', 'Mass to keep', '%'), least: 5, most: 95, zero: DEFAULT_OPTIONS.targetPct },
    { ...length('minSize', 'Smallest member (0 = automatic)'), least: 0 },
    check('symX', 'Symmetric left / right (X)'),
    check('symY', 'Symmetric front / back (Y)'),
    check('symZ', 'Symmetric top / bottom (Z)'),
    info('Material touching the constraints and the loaded faces is always kept.'),
  ],
  cooling: [
    group('Cooling'),
    amount('ambient', 'Air Temperature', '°C'),
    choice(
      'coolMode',
      'Air Movement',
      ['natural', 'Still air (natural convection)'],
      ['forced', 'Fan (forced air)'],
    ),
    { ...amount('airSpeed', 'Air Speed', 'm/s'), least: 0.05, zero: 1, when: v => v.coolMode === 'forced' },
    check('radiation', 'Include heat radiated away'),
    { ...plain('emissivity', 'Surface Emissivity (0–1)', 0.05), least: 0, most: 1, when: v => v.radiation },
    info(
      'Gravity points down −Z. Each body uses its own physical material; bodies without one use the study material.',
    ),
  ],
};

const VOXELS = 'Kelderon meshes the body with hexahedral (voxel) elements — about 5k / 15k / 45k cells.';
const ACROSS_WALLS = `${VOXELS} A thin part gets more, up to ${Object.values(CELLS_ACROSS).join(' / ')} across its thinnest wall.`;
const CAVITY =
  'The cavity is meshed with small cubes — about 100k / 250k / 600k cells, so thin walls keep two or more cells across.';

const cellsOf = (type: StudyType = 'static'): string =>
  type === 'molding' ? CAVITY : type === 'cooling' || type === 'generative' ? VOXELS : ACROSS_WALLS;

const storedOptions = (v: StudyOptions): StudyOptions => ({
  ...v,
  etPct: v.etPct || 1,
  cycles: v.cycles || DEFAULT_OPTIONS.cycles,
  height: v.height || DEFAULT_OPTIONS.height,
  targetPct: clamp(v.targetPct || DEFAULT_OPTIONS.targetPct, 5, 95),
  minSize: Math.max(0, v.minSize),
  airSpeed: Math.max(0.05, v.airSpeed || 1),
  emissivity: clamp(v.emissivity, 0, 1),
  fillTime: Math.max(0, v.fillTime),
  meltT: Math.max(0, v.meltT),
  moldT: Math.max(0, v.moldT),
  maxP: Math.max(1, v.maxP || DEFAULT_OPTIONS.maxP),
});

/** The OK of a dialog that changes the active study. */
const storing =
  <V>(store: (study: SimulationStudy, values: V) => unknown) =>
  ({ values }: Command<V>): void => {
    const study = simStudy();
    if (study) changeSetup(study, () => store(study, values));
  };

type Settings = StudyOptions & { name: string; meshRes: MeshSize };

function materialFacts(name: string) {
  const mat = materialFor(name);
  return facts([
    ["Young's modulus", `${grouped(mat.E)} MPa`],
    ["Poisson's ratio", mat.nu],
    ['Density', `${(1e6 * mat.rho).toFixed(2)} g/cm³`],
    ['Yield strength', `${mat.yield} MPa`],
  ]);
}

const materialName = (material: string | null): string => {
  const study = simStudy();
  return (study ? studyMaterial({ ...study, material }) : materialFor()).name;
};

addCommands({
  sim_settings: command<Settings>({
    defaults: () => ({
      ...optionsOf(simStudy() ?? {}),
      name: simStudy()?.name ?? '',
      meshRes: simStudy()?.meshRes ?? 'medium',
    }),
    fields() {
      const study = simStudy();
      const own = kindOf(study)?.settings?.() ?? GROUPS[study?.type ?? 'static'] ?? [];
      return [
        { key: 'name', type: 'text', label: 'Study Name' },
        group('Mesh'),
        MESH_SIZE,
        ...(own as FieldOf<Settings>[]),
        { key: 'end', type: 'groupend' },
        { ...info(cellsOf(study?.type)), key: 'cells' },
      ];
    },
    onOk: storing((study, { name, meshRes, ...options }: Settings) =>
      Object.assign(study, { name: name.trim() || study.name, meshRes, opts: storedOptions(options) }),
    ),
  }),
  sim_materials: command<{ from: string; material: string }>({
    defaults: () => ({
      from: simStudy()?.material ? 'override' : 'model',
      material: materialName(simStudy()?.material ?? null),
    }),
    fields: ({ values }) => [
      choice('from', 'Study Material', ['model', '(Same as Model)'], ['override', 'Override for this study']),
      {
        ...choice(
          'material',
          'Material',
          ...[...new Set([...Object.keys(MATERIALS), values.material])].map((name): Option => [name, name]),
        ),
        when: v => v.from === 'override',
      },
      {
        key: 'facts',
        type: 'html',
        html: ({ values: v }) => materialFacts(v.from === 'override' ? v.material : materialName(null)),
      },
    ],
    onOk: storing((study, { from, material }) => (study.material = from === 'override' ? material : null)),
  }),
  sim_gravity: command<SimulationStudy['gravity']>({
    defaults: () => ({ dir: '-Z', g: STANDARD_GRAVITY, ...simStudy()?.gravity, on: true }),
    fields() {
      const rows = [
        check('on', 'Gravity'),
        choice('dir', 'Direction', ...TOWARDS),
        { ...amount('g', 'Acceleration', 'mm/s²'), zero: STANDARD_GRAVITY },
      ];
      if (!isGenerative()) return rows;
      return [info('Gravity plays no part in a generative study.'), ...rows.map(idle)];
    },
    onOk: storing((study, { on, dir, g }) => (study.gravity = { on, dir, g: g || STANDARD_GRAVITY })),
  }),
});
