// The tree of the design: each kind of row is one record, made from the state whenever it is drawn.
import type { BodyRecord, BuiltSketch, FeatureRecord } from '../../engine/kernel/types';
import { editFeature } from '../commands/open';
import { drawBrowser } from '../document/hooks';
import { bodyName } from '../document/names';
import { massFor } from '../document/parts';
import type { BrowserGroup } from '../document/types';
import { changeUnits } from '../document/units';
import { applySelectionSet } from '../selection/sets';
import type { SelectionItem } from '../selection/types';
import { gridShown, showGrid } from '../shell/view-settings';
import { A } from '../state';
import { chooseBody, chooseOriginPlane, choosePlane, gotoNamedView, select } from './choose';
import { activateComponent, applyAnalyses, drawCanvases, showSection, switchFlatPattern } from './hooks';
import type { Row } from './row';
import { eyeOf, hideEverything, hideSketches, showAgain } from './visibility';

/** A folder is left out while it would be empty. */
const some = (list: readonly unknown[], row: Row): Row[] => (list.length ? [row] : []);
const folder = (key: string, label: string, rows: () => Row[], more: Partial<Row> = {}): Row => ({
  key,
  label,
  icon: 'folder',
  rows,
  ...more,
});

export const designRows = (): Row[] => {
  const { comps } = A.result;
  return [
    {
      key: 'root',
      label: rootLabel(),
      icon: 'doc',
      root: true,
      eye: {
        hidden: A.hideAll,
        flip() {
          hideEverything(!A.hideAll);
          showAgain();
        },
      },
      dot: { title: 'Active', on: !comps.active, set: () => comps.active && activateComponent(null) },
      menu: ['root'],
      rows: () => [
        folder('settings', 'Document Settings', settings, { icon: 'gear' }),
        folder('views', 'Named Views', views, { menu: ['views'] }),
        ...some(A.selSets, folder('selsets', 'Selection Sets', selectionSets)),
        folder('origin', 'Origin', origin, {
          eye: { hidden: !gridShown(), flip: () => showGrid(!gridShown()) },
          menu: ['origin'],
        }),
        ...some([...A.sections, ...A.analyses], folder('analysis', 'Analysis', analyses)),
        ...some(A.canvases, folder('canvases', 'Canvases', canvases)),
        ...some(A.flatPatterns, {
          label: 'Flat Pattern',
          icon: 'flatpattern',
          selected: !!A.flatPattern,
          edit: switchFlatPattern,
          menu: ['flatpattern'],
        }),
        ...joints(),
        ...construction(),
        bodies(),
        sketches(),
        ...comps.list.map(({ id, name }) => component(id, name)),
      ],
    },
  ];
};

function rootLabel(): string {
  const { rows = [], active = 0 } = A.config ?? {};
  return rows.length > 1 ? `${A.docName} (${(rows[active] ?? rows[0]).name})` : A.docName;
}

const KINDS_OF_DESIGN: Record<string, string> = { part: 'Part Design', assembly: 'Assembly Design' };

function settings(): Row[] {
  const unit = A.units || 'mm';
  return [
    {
      label: `Units: ${unit}, ${A.massUnit || massFor(unit)}`,
      icon: 'params',
      hint: 'Change Active Units',
      click: changeUnits,
    },
    { label: KINDS_OF_DESIGN[A.designType] ?? 'Hybrid Design', icon: 'doc' },
  ];
}

const views = (): Row[] => [
  ...['Top', 'Front', 'Right', 'Home'].map(label => ({
    label,
    icon: 'views',
    click: () => A.viewer.setView(label.toLowerCase()),
  })),
  ...A.namedViews.map(
    (view): Row => ({
      label: view.name,
      icon: 'views',
      click: () => gotoNamedView(view),
      menu: ['view', view],
    }),
  ),
];

const selectionSets = (): Row[] =>
  A.selSets.map(set => ({
    label: `${set.name} (${set.items.length})`,
    icon: 'select',
    click: () => applySelectionSet(set),
    menu: ['selset', set],
  }));

const origin = (): Row[] =>
  ['Origin', 'X', 'Y', 'Z', 'XY', 'XZ', 'YZ'].map(label => {
    const plane = label.length === 2;
    return {
      label,
      icon: plane ? 'plane' : label === 'Origin' ? 'point' : 'axis',
      click: plane ? () => chooseOriginPlane(label) : undefined,
      menu: ['originitem', label],
    };
  });

// ---------- analyses, canvases

const ANALYSIS_ICONS: Record<string, string> = { zebra: 'zebra', draft: 'draftan' };

const analyses = (): Row[] => [
  ...A.sections.map(
    (section): Row => ({
      label: section.name,
      icon: 'section',
      eye: flag(section, 'on', true, () => showSection(section.on ? (section.plane ?? null) : null)),
      menu: ['section', section],
    }),
  ),
  ...A.analyses.map(
    (analysis): Row => ({
      label: analysis.name,
      icon: ANALYSIS_ICONS[analysis.kind] ?? 'curvcomb',
      eye: flag(analysis, 'on', true, applyAnalyses),
      menu: ['analysis', analysis],
    }),
  ),
];

const canvases = (): Row[] =>
  A.canvases.map(canvas => ({
    label: canvas.name,
    icon: 'canvas',
    eye: flag(canvas, 'hidden', false, drawCanvases),
    menu: ['canvas', canvas],
  }));

/** The eye of a record that holds its own switch. */
const flag = (record: any, key: string, shownWhen: boolean, apply: () => void): Row['eye'] => ({
  hidden: !!record[key] !== shownWhen,
  flip() {
    record[key] = !record[key];
    apply();
    drawBrowser();
  },
});

// ---------- features

const failed = (id: string) => !!A.result.errors[id];

