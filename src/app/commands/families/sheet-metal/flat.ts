// Working on the flat sheet, the flat pattern, the rules, and solids that become sheets.
import { orSay } from '../../../document/say';
import { Wanted } from '../../kit/needed';
import { ruleNamed } from '../../../../engine/sheetmetal/rules';
import { flatPatternMenu, switchFlatPattern } from '../../../browser/hooks';
import type { SelectionItem } from '../../../selection/types';
import {
  deleteFlatPattern,
  enterFlatPattern,
  exitFlatPattern,
  exportFlatPatternDXF,
} from '../../../sheet-metal/flat-pattern';
import { activeRuleName, smRules } from '../../../sheet-metal/state';
import { groups, item } from '../../../shell/menu-items';
import { runCommand } from '../../../shell/run';
import { A } from '../../../state';
import { setDialogError } from '../../dialog/dialog';
import { closeCommand } from '../../dialog/open';
import { picksFor, storedFace } from '../../kit/picks';
import { addCommands, command, made } from '../../table';

type FaceItem = Extract<SelectionItem, { kind: 'face' }>;
type BendItem = Extract<SelectionItem, { kind: 'bendref' }>;

const faceField = (label: string, hint: string) =>
  ({ key: 'face', type: 'sel', label, filter: 'faces', single: true, hint }) as const;

const unfold = command<{ face: FaceItem[]; all: boolean; bends: BendItem[] }, 'unfold'>({
  name: 'Unfold',
  tip: 'Lays bends flat, so that holes and cuts can be made across them.',
  feature: 'unfold',
  defaults: record => ({
    face: [],
    all: record?.all !== false,
    bends: (record?.bends ?? []).map(id => ({ kind: 'bendref', id })),
  }),
  fields: () => [
    faceField('Stationary Face', 'the face that stays flat'),
    {
      key: 'all',
      type: 'check',
      label: 'Unfold all bends',
      onChange(all, cmd) {
        if (!all) cmd.activeField = cmd.fields.find(field => field.key === 'bends') ?? null;
      },
    },
    {
      key: 'bends',
      type: 'sel',
      label: 'Bends',
      filter: 'bendfaces',
      hint: 'the round bend faces to unfold',
      when: v => !v.all,
    },
  ],
  build: ({ face: [face], all, bends }) =>
    made('unfold', {
      name: 'Unfold',
      all,
      bends: bends.map(({ id }) => id),
      face: face ? { p: face.point } : null,
    }),
});

const refold = command<object, 'refold'>({
  name: 'Refold',
  feature: 'refold',
  fields: () => [
    {
      key: 'info',
      type: 'info',
      text: 'Folds every bend that was unfolded back up, keeping the holes and cuts made while it was flat.',
    },
  ],
  build() {
    if (!A.features.some(f => f.type === 'unfold' && !f.suppressed)) throw new Error('Nothing is unfolded');
    return made('refold', { name: 'Refold' });
  },
});

const converttosm = command<{ face: FaceItem[]; rule: string }, 'converttosm'>({
  name: 'Convert to Sheet Metal',
  tip: 'Treats a body of even thickness as a sheet.',
  feature: 'converttosm',
  presel: picksFor('face', 'face'),
  defaults: record => ({
    face: record?.face ? [{ ...(storedFace(record.face.p) as FaceItem), body: record.body ?? null }] : [],
    rule: record?.rule || activeRuleName(),
  }),
  fields: () => [
    faceField('Faces', 'a face of the body'),
    {
      key: 'rule',
      type: 'select',
      label: 'Sheet Metal Rule',
      options: Object.keys(smRules()).map(name => [name, name]),
    },
    {
      key: 'tInfo',
      type: 'info',
      label: 'Thickness',
      text: ({ values }) => `${ruleNamed(A.smRules, values.rule, A.smActive).thickness} mm (from the rule)`,
    },
  ],
  build({ face: [face], rule }) {
    if (!face) throw new Wanted('Pick a face of the body');
    return made('converttosm', {
      name: 'Convert to Sheet Metal',
      body: face.body,
      face: { p: face.point },
      rule,
    });
  },
});

const flatpattern = command<{ face: FaceItem[] }>({
  name: 'Create Flat Pattern',
  tip: 'Shows the sheet as it is cut, with the lines that it is bent along.',
  presel: picksFor('face', 'face'),
  defaults: () => ({ face: [] }),
  fields: () => [faceField('Stationary Face', 'the face the flat pattern lies on')],
  onOk({ values }) {
    const [face] = values.face;
    if (!face) setDialogError('Pick the stationary face');
    else {
      closeCommand(false);
      enterFlatPattern({ face: { p: face.point, n: face.normal, body: face.body } });
    }
    return false;
  },
});

const showRules = async () => (await import('../../../sheet-metal/rules-window')).showSheetMetalRules();

addCommands({
  unfold,
  refold,
  converttosm,
  flatpattern,
  finishflat: { name: 'Finish Flat Pattern', icon: 'finish', run: exitFlatPattern },
  exportflat: {
    name: 'Export Flat Pattern as DXF',
    icon: 'insdxf',
    run: () => void orSay(exportFlatPatternDXF()),
  },
  exportflatdwg: {
    name: 'Export Flat Pattern as DWG',
    icon: 'df_save',
    run: () => void orSay(exportFlatPatternDXF(true)),
  },
  smrules: { name: 'Sheet Metal Rules', run: () => void showRules() },
  smcreate: { name: 'Create Sheet Metal', icon: 'flange', run: () => runCommand('flange') },
});

switchFlatPattern.fill(() => (A.flatPattern ? exitFlatPattern() : enterFlatPattern()));
flatPatternMenu.fill(() =>
  groups(
    [
      item(A.flatPattern ? 'Finish Flat Pattern' : 'Edit Flat Pattern', switchFlatPattern, 'flatpattern'),
      item('Export Flat Pattern as DXF', () => orSay(exportFlatPatternDXF()), 'insdxf'),
    ],
    [item('Delete', deleteFlatPattern, 'delete')],
  ),
);
