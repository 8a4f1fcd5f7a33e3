// The rows of what the features have made: joints, construction geometry, bodies, sketches, components.
import type { BodyRecord } from '../../engine/kernel/types';
import type { MenuItem } from '../../ui/menu';
import { editFeature } from '../commands/dialog/open';
import { bodyName } from '../document/names';
import type { SelectionItem } from '../selection/types';
import { A } from '../state';
import { activateComponent, chooseBodies, chooseBody, chooseDatum, choosePlane } from './choose';
import { GROUP_KEYS, groupMenu } from './groups';
import {
  axisMenu, bodiesMenu, bodyMenu, componentMenu, jointMenu, planeMenu, pointMenu, sketchesMenu, sketchMenu,
} from './menus'; // biome-ignore format: a list
import { folder, type Row, some } from './row';
import { eyeOf, sketchesEye } from './visibility';

/** A row under the id of what it stands for. */
type Entry = [id: string, row: Row];

/** The row of a feature, or of what it made under its own id. */
const made = (id: string, menu: (id: string) => MenuItem[], row: Row): Row => ({
  ...row,
  failed: !!A.result.errors[id],
  // Comes after the spread, so it wins over an `edit` in the row passed in. The tree calls it on a
  // double-click, unless that landed on the eye or the dot.
  edit: () => editFeature(id),
  menu: () => menu(id),
});

/**
 * Gives no row at all while the design has no joint feature. The list is filtered at once because
 * `some` needs its length, but the rows themselves are made only while the folder is open.
 */
export function joints(): Row[] {
  const list = A.features.filter(({ type }) => type === 'joint');
  const rows = () => list.map(f => made(f.id, jointMenu, { label: f.name || 'Joint', icon: 'joint' }));
  return some(list, folder('joints', 'Joints', rows));
}

/** Joint origins stand under their component; without one, among the construction points. */
const pointRows = (comp?: string): Row[] =>
  Object.entries(A.result.points)
    .filter(([, point]) => A.result.comps.list.find(({ id }) => id === point.comp)?.id === comp)
    .map(([id, point]) =>
      made(id, pointMenu, {
        label: point.name || 'Point',
        icon: point.jointOrigin ? 'jointorigin' : 'point',
        eye: eyeOf('points', [id]),
        click: () => chooseDatum('cpoints', { kind: 'cpoint', id, point: point.p }),
      }),
    );

/**
 * The rows are built even while the folder is closed, because `some` has to know whether there are
 * any. Planes come first, then the axes that are neither hidden nor part of a joint, then points
 * whose component is missing from the component list or was never set.
 */
export function construction(): Row[] {
  const { planes, axes } = A.result;
  const rows = [
    ...Object.entries(planes).map(([id, plane]) =>
      made(id, planeMenu, {
        label: plane.name || 'Plane',
        icon: 'offplane',
        eye: eyeOf('planes', [id]),
        click: () => choosePlane(id),
      }),
    ),
    ...Object.entries(axes)
      .filter(([, axis]) => !axis.hidden && !axis.joint)
      .map(([id, axis]) =>
        made(id, axisMenu, {
          label: axis.name || 'Axis',
          icon: 'axis',
          eye: eyeOf('axes', [id]),
          click: () => chooseDatum('axes', { kind: 'axis', id }),
        }),
      ),
    ...pointRows(),
  ];
  // Covers the planes only. Axes and points in this folder are switched by the eyes of their own
  // rows.
  const eye = eyeOf('planes', Object.keys(planes));
  return some(
    rows,
    folder('construction', 'Construction', () => rows, { eye }),
  );
}

// ---------- bodies

const keysOf = (list: BodyRecord[]) => list.map(body => body.key);

/**
 * Pairs each row with its body key, so that `grouped` can sort rows into groups without looking
 * inside them.
 */
