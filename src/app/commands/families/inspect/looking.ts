// Section Analysis, Interference and Measure: dialogs that look at the model and leave it as it is.
import { visibleBodies } from '../../../document/visible';
import { freeName } from '../../../../base/names';
import { toast } from '../../../../ui/messages';
import { refreshOverlay } from '../../../display/overlay';
import { applySections, followSections, planeOfItem, sectionPlane } from '../../../inspect/sections';
import { computeInterference } from '../../../inspect/interference';
import { type MeasureValues, measureText } from '../../../inspect/measure';
import { bodiesOf } from '../../../selection/bodies';
import type { SelectionItem } from '../../../selection/types';
import { showKind } from '../../../shell/bars/view-settings';
import { A } from '../../../state';
import { renderDialog } from '../../dialog/dialog';
import { bodiesFor } from '../../kit/picks';
import { iconRow, idle } from '../../kit/rows';
import { addCommands, command } from '../../table';
import type { Command } from '../../types';
import { resultField } from './fields';

interface SectionValues {
  plane: SelectionItem[];
  offset: number;
  flip: boolean;
}

const clipOf = ({ plane: [base], ...values }: SectionValues) =>
  base ? sectionPlane({ ...values, base }) : null;

const section = command<SectionValues>({
  name: 'Section Analysis',
  defaults: () => ({ plane: [], offset: 0, flip: false }),
  fields: () => [
    {
      key: 'plane',
      type: 'sel',
      label: 'Plane',
      filter: 'planes',
      single: true,
      hint: 'a plane or flat face',
    },
    { key: 'offset', type: 'number', label: 'Offset' },
    { key: 'flip', type: 'check', label: 'Flip' },
  ],
  live: ({ values }) => A.viewer.setClip(clipOf(values)),
  manip({
    values: {
      plane: [item],
    },
  }) {
    const base = item && planeOfItem(item);
    return base ? [{ o: base.o, n: base.n, key: 'offset', tip: 'Specify section offset', unit: 'mm' }] : [];
  },
  onClose({ values }, ok) {
    const plane = ok && clipOf(values);
    if (plane) {
      for (const other of A.sections) other.on = false;
      showKind('analysis');
      const { offset, flip, plane: [base] } = values; // biome-ignore format: one line
      A.sections.push({ name: freeName('Section', A.sections), on: true, plane, base, offset, flip });
      followSections();
      toast('Section kept — turn it off from the Analysis folder in the browser');
    }
    applySections();
  },
});

interface InterferenceValues {
  bodies: SelectionItem[];
  all: boolean;
}

async function compute(cmd: Command<InterferenceValues>): Promise<void> {
  const keys = cmd.values.all ? [] : bodiesOf(cmd.values.bodies);
  const picked = keys.flatMap(key => A.result.bodies.find(body => body.key === key) ?? []);
  const turn = (cmd.turn = Symbol());
  const isWanted = () => Object.is(A.cmd, cmd) && cmd.turn === turn;
  cmd.result = (await computeInterference(keys.length ? picked : visibleBodies(), isWanted)) ?? cmd.result;
  renderDialog();
}

const interference = command<InterferenceValues>({
  name: 'Interference',
  okLabel: 'Compute',
  presel: bodiesFor('bodies'),
  defaults: () => ({ bodies: [], all: true }),
  fields: () => [
    { key: 'bodies', type: 'sel', label: 'Select', filter: 'bodies', hint: 'bodies (or compute all)' },
    { key: 'all', type: 'check', label: 'Compute all bodies' },
    resultField('Press Compute to find where bodies overlap.'),
  ],
  onOk(cmd) {
    void compute(cmd);
    return false;
  },
});

const measure = command<MeasureValues>({
  name: 'Measure',
  tip: 'Shows distances, angles and sizes of what you pick.',
  okLabel: null,
  cancelLabel: 'Close',
  defaults: () => ({ filter: 'any', precision: '0.123', units: 'none', picks: [], snaps: false }),
  fields: () => [
    idle(
      iconRow(
        'filter',
        'Selection Filter',
        ['any', 'select', 'Select Face/Edge/Vertex'],
        ['body', 'body', 'Select Body'],
        ['component', 'component', 'Select Component'],
      ),
    ),
    {
      key: 'precision',
      type: 'select',
      label: 'Precision',
      options: ['0.1', '0.12', '0.123', '0.1234', '0.12345'].map(example => [example, example]),
    },
    {
      key: 'units',
      type: 'select',
      label: 'Secondary Units',
      options: [
        ['none', 'None'],
        ['in', 'Inch'],
        ['cm', 'Centimeter'],
        ['ft', 'Foot'],
      ],
    },
    {
      key: 'clear',
      type: 'button',
      label: 'Clear Selection',
      text: '↶',
      run({ values }) {
        values.picks = [];
        renderDialog();
        refreshOverlay();
      },
    },
    { key: 'snaps', type: 'check', label: 'Show Snap Points' },
    {
      key: 'picks',
      type: 'sel',
      label: 'Selection',
      filter: 'points',
      snap: true,
      seat: 'holes',
      hint: 'two points or a face (snaps to corners, edge midpoints and face centres)',
    },
    { key: 'res', type: 'info', text: ({ values }) => measureText(values) },
  ],
});

addCommands({ section, interference, measure });
