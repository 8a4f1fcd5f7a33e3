// The model browser while a part is machined: setups and their operations.
import type { Row } from '../../app/browser/row';
import { openCommand } from '../../app/commands';
import { orSay } from '../../app/document/say';
import { item } from '../../app/shell/menu-items';
import { cmdInfo, runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { bareOp, camId } from '../../engine/cam/records';
import type { CamOperation, CamSetup } from '../../engine/cam/types';
import type { MenuItem } from '../../ui/menu';
import { ask } from '../../ui/messages';
import { generateAll } from './actions';
import { change, redraw } from './changes';
import { camTools } from './library';
import { missingParts } from './parts';
import { editSetup } from './setup-dialog';
import { select } from './state';

const seen = new Set<string>();

/** A row is open until the user closes it. */
function opened(key: string): string {
  if (!seen.has(key)) A.expand.add(key);
  seen.add(key);
  return key;
}
export const forgetRows = (): void => seen.clear();

async function rename(record: { name: string }, label: string): Promise<void> {
  const name = (await ask(label, record.name))?.trim();
  if (name) change(() => (record.name = name));
}

export const deleteOp = (setup: CamSetup, op: CamOperation): void =>
  change(() => {
    setup.ops = setup.ops.filter(other => other !== op);
    select(setup);
  });

const deleteSetup = (setup: CamSetup) =>
  change(() => {
    A.cam.setups = A.cam.setups.filter(other => other !== setup);
    select(A.cam.setups[0]);
  });

const editOp = ({ id, name, type }: CamOperation) =>
  openCommand(`mfg_${type}`, { id, name, type: 'camOperation' });

const runs = (label: string, id: string) => item(label, () => runCommand(id), id);

/** Whatever is done to a row selects it first. */
function reacting(
  setup: CamSetup,
  op: CamOperation | undefined,
  edit: () => void,
  menu: () => MenuItem[],
): Partial<Row> {
  const after =
    <T>(run: () => T) =>
    () => {
      select(setup, op);
      redraw();
      return run();
    };
  const { sel } = A.cam;
  return {
    selected: sel?.setup === setup.id && sel.op === (op?.id ?? null),
    click: after(() => undefined),
    edit: after(edit),
    menu: after(menu),
  };
}

function opRow(setup: CamSetup, op: CamOperation): Row {
  const tool = camTools().find(({ id }) => id === op.tool);
  const { icon } = cmdInfo(`mfg_${op.type}`);
  const copy = () => ({ ...bareOp(op), id: camId(), name: `${op.name} (copy)`, dirty: true });
  const menu = (): MenuItem[] => [
    item('Edit', () => editOp(op), icon),
    item('Generate Toolpath', () => orSay(generateAll(setup, op)), 'mfg_generate'),
    runs('Simulate', 'mfg_simulate'),
    runs('Post Process', 'mfg_post'),
    '-',
    item(op.suppressed ? 'Unsuppress' : 'Suppress', () => change(() => (op.suppressed = !op.suppressed))),
    item('Duplicate', () => change(() => setup.ops.splice(setup.ops.indexOf(op) + 1, 0, copy()))),
    item('Rename', () => rename(op, 'Operation name')),
    item('Delete', () => deleteOp(setup, op), 'delete', 'Del'),
  ];
  const waiting = op.dirty || !op.toolpath ? { sign: '↻', title: 'Needs generating' } : undefined;
  const trouble = op.error ?? op.toolpath?.warning;
  return {
    label: tool ? `${op.name} [T${tool.n}]` : op.name,
    icon,
    dimmed: op.suppressed,
    status: trouble ? { sign: '⚠', title: trouble } : waiting,
    ...reacting(setup, op, () => editOp(op), menu),
  };
}

function setupRow(setup: CamSetup): Row {
  const missing = missingParts(setup).join(', ');
  const menu = (): MenuItem[] => [
    item('Edit Setup', () => editSetup(setup), 'mfg_setup'),
    item('Generate Toolpaths', () => orSay(generateAll(setup)), 'mfg_generate'),
    runs('Simulate', 'mfg_simulate'),
    runs('Post Process', 'mfg_post'),
    runs('Setup Sheet', 'mfg_setupsheet'),
    '-',
    item('Rename', () => rename(setup, 'Setup name')),
    item('Delete', () => deleteSetup(setup), 'delete'),
  ];
  return {
    key: opened(`cam:${setup.id}`),
    label: setup.name,
    icon: 'mfg_setup',
    status: missing ? { sign: '⚠', title: missing } : undefined,
    rows: () => setup.ops.map(op => opRow(setup, op)),
    ...reacting(setup, undefined, () => editSetup(setup), menu),
  };
}

export const setupRows = (): Row[] => [
  {
    key: opened('cam'),
    label: A.docName,
    icon: 'manufacture',
    root: true,
    rows: () => [
      { label: `Units: ${A.units || 'mm'}`, icon: 'params' },
      { key: opened('cam:setups'), label: 'Setups', icon: 'folder', rows: () => A.cam.setups.map(setupRow) },
    ],
  },
];