const joints = (): Row[] => {
  const list = A.features.filter(f => f.type === 'joint');
  const joint = (f: FeatureRecord): Row => ({
    label: f.name || 'Joint',
    icon: 'joint',
    failed: failed(f.id),
    edit: () => editFeature(f.id),
    menu: ['joint', f.id],
  });
  return some(
    list,
    folder('joints', 'Joints', () => list.map(joint)),
  );
};

function construction(): Row[] {
  const planes = Object.entries(A.result.planes);
  const axes = Object.entries(A.result.axes).filter(([, axis]) => !axis.hidden && !axis.joint);
  const points = Object.entries(A.result.points);
  const datum = (id: string, more: Pick<Row, 'label' | 'icon' | 'eye' | 'click'>, kind: string): Row => ({
    ...more,
    selected: A.selection.some(item => item.kind === kind && 'id' in item && item.id === id),
    failed: failed(id),
    edit: () => editFeature(id),
    menu: [kind, id],
  });
  const rows = () => [
    ...planes.map(([id, plane]) =>
      datum(
        id,
        {
          label: plane.name || 'Plane',
          icon: 'offplane',
          eye: eyeOf('planes', [id]),
          click: () => choosePlane(id, plane),
        },
        'plane',
      ),
    ),
    ...axes.map(([id, axis]) =>
      datum(
        id,
        {
          label: axis.name || 'Axis',
          icon: 'axis',
          eye: eyeOf('axes', [id]),
          click: () => select([{ kind: 'axis', id }]),
        },
        'axis',
      ),
    ),
    ...points.map(([id, point]) =>
      datum(
        id,
        {
          label: point.name || 'Point',
          icon: 'point',
          eye: eyeOf('points', [id]),
          click: () => select([{ kind: 'cpoint', id, point: point.p }]),
        },
        'cpoint',
      ),
    ),
  ];
  const eye = eyeOf(
    'planes',
    planes.map(([id]) => id),
  );
  return some([...planes, ...axes, ...points], folder('construction', 'Construction', rows, { eye }));
}

// ---------- bodies and sketches

const keysOf = (list: BodyRecord[]) => list.map(body => body.key);

function bodies(): Row {
  const all = A.result.bodies;
  const free = all.filter(body => !body.comp);
  const selected = new Set(A.selection.map(item => (item.kind === 'body' ? item.body : null)));
  const row = (body: BodyRecord) => bodyRow(body, selected.has(body.key));
  const unselect = (group: BrowserGroup) => (hidden: boolean) => {
    const inGroup = (item: SelectionItem) => 'body' in item && !!item.body && group.items.includes(item.body);
    if (hidden) A.selection = A.selection.filter(item => !inGroup(item));
  };
  return folder(
    'bodies',
    'Bodies',
    () =>
      grouped(
        'bg',
        A.brGroups.bodies,
        free,
        body => body.key,
        row,
        (group, members) => eyeOf('bodies', keysOf(members), undefined, unselect(group)),
      ),
    {
      eye: eyeOf('bodies', keysOf(all), keysOf(free)),
      menu: ['bodies'],
    },
  );
}

const bodyRow = (body: BodyRecord, selected: boolean): Row => ({
  label: bodyName(body),
  icon: body.surface ? 'patch' : 'body',
  selected,
  eye: eyeOf('bodies', [body.key]),
  click: event => chooseBody(body.key, event),
  menu: ['body', body.key],
});

function sketches(): Row {
  const all = Object.entries(A.result.sketches);
  const row = ([id, { feature }]: [string, BuiltSketch]): Row => ({
    label: feature.name || 'Sketch',
    icon: 'sketch',
    failed: failed(id),
    eye: eyeOf('sketches', [id]),
    edit: () => editFeature(id),
    menu: ['sketch', id],
  });
  return folder(
    'sketches',
    'Sketches',
    () =>
      grouped(
        'sg',
        A.brGroups.sketches,
        all,
        ([id]) => id,
        row,
        (_, members) =>
          eyeOf(
            'sketches',
            members.map(([id]) => id),
          ),
      ),
    {
      eye: {
        hidden: A.hideAllSketches,
        flip() {
          hideSketches(!A.hideAllSketches);
          showAgain();
        },
      },
      menu: ['sketches'],
    },
  );
}

/** The user's groups first, then what is in none of them. */
function grouped<T>(
  prefix: string,
  groups: BrowserGroup[],
  things: T[],
  idOf: (thing: T) => string,
  row: (thing: T) => Row,
  eye: (group: BrowserGroup, members: T[]) => Row['eye'],
): Row[] {
  const placed = new Set(groups.flatMap(group => group.items));
  return [
    ...groups.map(group => {
      const items = new Set(group.items);
      const members = things.filter(thing => items.has(idOf(thing)));
      return folder(`${prefix}:${group.id}`, group.name, () => members.map(row), {
        eye: eye(group, members),
        menu: [prefix, group],
      });
    }),
    ...things.filter(thing => !placed.has(idOf(thing))).map(row),
  ];
}

function component(id: string, name: string): Row {
  const { active } = A.result.comps;
  const list = A.result.bodies.filter(body => body.comp === id);
  const items = () => list.map((body): SelectionItem => ({ kind: 'body', body: body.key }));
  const isSelected = ({ key }: BodyRecord) =>
    A.selection.some(item => item.kind === 'body' && item.body === key);
  return {
    key: `c:${id}`,
    label: name,
    icon: 'component',
    eye: eyeOf('bodies', keysOf(list)),
    dot: { title: 'Activate', on: active === id, set: () => activateComponent(id) },
    click: () => select(items()),
    menu: ['component', id],
    rows: () => [folder(`cb:${id}`, 'Bodies', () => list.map(body => bodyRow(body, isSelected(body))))],
  };
}
