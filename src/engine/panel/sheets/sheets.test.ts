import { expect, test } from 'vitest';
import {
  analyze,
  autoAssignIO,
  type ControlProject,
  devicesOf,
  type LayoutSheet,
  ladders,
  sheetsOf,
} from '../../controls';
import { ladder, projectOf } from '../../controls/ladders.test-kit';
import {
  arrangeLayout,
  coverSVG,
  ioHeight,
  ioModules,
  ioSVG,
  layoutIssues,
  layoutSVG,
  motorColumn,
  motorsOf,
  nextRevision,
  powerSVG,
} from '..';
import { REVERSING, TWO_SPEED, withMotors } from '../panels.test-kit';

const power = (project: ControlProject) => powerSVG(project, sheetsOf(project, 'power')[0], analyze(project));
const returns = (svg: string) =>
  [...svg.matchAll(/"M(4\d\d) 230(?:V\d+m0 26)?V[\d.]+H(\d+)"/g)].map(([, from, to]) => `${from}>${to}`);

test('a reversing contactor crosses two phases; a high-speed one has leads of its own', () => {
  expect(returns(power(withMotors({}, {}, REVERSING)))).toEqual(['400>386', '411>370', '422>354']);
  const twoSpeed = power(withMotors({}, {}, TWO_SPEED));
  expect(returns(twoSpeed)).toEqual(['400>388', '411>388', '422>388']);
  expect(twoSpeed).toMatch(/>T13<.*>OL3H</);
  expect([69, 249, 400].map(motorColumn)).toEqual([-1, 1, 2]);
});

test('a wire that is too thin is marked, and a large one is in kcmil', () => {
  expect(power(withMotors({ fla: 65 }))).toContain('too small');
  expect(power(withMotors({ wire: '500' }))).toContain('>500 kcmil<');
  // A long run takes a larger wire in the cable schedule, and on the sheet with it.
  expect(power(withMotors({ wire: '14', runFt: 600 }))).toContain('>10 AWG<');
});

test.each([
  [undefined, 'A'],
  ['Y', 'Z'],
  ['Z', '27'],
  ['b', '27'],
])('after revision %s comes %s', (rev, next) => {
  const revisions = rev ? Array(26).fill({ rev }) : [];
  expect(nextRevision({ ...projectOf(), revisions })).toBe(next);
});

test('the I/O sheet grows with its modules', () => {
  const points = Array.from({ length: 12 }, (_, r) => [`${r}:7`, r < 9 ? `pbno PB${r}` : `light PL${r}`]);
  const project = projectOf(ladder(Object.fromEntries(points)));
  autoAssignIO(project);
  expect(ioModules(project).map(({ name }) => name)).toEqual(['Local:1:I', 'Local:2:O']);
  expect(ioHeight(project)).toBe(868);
  const [first] = Object.values(ladders(project)[0].cells);
  first.addr = first.addr!.toLowerCase();
  expect(ioModules(project)).toHaveLength(2);
});

test('a door that is too small for its buttons says so', () => {
  const buttons = Array.from({ length: 10 }, (_, r) => [`${r}:0`, `pbno PB${r}`]);
  const project = projectOf(ladder(Object.fromEntries(buttons)));
  const drawn = (enc: string) =>
    layoutSVG(project, { id: 's', name: '', kind: 'layout' }, arrangeLayout(project, enc));
  expect(drawn('16x12')).toContain('room for 9 of 10 devices');
  expect(drawn('20x16')).not.toContain('room for');
});

test('text of the project stays text on every sheet', () => {
  const project = withMotors(REVERSING);
  autoAssignIO(project);
  const bad = '"><img';
  Object.assign(project, {
    name: bad,
    company: bad,
    railL: bad,
    revisions: [{ rev: bad, date: bad, desc: bad, by: bad }],
  });
  Object.assign(motorsOf(project)[0], { tag: bad, disc: bad, fuseSize: bad, wire: bad });
  for (const { e } of devicesOf(project)) Object.assign(e, { tag: bad, desc: bad, addr: bad, color: bad });
  const named = { id: 's', name: bad };
  const drawn = [
    power(project),
    coverSVG(project, { ...named, kind: 'cover' }),
    ioSVG(project, { ...named, kind: 'io' }),
    layoutSVG(project, { ...named, kind: 'layout' }, arrangeLayout(project)),
  ];
  expect(drawn.join('')).not.toContain('<img');
});

test('parts that lie on each other are named, on the sheet and by the check', () => {
  const project = projectOf(
    ladder({ '0:0': 'pbno PB1', '0:7': 'coil CR1', '1:0': 'no CR1', '1:7': 'srcoil SR2' }),
  );
  const sheet: LayoutSheet = { id: 's', name: 'Panel', kind: 'layout' };
  project.sheets.push(sheet);
  expect(layoutIssues(project)).toEqual([]);
  const [relay, safety] = ['CR1', 'SR2'].map(
    tag => arrangeLayout(project).parts.find(part => part.tag === tag)!,
  );
  sheet.place = { SR2: { x: relay.x + 3, y: safety.y } };
  const said = 'CR1 and SR2 lie on each other: drag one aside';
  expect(layoutIssues(project)).toEqual([{ msg: `Panel: ${said}`, sheet: 's' }]);
  expect(layoutSVG(project, sheet, arrangeLayout(project, 'auto', sheet))).toContain(said);
});
