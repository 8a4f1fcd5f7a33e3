import { expect, test } from 'vitest';
import {
  analyze,
  freeLines,
  checkProject,
  ladders,
  type Motor,
  newProject,
  nextTag,
  sheetsOf,
} from '../../controls';
import { ladder, projectOf, running } from '../../controls/ladders.test-kit';
import {
  cableSchedule,
  cableTexts,
  forwardReverse,
  motorHints,
  motorsOf,
  newPowerSheet,
  nextPowerSheet,
  proposeMotor,
  startStopFor,
} from '..';
import { REVERSING, TWO_SPEED, withMotors } from '../panels.test-kit';

test.each([
  [7.6, { wire: '14', fuse: 12, fuseAllowed: 15, breaker: 15 }],
  [20, { fuse: 35, fuseAllowed: 35 }],
  [65, { wire: '4', fuseAllowed: 125, breaker: 150, olLow: 74.75, olHigh: 81.25 }],
  [273, { wire: '500', fuse: 400, fuseAllowed: 400, breaker: 600 }],
  [361, { wire: '' }],
])('a motor of %d A', (fla, sizes) => {
  expect(motorHints({ fla })).toMatchObject(sizes);
});

test('a new motor takes a coil that drives none yet, and shares no tag with another', () => {
  expect(proposeMotor(newProject())).toMatchObject({
    ...{ tag: 'MTR1', starter: 'M1', ol: 'OL1', fuseTag: 'FU1', disc: 'DS1' },
    ...{ fla: 7.6, wire: '14', fuseSize: 15 },
  });
  const project = withMotors(REVERSING);
  expect(proposeMotor(project)).toMatchObject({ starter: 'M2', ol: 'OL2' });
  forwardReverse(project, ladders(project)[0], 10, 'MF1', 'MR2', '');
  expect(proposeMotor(project)).toMatchObject({ starter: 'MF1', ol: 'OL2' });
  expect(nextTag(withMotors({ ...REVERSING, vfd: true }), 'MR')).toBe('MR2');
  expect(nextPowerSheet(project)).toMatchObject({ name: 'Power 2', xfmr: { on: false } });
});

test.each([REVERSING, TWO_SPEED])('$kind: both buttons at once pull in one starter only', motor => {
  const { scan, bit } = running(withMotors(motor));
  const pulled = [1, 2, 3].map(() => scan({ PB2: true, PB3: true }) && [bit('M1'), bit(motor.starter2)]);
  expect(pulled).toEqual(Array(3).fill([true, false]));
});

test('a motor that gets a second speed after its rung was drawn is found by the check', () => {
  const project = withMotors({});
  Object.assign(motorsOf(project)[0], TWO_SPEED);
  expect(analyze(project).issues.map(({ msg }) => msg)).toEqual([
    expect.stringContaining('starter MH1 has no coil'),
    expect.stringContaining('overload OL1H has no 95/96 contact'),
  ]);
  expect(analyze(withMotors(TWO_SPEED)).issues).toEqual([]);
});

test('rungs keep an empty line between them', () => {
  const project = newProject();
  const [sheet] = ladders(project);
  expect(freeLines(sheet, 20)).toBe(0);
  startStopFor(project, sheet, 0, 'M1', '');
  expect([3, 17, 18].map(lines => freeLines(sheet, lines))).toEqual([3, 3, -1]);
});

test.each<[Partial<Motor>, string]>([
  [
    { fla: 65, wire: '4', fuseSize: 125, runFt: 400 },
    '3 × #3 + #4 G|2.4 % (11.0 V)|upsized from #4 for voltage drop',
  ],
  [
    { fla: 14, wire: '12', fuseSize: 20, runFt: 300 },
    '3 × #10 + #10 G|2.0 % (9.0 V)|upsized from #12 for voltage drop',
  ],
  [{ fla: 124, wire: '', fuseSize: '', prot: 'breaker' }, '3 × #2/0 + #4 G|enter run|'],
  [{ fla: 273, wire: '', fuseSize: '', runFt: 2000 }, '!3 × 500 kcmil + #3 G|5.3 % (24.4 V)|'],
  [{ fla: 65, wire: '14', fuseSize: 125 }, '!3 × #14 + #14 G|enter run|wire is below 125 % of the FLA'],
  [{ fla: 361, wire: '', runFt: 10 }, '!no size||larger than this table, use parallel conductors'],
  [{ fla: 34, wire: '#10', runFt: 100 }, '!3 × #10 + #14 G|1.6 % (7.3 V)|wire is below 125 % of the FLA'],
  [TWO_SPEED, '6 × #14 + #14 G|enter run|'],
])('the feeder of %j', (motor, said) => {
  const { conductors, drop, note } = cableTexts(cableSchedule(withMotors(motor))[0], 3);
  expect(`${conductors.wrong || drop.wrong ? '!' : ''}${conductors.text}|${drop.text}|${note}`).toBe(said);
});

test('a motor takes the overload that stands in the rung of its coil', () => {
  const cells = { '0:0': 'ol OL2', '0:7': 'mcoil M1', '1:0': 'ol OL1', '1:7': 'mcoil M2', '2:7': 'mcoil M3' };
  const project = projectOf(ladder(cells), newPowerSheet());
  const overloads = [1, 2, 3].map(() => {
    const motor = proposeMotor(project);
    sheetsOf(project, 'power')[0].motors.push(motor);
    return `${motor.starter} ${motor.ol}`;
  });
  expect(overloads).toEqual(['M1 OL2', 'M2 OL1', 'M3 OL3']);
});

test('the electrical records of a file are made sound', () => {
  const sound = withMotors({}, { ...REVERSING, runFt: 40 });
  expect(checkProject(sound)).toEqual({ project: sound, dropped: 0 });
  const { project, dropped } = checkProject({
    sheets: [
      { kind: 'power', xfmr: 'big', motors: [{ desc: 7, fla: '<b>' }, null] },
      { kind: 'layout', place: { M1: { x: 'left' } } },
    ],
    catalog: [{ price: {} }],
    revisions: [{ rev: 'A' }],
    heatOpts: { ambient: 'hot' },
  })!;
  expect(dropped).toBe(7);
  expect(motorsOf(project)).toMatchObject([{ id: expect.any(String), desc: '', fla: null, wire: '' }]);
  expect(project).toMatchObject({
    catalog: [{ price: '' }],
    revisions: [{ desc: '' }],
    heatOpts: { ambient: 30 },
  });
});
