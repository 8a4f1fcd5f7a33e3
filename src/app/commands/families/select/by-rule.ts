// Dialogs that make no feature but a selection, which the view shows while they are open.
import { holdsText } from '../../../../base/names';
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { icon } from '../../../../ui/icon';
import { bodyName } from '../../../document/names';
import {
  type BoundaryRule,
  type SeedRule,
  type SizeRule,
  seedAndBoundary,
  selByBoundary,
  selBySize,
} from '../../../selection/rules';
import '../../../selection/selection.css';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { renderDialog } from '../../dialog/dialog';
import { addCommands, command } from '../../table';
import type { Command, CommandDef, Option } from '../../types';

function selecting<V>(matches: (values: V) => SelectionItem[], def: CommandDef<V>) {
  const select = ({ values }: Command<V>) => {
    A.selection = matches(values);
    renderDialog();
  };
  return command<V>({ ...def, selects: true, live: select, onOk: select });
}

interface NameRule {
  q: string;
  picked: string[];
}

function nameList(cmd: Command<NameRule>) {
  const { values } = cmd;
  const bodies = A.result.bodies.filter(body => holdsText(bodyName(body), values.q));
  const flip = (key: string) => () => {
    const { picked } = values;
    values.picked = picked.includes(key) ? picked.filter(one => one !== key) : [...picked, key];
    cmd._run();
  };
  const rows = bodies.map(
    body => html`
      <label class="check">
        <input type="checkbox" .checked=${live(values.picked.includes(body.key))} @change=${flip(body.key)}>
        ${icon('body')}<span>${bodyName(body)}</span>
      </label>`,
  );
  return html`<div class="picked scroll ticks">${rows.length ? rows : html`<p class="faint">No bodies match</p>`}</div>`;
}

const WHAT: Option[] = [
  ['bodies', 'Bodies', 'body'],
  ['faces', 'Faces', 'presspull'],
];
const BOX: Option = ['box', 'Bounding Box (largest side)', 'box'];
const SUFFIX = { box: '', area: ' (mm²)', volume: ' (mm³)' };

const limit = (key: 'min' | 'max', label: string) => ({
  key,
  type: 'number' as const,
  optional: true,
  label: ({ measure }: SizeRule) => label + SUFFIX[measure],
  unit: ({ measure }: SizeRule) => (measure === 'box' ? 'mm' : ''),
});

addCommands({
  selname: selecting<NameRule>(({ picked }) => picked.map(body => ({ kind: 'body', body })), {
    name: 'Select By Name',
    defaults: () => ({ q: '', picked: [] }),
    fields: () => [
      { key: 'q', type: 'text', label: 'Name' },
      { key: 'list', type: 'html', html: nameList },
    ],
  }),

  selsize: selecting<SizeRule>(selBySize, {
    name: 'Select By Size',
    defaults: () => ({ what: 'bodies', measure: 'box', min: 0, max: 100 }),
    fields: () => [
      {
        key: 'what',
        type: 'select',
        label: 'Select',
        options: WHAT,
        onChange: (_, { values }) => (values.measure = 'box'),
      },
      {
        key: 'measure',
        type: 'select',
        label: 'Size Type',
        options: ({ values }) => [
          BOX,
          values.what === 'faces' ? ['area', 'Area', 'presspull'] : ['volume', 'Volume', 'body'],
        ],
      },
      limit('min', 'Minimum'),
      limit('max', 'Maximum'),
      {
        key: 'info',
        type: 'info',
        text: () => `${A.selection.length} ${A.selection.length === 1 ? 'match' : 'matches'}`,
      },
    ],
  }),

  selbound: selecting<BoundaryRule>(selByBoundary, {
    name: 'Select By Boundary',
    defaults: () => ({ boundary: [], mode: 'inside', what: 'bodies' }),
    fields: () => [
      {
        key: 'boundary',
        type: 'sel',
        label: 'Boundary',
        filter: 'bodies',
        single: true,
        hint: 'a body that encloses the region',
      },
      {
        key: 'mode',
        type: 'select',
        label: 'Select',
        options: [
          ['inside', 'Inside', 'select'],
          ['crossing', 'Inside and Crossing', 'select'],
          ['outside', 'Outside', 'select'],
        ],
      },
      { key: 'what', type: 'select', label: 'Objects', options: WHAT },
    ],
  }),

  seed: selecting<SeedRule>(seedAndBoundary, {
    name: 'Seed And Boundary',
    defaults: () => ({ seeds: [], bounds: [] }),
    fields: () => [
      { key: 'seeds', type: 'sel', label: 'Seed Faces', filter: 'faces', hint: 'faces to grow from' },
      {
        key: 'bounds',
        type: 'sel',
        label: 'Boundary Faces',
        filter: 'faces',
        hint: 'faces that stop the growth',
      },
    ],
  }),
});
