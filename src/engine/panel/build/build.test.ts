/*
 * Checks the back-panel layout, the purchases, the bill and the heat estimate against worked
 * figures. Most tests build a project with withMotors or from a ladder, change its partsByTag or
 * catalog in place, and then ask again for the result. The results are computed from the project
 * as it stands at each call, so the order of the changes within a test matters. The expected
 * positions and watts depend on the starter catalog and on the sizes the layout uses, and must be
 * worked out anew when those change.
 */
import { expect, test } from 'vitest';
import { autoAssignIO, ladders, type LayoutSheet, newProject } from '../../controls';
import { ladder, projectOf } from '../../controls/ladders.test-kit';
import {
  arrangeLayout,
  billOfMaterials,
  catalogOf,
  dropPlace,
  heatLoad,
  keepPart,
  mountedParts,
  purchases,
} from '..';
import { REVERSING, withMotors } from '../panels.test-kit';

const sheetWith = (more: Partial<LayoutSheet>): LayoutSheet => ({
  id: 'l',
  name: 'Layout',
  kind: 'layout',
  ...more,
});

test('parts are packed in rows into the smallest enclosure', () => {
  const project = withMotors({ disc: '' });
  const layout = arrangeLayout(project);
  // The rows need 401 of the 464 that can be used. OL1 and FU-X1 start 7.5 below the first part of
  // their rows.
  expect(layout).toMatchObject({ key: '24x20', needH: 401, usable: 464, fits: true });
  expect(layout.parts.map(({ tag, x, y }) => `${tag} ${x} ${y}`)).toEqual([
    'FU1 48 48',
    'M1 110 48',
    'OL1 163 55.5',
    'T1 48 189',
    'FU-X1 156 196.5',
    'TB1 48 345',
  ]);
  // An enclosure that is asked for by name is kept even though the parts do not fit.
  expect(arrangeLayout(project, '20x16')).toMatchObject({ key: '20x16', fits: false });
  expect(arrangeLayout(newProject())).toMatchObject({ key: '16x12', needH: 104 });
  project.partsByTag = { M1: 'c1' };
  // Sizes are kept as typed text, and this width is more than any enclosure takes. The answer is
  // then 60x36 with fits false, not an error.
  catalogOf(project)[0].w = '2000';
  expect(arrangeLayout(project)).toMatchObject({ key: '60x36', fits: false });
});

test('a long strip is split into rows of whole terminals', () => {
  const { key, parts } = arrangeLayout(withMotors({}, {}), 'custom', sheetWith({ encW: 10 }));
  expect(key).toBe('8x20 (custom)');
  // The 13 terminals become 8 and 5, both rows being drawn as parts of kind "tb".
  expect(parts.filter(({ kind }) => kind === 'tb').map(({ label }) => label)).toEqual([
    '8 terminals',
    '5 terminals',
  ]);
});

test('a dropped part lands on a rail that is near, else on the grid, and never off the panel', () => {
  const project = withMotors({ disc: '' });
  const layout = arrangeLayout(project, '30x24');
  const drop = (x: number, y: number) => Object.values(dropPlace(layout, layout.parts[1], x, y));
  // The first drop snaps to a rail, as 196.5 shows; the second goes to round figures; the third is
  // held at the left and bottom limits.
  expect([drop(302, 240), drop(302, 123), drop(-50, 999)]).toEqual([
    [300, 196.5],
    [300, 125],
    [0, 475],
  ]);
  // A stored place outside the panel is pulled back in as well: x goes from 600 to 515.
  const moved = arrangeLayout(project, '24x20', sheetWith({ place: { M1: { x: 600, y: 125 } } }));
  expect(moved.parts[1]).toMatchObject({ x: 515, y: 125, moved: true });
});

test('timers are relays until a controller runs them', () => {
  const project = projectOf(ladder({ '0:0': 'pbno PB1', '0:7': 'tcoil TR1' }));
  expect(mountedParts(project).map(({ tag }) => tag)).toEqual(['TR1']);
  // Changes the project in place: TR1 then runs in the controller, and PLC1 and its supply PS1 are
  // mounted instead.
  autoAssignIO(project);
  expect(mountedParts(project).map(({ tag }) => tag)).toEqual(['PLC1', 'PS1']);
});

