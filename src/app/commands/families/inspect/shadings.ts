// Analyses that OK keeps in the browser: combs, zebra stripes, curvature, reflections and draft.
import { applyAnalyses, keepAnalysis, SHOW } from '../../../inspect/analyses';
import type { AnalysisKind, AnalysisValues } from '../../../inspect/state';
import { A } from '../../../state';
import { bodiesFor, picksFor } from '../../kit/picks';
import { info } from '../../kit/rows';
import { addCommands, command } from '../../table';
import type { CommandDef } from '../../types';
import { bodiesField, directionField, FLIP } from './fields';

const kept = <K extends AnalysisKind>(kind: K, def: CommandDef<AnalysisValues[K]>) =>
  command<AnalysisValues[K]>({
    presel: bodiesFor('bodies'),
    live: ({ values }) => SHOW[kind](values),
    onClose({ values, edited }, ok) {
      if (ok && !('curves' in values && !values.curves.length)) keepAnalysis(kind, values);
      // Cancel gives back the analysis that was taken out of the list to be edited.
      else if (!ok && edited) A.analyses.push(edited);
      applyAnalyses();
      // The new one stays on top of the others, as it was seen.
      if (ok && kind !== 'comb') SHOW[kind](A.analyses.at(-1)!.cfg as AnalysisValues[K]);
    },
    ...def,
  });

const BODIES = bodiesField('Bodies/Faces');

addCommands({
  curvcomb: kept('comb', {
    name: 'Curvature Comb Analysis',
    tip: 'Shows along edges how sharply they bend.',
    presel: picksFor('curves', 'edge'),
    defaults: () => ({ curves: [], density: 50, scale: 1 }),
    fields: () => [
      { key: 'curves', type: 'sel', label: 'Curves', filter: 'edges', hint: 'edges' },
      { key: 'density', type: 'number', label: 'Density', unit: '', step: 5 },
      { key: 'scale', type: 'number', label: 'Scale', unit: '', step: 0.25 },
    ],
  }),
  zebra: kept('zebra', {
    name: 'Zebra Analysis',
    tip: 'Reflects stripes in the faces: they run on unbroken where faces flow together.',
    defaults: () => ({ bodies: [], style: 'horizontal', density: 6 }),
    fields: () => [
      BODIES,
      {
        key: 'style',
        type: 'icons',
        label: 'Stripe Style',
        options: [
          ['horizontal', 'zebra', 'Horizontal'],
          ['vertical', 'zebra', 'Vertical'],
          ['spherical', 'sphere', 'Spherical'],
        ],
      },
      { key: 'density', type: 'number', label: 'Stripe Density', unit: '', step: 1 },
    ],
  }),
  curvmap: kept('curv', {
    name: 'Curvature Map Analysis',
    defaults: () => ({ bodies: [], r: 10 }),
    fields: () => [
      BODIES,
      { key: 'r', type: 'number', label: 'Red at Radius', unit: 'mm', step: 1 },
      info(
        'Blue = flat, green and yellow = gentle curves, red = curves tighter than the radius above. Smooth colour changes mean smooth surfaces.',
      ),
    ],
  }),
  envmap: kept('env', {
    name: 'Environment Map Analysis',
    icon: 'zebra',
    defaults: () => ({ bodies: [] }),
    fields: () => [
      BODIES,
      info(
        "The bodies become a mirror of a sky, horizon and floor. Orbit around: a smooth surface reflects the horizon as one smooth line; kinks or jumps show where surfaces don't flow together.",
      ),
    ],
  }),
  minrad: kept('minrad', {
    name: 'Minimum Radius Analysis',
    icon: 'curvmap',
    defaults: () => ({ bodies: [], r: 1 }),
    fields: () => [
      BODIES,
      { key: 'r', type: 'number', label: 'Minimum Radius', unit: 'mm', step: 0.1 },
      info(
        'Red shows curves tighter than the minimum radius — e.g. smaller than your cutter or bend radius.',
      ),
    ],
  }),
  draftan: kept('draft', {
    name: 'Draft Analysis',
    tip: 'Green faces come out of the mould along the direction, blue ones against it. Red ones have too little draft, yellow ones just enough.',
    defaults: () => ({ bodies: [], dir: [], angle: 3, tol: 0.5, flip: false }),
    fields: () => [
      BODIES,
      directionField('Z'),
      { key: 'angle', type: 'number', label: 'Draft Angle', unit: 'deg', step: 0.5 },
      { key: 'tol', type: 'number', label: 'Tolerance', unit: 'deg', step: 0.1 },
      FLIP,
    ],
  }),
});
