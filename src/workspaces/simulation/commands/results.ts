// Commands that choose, cut, animate and inspect results. They change how results are shown, never the results.
import { fitTree } from '../../../app/browser/scroll';
import { html } from 'lit-html';
import { openCommand } from '../../../app/commands/dialog/open';
import { check, choice, group, idle, info, plain } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { FieldOf, Option } from '../../../app/commands/types';
import { row, table } from '../../../ui/table';
import { A } from '../../../app/state';
import { clamp, roundTo } from '../../../base/numbers';
import { counted } from '../../../base/words';
import { COMPONENTS, movementOf, OFFERED_FIELDS } from '../../../engine/fem/study/fields';
import { grouped } from '../../../engine/fem/study/prepare';
import type { ResultView, SimulationStudy, StudyResults } from '../../../engine/fem/study/types';
import { toast } from '../../../ui/messages';
import { simContactPressure } from '../contacts';
import { simPromote } from '../promote';
import { isAnimating, simStartAnim, simStopAnim } from '../results/animation';
import { legendPanel } from '../results/legend';
import { isProbing, probeOff, startProbing } from '../results/probe';
import { simSummary } from '../solve';
import { simResults, simStudy } from '../state';
import { drawScene, showResults, showSetup } from '../view';
import { amount, menuUnder, noResults, optionsFrom, withResults } from '../windows';

function view(results: StudyResults, change: Partial<ResultView>): void {
  Object.assign(results, change);
  showResults();
}

/** In a dialog, whose own rebuild draws the scene. */
function preview(change: Partial<ResultView>): void {
  Object.assign(simResults() ?? {}, change);
  if (!A.sim.showing) showResults();
}

const WITH_COMPONENTS = ['strain', 'reaction', 'stress', 'disp'] as const;
const usualComponent = (field: string) => Object.keys(COMPONENTS[field] ?? { total: '' })[0];

function resultValues() {
  const r = simResults()!;
  const component = (field: string) =>
    r.field === field && r.comp in COMPONENTS[field] ? r.comp : usualComponent(field);
  return {
    field: r.field || 'sf',
    mode: r.mode ?? 0,
    ...{
      strain: component('strain'),
      reaction: component('reaction'),
      stress: component('stress'),
      disp: component('disp'),
    },
    level: Math.round(100 * (r.isoLevel ?? 0.5)),
    isoOff: !!r.isoOff,
    scale: typeof r.scale === 'number' ? ('custom' as const) : r.scale,
    factor: typeof r.scale === 'number' ? r.scale : 10,
    animate: false,
    range: r.legendMin == null ? 'auto' : 'custom',
    min: r.legendMin ?? 0,
    max: r.legendMax ?? 1,
    showMesh: !!r.showMesh,
  };
}
type ResultValues = ReturnType<typeof resultValues>;

const reactionTable = ({ reactionsPer = [] }: StudyResults) => html`<div class="simreactions">
  ${table(
    ['Constraint', 'Fx', 'Fy', 'Fz', '|F|'],
    reactionsPer.map(({ name, fx, fy, fz, mag }) =>
      row([name, ...[fx, fy, fz, mag].map(force => roundTo(force, 2).toFixed(2))]),
    ),
  )}<p class="dim">N</p></div>`;

const DEFORMATION: FieldOf<ResultValues>[] = [
  group('Deformation'),
  choice(
    'scale',
    'Deformation Scale',
    ...optionsFrom({ adjusted: 'Adjusted', actual: 'Actual', none: 'Undeformed', custom: 'Custom' }),
  ),
  { ...amount('factor', 'Scale Factor', '×'), zero: 1, when: v => v.scale === 'custom' },
  check('animate', 'Animate'),
];

function resultFields(r: StudyResults, { type }: SimulationStudy): FieldOf<ResultValues>[] {
  const only = (field: string) => ({ when: (v: ResultValues) => v.field === field });
  const modes = (r.modes ?? []).map(({ freq }, i): Option => [i, `Mode ${i + 1} — ${freq.toFixed(2)} Hz`]);
  const offered = { ...OFFERED_FIELDS[type], ...(r.contactP && { contactp: 'Contact Pressure' }) };
  return [
    choice('field', 'Result Type', ...optionsFrom(offered)),
    { ...choice('mode', 'Mode', ...modes), when: () => modes.length > 0 },
    ...WITH_COMPONENTS.map(field => ({
      ...choice(field, 'Component', ...optionsFrom(COMPONENTS[field])),
      ...only(field),
    })),
    { key: 'reactions', type: 'html', html: reactionTable(r), ...only('reaction') },
    { ...amount('level', 'Keep material above', '%', 5), least: 2, most: 98, zero: 50, ...only('crit') },
    { ...check('isoOff', 'Show the whole part'), ...only('crit') },
    ...(movementOf(r).u ? DEFORMATION : DEFORMATION.map(idle)),
    group('Legend'),
    choice('range', 'Range', ['auto', 'Automatic'], ['custom', 'Custom']),
    { ...plain('min', 'Minimum'), when: v => v.range === 'custom' },
    { ...plain('max', 'Maximum'), when: v => v.range === 'custom' },
    check('showMesh', 'Show Mesh'),
  ];
}