function bodyEntries(list: BodyRecord[]): Entry[] {
  // Only a body picked as a whole marks its row. Other kinds of item add null to the set, and no
  // body key matches that.
  const selected = new Set(A.selection.map(item => (item.kind === 'body' ? item.body : null)));
  return list.map(body => [
    body.key,
    {
      label: bodyName(body),
      icon: body.surface ? 'patch' : 'body',
      selected: selected.has(body.key),
      eye: eyeOf('bodies', [body.key]),
      click: event => chooseBody(body.key, event),
      menu: () => bodyMenu(body.key),
    },
  ]);
}

export function bodies(): Row {
  const free = A.result.bodies.filter(body => !body.comp);
  // The eye of a group also tidies the selection: when the callback is told that the bodies are
  // hidden, each item lying on one of them is dropped.
  const eye = (ids: string[]) =>
    eyeOf('bodies', ids, ids, hidden => {
      // Looks for a `body` field rather than the kind, so whatever else carries a body key goes
      // along with the body itself.
      const gone = (item: SelectionItem) => 'body' in item && !!item.body && ids.includes(item.body);
      if (hidden) A.selection = A.selection.filter(item => !gone(item));
    });
  // One object serves both the eye of the folder and Show/Hide in its menu, so the two do the
  // same.
  const all = eyeOf('bodies', keysOf(A.result.bodies), keysOf(free));
  return folder('bodies', 'Bodies', () => grouped('bodies', bodyEntries(free), eye), {
    eye: all,
    menu: () => bodiesMenu(all),
  });
}

export const components = (): Row[] =>
  A.result.comps.list.map(({ id, name }) => {
    const list = A.result.bodies.filter(body => body.comp === id);
    return {
      key: `c:${id}`,
      label: name,
      icon: 'component',
      eye: eyeOf('bodies', keysOf(list)),
      dot: { title: 'Activate', on: A.result.comps.active === id, set: () => activateComponent(id) },
      click: () => chooseBodies(keysOf(list), id),
      menu: () => componentMenu(id, keysOf(list)),
      // The inner Bodies folder has the key `cb:` plus the id and the component `c:` plus the id,
      // so `A.expand` keeps them open or closed independently. That folder stands here even when
      // it is empty.
      rows: () => [
        folder(`cb:${id}`, 'Bodies', () => bodyEntries(list).map(([, row]) => row)),
        ...pointRows(id),
      ],
    };
  });

// ---------- sketches

export function sketches(): Row {
  // A function, so the sketch rows are made only while the folder is open.
  const entries = () =>
    Object.entries(A.result.sketches).map(([id, { feature }]): Entry => {
      const row = { label: feature.name || 'Sketch', icon: 'sketch', eye: eyeOf('sketches', [id]) };
      return [id, made(id, sketchMenu, row)];
    });
  const eye = sketchesEye();
  const rows = () => grouped('sketches', entries(), ids => eyeOf('sketches', ids));
  return folder('sketches', 'Sketches', rows, { eye, menu: () => sketchesMenu(eye) });
}

/** The user's groups first, then what is in none of them. */
function grouped(
  kind: keyof typeof GROUP_KEYS,
  entries: Entry[],
  eyeFor: (ids: string[]) => NonNullable<Row['eye']>,
): Row[] {
  const groups = A.brGroups[kind];
  // The ids named by any group; the rows at the end leave these out.
  const placed = new Set(groups.flatMap(group => group.items));
  return [
    ...groups.map(group => {
      // Keeps the order of the entries, not that of the group, and passes over ids that have no
      // entry. With entries a, b, c and a group holding c, x, a, the group shows a, c and b
      // follows below the groups.
      const members = entries.filter(([id]) => group.items.includes(id));
      const eye = eyeFor(members.map(([id]) => id));
      return folder(`${GROUP_KEYS[kind]}:${group.id}`, group.name, () => members.map(([, row]) => row), {
        eye,
        menu: () => groupMenu(kind, group, eye),
      });
    }),
    ...entries.filter(([id]) => !placed.has(id)).map(([, row]) => row),
  ];
}