test('what only the program has is bought when a part was chosen for it, and a renamed device keeps its part', () => {
  const project = projectOf(
    ladder({
      ...{ '0:0': 'pbno PB1', '0:7': 'coil CR1', '1:0': 'no CR1', '1:7': 'mcoil M1', '2:0': 'no S.P1S' },
      ...{ '2:1': 'ons OS1', '2:7': 'ctu CT1', '3:0': 'no CT1.DN', '3:7': 'tcoil TR1' },
    }),
  );
  autoAssignIO(project);
  const bought = () => [...purchases(project).keys()].sort().join(' ');
  // CR1, CT1, TR1 and OS1 exist only in the program now, so they are not bought.
  expect(bought()).toBe('M1 PB1 PLC1 PS1');
  expect(heatLoad(project).rows.map(({ tag }) => tag)).toEqual(['PLC1', 'PS1', 'M1']);
  project.partsByTag = { CR1: 'g1', M1: 'c1' };
  expect(bought()).toBe('CR1 M1 PB1 PLC1 PS1');
  ladders(project)[0].cells['1:7'].tag = 'M5';
  // Copies the choice to M5 and leaves the entry of M1, which watchParts would clear.
  keepPart(project, 'M1', 'M5');
  expect(project.partsByTag.M5).toBe('c1');
});

test('the bill has a line for each part, and everything that the layout draws', () => {
  const project = withMotors(REVERSING, { vfd: true });
  // The id "gone" is in no catalog, so OL1 counts as having no part.
  project.partsByTag = { M1: 'c1', MR1: 'c1', OL1: 'gone' };
  catalogOf(project)[0].price = '$48.50';
  autoAssignIO(project);
  const { rows, total } = billOfMaterials(project);
  // Two contactors at $48.50 make 97, which is also the total because no other part has a price.
  expect(rows[0]).toMatchObject({ pn: 'LC1D09G7', qty: 2, tags: ['M1', 'MR1'], ext: 97 });
  expect(rows[1]).toMatchObject({ desc: 'Overload relay (7.6 A FLA)', tags: ['OL1'], unassigned: true });
  expect(total).toBe(97);
  // Pushbuttons are bought but not drawn on the back panel, so they are left out of the
  // comparison.
  expect(new Set(rows.flatMap(({ tags }) => tags).filter(tag => !tag.startsWith('PB')))).toEqual(
    new Set(arrangeLayout(project).parts.map(({ tag }) => tag)),
  );
});

test('heat against what the box sheds', () => {
  const project = withMotors({ vfd: true, hp: 10, disc: '', prot: 'none' });
  project.partsByTag = { T1: 'g2', 'FU-X1': 'g3' };
  // "warm" is no number, so T1 falls back to the estimate, 5 % of 150 VA = 7.5 W. A typed "0" is a
  // real figure and counts as from the catalog.
  for (const part of catalogOf(project)) part.watts = part.id === 'g2' ? 'warm' : '0';
  const heat = (mount: string) => heatLoad(project, sheetWith({ enc: '24x20' }), { depthMM: 203.2, mount });
  const { rows, area, canShed, cfm } = heat('wall');
  expect(rows.map(({ watts, how }) => `${watts} ${how}`)).toEqual([
    '7.5 ≈5 % of VA',
    '0 catalog',
    '224 ≈3 % of motor power',
  ]);
  expect([area.toFixed(3), Math.round(canShed), Math.ceil(cfm)]).toEqual(['0.764', 42, 34]);
  // A free-standing box sheds through its back too, which adds 0.6096 × 0.508 = 0.31 m² to the
  // 0.764 on a wall.
  expect(heat('free').area).toBeCloseTo(1.074, 3);
  // Surroundings warmer than the allowed inside temperature give zeros, not negative figures.
  expect(heatLoad(project, undefined, { ambient: 40, maxInside: 38 })).toMatchObject({ canShed: 0, cfm: 0 });
});