function showValues(v: ResultValues): void {
  const results = simResults();
  if (!results) return;
  if (v.field === 'contactp' && !results.contactP) simContactPressure(results, simStudy()!);
  const listed = WITH_COMPONENTS.find(field => field === v.field);
  preview({
    field: v.field,
    comp: listed ? v[listed] : 'total',
    mode: Number(v.mode) || 0,
    isoLevel: clamp((v.level || 50) / 100, 0.02, 0.98),
    isoOff: v.isoOff,
    scale: v.scale === 'custom' ? v.factor || 1 : v.scale,
    legendMin: v.range === 'custom' ? v.min : null,
    legendMax: v.range === 'custom' ? v.max : null,
    showMesh: v.showMesh,
  });
}

/** Shows the first of these fields that the study offers, and opens the dialog on it. */
const shortcut = (fields: string[], refusal = '') => ({
  run: withResults((results, { type }) => {
    const field = fields.find(key => key in OFFERED_FIELDS[type]);
    if (!field) return toast(refusal);
    // A range that was typed for one quantity means nothing for another.
    const range = field !== results.field && { legendMin: null, legendMax: null };
    Object.assign(results, { field, comp: usualComponent(field), ...range });
    openCommand('sim_results');
  }),
});

function showContactPressure(results: StudyResults, study: SimulationStudy): void {
  if (results.T || results.modes) return void toast('Contact pressure is a static stress result');
  const found = simContactPressure(results, study);
  if (!found) return void toast('Contact pressure needs a static stress result');
  if (!found.pairs) return void toast('No touching bodies in this study, so there is no contact pressure');
  view(results, { field: 'contactp', comp: '' });
  toast(
    `Contact pressure on ${grouped(found.nodes)} points across ${counted(found.pairs, 'contact')} · peak ${found.peak.toFixed(2)} MPa`,
  );
}

const SCALES: [ResultView['scale'], string][] = [
  ['adjusted', 'Adjusted'],
  ['actual', 'Actual (1×)'],
  ['none', 'Undeformed'],
  ...[2, 5, 10, 50, 100].map((times): [number, string] => [times, `${times}×`]),
];

const refusal = () => noResults();
const unmoved = () =>
  noResults() ?? (movementOf(simResults()!).u ? null : 'These results have no deformation to show');
const toggleMesh = (results: StudyResults) => view(results, { showMesh: !results.showMesh });
const sliceOf = ({ ax, at }: { ax: number; at: number }) => ({ ax: Number(ax), t: clamp(at, 0, 100) / 100 });

addCommands({
  sim_results: command<ResultValues>({
    refusal,
    defaults: () => resultValues(),
    fields: () => resultFields(simResults()!, simStudy()!),
    live({ values }) {
      showValues(values);
      (values.animate && !unmoved() ? simStartAnim : simStopAnim)();
    },
    onClose({ values }, ok) {
      if (ok) showValues(values);
      simStopAnim();
    },
  }),
  sim_slice: command<{ ax: number; at: number }>({
    refusal,
    defaults() {
      const { ax, t } = simResults()?.slice ?? { ax: 2, t: 0.5 };
      return { ax, at: Math.round(100 * t) };
    },
    fields: () => [
      choice('ax', 'Direction', [0, 'X (YZ plane)'], [1, 'Y (XZ plane)'], [2, 'Z (XY plane)']),
      { ...amount('at', 'Position', '%', 5), least: 0, most: 100 },
      info(
        'Cuts the result open so you can see inside the part (shown on the undeformed shape). OK keeps the slice; Cancel removes it.',
      ),
    ],
    live: ({ values }) => preview({ slice: sliceOf(values) }),
    onClose: ({ values }, ok) => Object.assign(simResults() ?? {}, { slice: ok ? sliceOf(values) : null }),
  }),
  sim_safety: shortcut(['sf', 'conf', 'crit', 'temp', 'mode']),
  sim_stress: shortcut(['stress', 'pdrop', 'crit', 'temp', 'mode']),
  sim_displacement: shortcut(
    ['disp', 'fill', 'flux', 'mode'],
    'A drop test keeps the peak stresses, not the displacements',
  ),
  sim_strain: shortcut(['strain'], 'Strain is a static stress result'),
  sim_reaction: shortcut(['reaction'], 'Reaction force is a static stress result'),
  sim_contactp: { run: withResults(showContactPressure) },
  sim_summary: { run: withResults(simSummary) },
  sim_promote: { run: simPromote },
  sim_meshview: { run: withResults(toggleMesh, 'Solve the study first to make the mesh') },
  sim_showmesh: { run: withResults(toggleMesh) },
  sim_minmax: {
    run: withResults(results => {
      view(results, { showMinMax: !results.showMinMax });
      toast(results.showMinMax ? 'Min and Max shown' : 'Min and Max hidden');
    }),
  },
  sim_deform: {
    refusal: unmoved,
    run: withResults(results =>
      menuUnder(
        'sim_deform',
        SCALES.map(([scale, label]) => ({
          label,
          check: results.scale === scale,
          run: () => view(results, { scale }),
        })),
      ),
    ),
  },
  sim_probe: {
    run: withResults(results => {
      if (isProbing()) return probeOff();
      showResults();
      startProbing(results, drawScene);
    }),
  },
  sim_clearprobes: { run: () => simResults() && view(simResults()!, { probes: [] }) },
  sim_animate: {
    refusal: unmoved,
    run: withResults(() => {
      if (isAnimating()) return simStopAnim();
      showResults();
      simStartAnim();
    }),
  },
  sim_legend: {
    run: withResults(() => {
      if (!legendPanel()) return showResults();
      legendPanel()!.toggleAttribute('hidden');
      fitTree();
    }),
  },
  sim_finish: { run: showSetup },
});
