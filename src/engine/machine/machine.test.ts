/*
 * These tests drive machine parts through the simulated physics without a control program: they
 * set tags as a program would, step the machine, and compare the reported tags and part states
 * with worked-out values. A bench holds one machine state and one set of tags, and successive runs
 * continue from where the last one stopped, so the order of calls within a test matters. Two tests
 * near the end look at the project side instead: the tag list and its analysis, and the way
 * machines survive a file and reach the printed page.
 */
import { expect, test } from 'vitest';
import {
  analyze,
  checkProject,
  getBit,
  getNum,
  type MachineSheet,
  newSimState,
  setNum,
  tagList,
} from '../controls';
import { ladder, projectOf } from '../controls/ladders.test-kit';
import { type MachinePart, machineSVG, newMachine, newPart, newState, PRESETS, stateOf, step } from '.';

/** A machine of these parts; `s` is the state of the first. */
function bench(...parts: MachinePart[]) {
  // The parts replace those of the new machine, so only the parts passed in take part. The part
  // whose state a test reads as s must come first.
  const sheet = { ...newMachine(), parts };
  const [state, sim] = [newState(sheet), newSimState()];
  // Booleans become 1 or 0, so bits and numbers are written by the same call.
  const set = (tags: Record<string, boolean | number>) => {
    for (const [tag, value] of Object.entries(tags)) setNum(sim, tag, Number(value));
  };
  // Only the tags named are written, so earlier ones keep their values: a later run without tags
  // leaves a conveyor going. The step count is rounded, so 0.1 s at 0.02 s gives 5 steps.
  const run = (seconds: number, tags = {}, dt = 0.02) => {
    set(tags);
    for (let n = Math.round(seconds / dt); n > 0; n--) step(sheet, state, sim, dt);
  };
  // Steps at least once before it looks, so a bit left over from earlier can be updated first.
  // After 60 s it gives up and returns the time passed, which then misses the expected value.
  const secondsUntil = (tag: string, tags = {}, dt = 0.02) => {
    const from = state.t;
    do run(dt, tags, dt);
    while (!getBit(sim, tag) && state.t - from < 60);
    return state.t - from;
  };
  return {
    state,
    sim,
    run,
    secondsUntil,
    s: stateOf(state, parts[0]),
    read: (tag: string) => getNum(sim, tag),
  };
}

test.each([0.02, 0.05])('an axis homes first, then moves with a trapezoid of speed (steps of %s s)', dt => {
  const { run, secondsUntil, s, read } = bench(newPart('axis'));
  run(1, { AX_ENABLE: true, AX_TARGET: 600 });
  // Enabling the axis and giving a target does not move it before homing: the real position stays
  // at 240 while the reported one is 0.
  expect([s.real, read('AX_POS')]).toEqual([240, 0]);
  // The expected time is about 2.74 s, and a precision of 0 accepts a difference of less than half
  // a second.
  expect(secondsUntil('AX_HOMED', { AX_HOME: true }, dt)).toBeCloseTo(240 / 90 + 0.075, 0);
  const travel = secondsUntil('AX_IN_POS', {}, dt);
  // Reaching 300 mm/s at 600 mm/s² takes 0.5 s and 75 mm, and so does stopping. The other 450 mm
  // take 1.5 s, so 600 mm need 2.5 s in all; the upper bound adds a few steps.
  expect(travel).toBeGreaterThan(2.45);
  expect(travel).toBeLessThan(2.5 + 6 * dt);
  // A target beyond the 800 mm of travel stops the axis at the end, and it must not report being
  // in position.
  run(5, { AX_TARGET: 5000 });
  expect([read('AX_POS'), read('AX_IN_POS')]).toEqual([800, 0]);
});

test.each([0, 60, 400])('a box goes on over a joint of %d mm between two conveyors, or falls', gap => {
  const { state, run } = bench(
    newPart('conveyor', { run: 'GO', x: 0, len: 800 }),
    newPart('conveyor', { run: 'GO', x: 800 + gap, len: 800 }),
    newPart('source', { x: -300, feed: 'FEED' }),
  );
  run(0.1, { GO: true, FEED: true });
  run(5);
  const [box] = state.boxes;
  // A box that crosses the joint rides at the conveyor height of 500. One that falls has left the
  // list by now, so box is undefined.
  expect(box && Math.round(box.y)).toBe(gap < 100 ? 500 : undefined);
});

test('a tank fills at its rate, runs over, and leaks', () => {
  const { run, secondsUntil, s, read } = bench(newPart('tank'));
  // The level rises from 10 to 85 at 12 % per second, which is 75 / 12 = 6.25 s.
  expect(secondsUntil('LSH', { FILL: true }, 0.01)).toBeCloseTo(6.25, 1);
  run(2);
  expect([s.over, read('LEVEL')]).toEqual([true, 100]);
  s.fault = 'leak';
  // From 100 the drain takes 2 × 8 = 16 and the leak another 6, which leaves 78.
  run(2, { FILL: false, DRAIN: true });
  expect([s.over, read('LEVEL')]).toEqual([false, 78]);
});

test('a feeder mixes boxes alike in every run, and makes none on an edge while it is blocked', () => {
  const automatic = bench(newPart('source', { mix: 0.5, every: 1 }), newPart('conveyor', { len: 9000 }));
  automatic.run(10.5, { CONV: true });
  // The exact row of tall and short boxes is fixed here, so a change to how the feeder mixes them
  // shows up as a failure.
  expect(automatic.state.boxes.map(box => +box.tall).join('')).toBe('0101101001');
  const { run, state } = bench(newPart('source', { feed: 'FEED' }), newPart('conveyor'));
  // The belt stands still, so the first box blocks the feeder when FEED rises again. The 3 s of
  // running that follow must not make up for the refused box.
  for (const FEED of [true, false, true]) run(0.1, { FEED });
  run(3, { CONV: true });
  expect(state.boxes).toHaveLength(1);
});

test('a box leaves the belt when the pusher is 78 % out, and the bin beside it counts it', () => {
  const feeder = newPart('source', { x: 400, feed: 'FEED' });
  const { run, state, read } = bench(
    newPart('pusher', { time: 2 }),
    newPart('conveyor'),
    feeder,
    newPart('bin'),
  );
  // At 0.62 s of a 2 s stroke the pusher is 31 % out and the box has not moved sideways. The next
  // run brings it to 1.56 s, exactly 78 %, with the box still on the belt; one more step takes it
  // off.
  run(0.62, { FEED: true, PUSH: true });
  expect(state.boxes[0].z).toBe(0);
  run(0.94);
  expect(state.boxes[0].on).not.toBeNull();
  run(0.02);
  expect(state.boxes[0].on).toBeNull();
  run(2);
  expect([read('BIN1'), read('PUSH_OUT'), state.boxes]).toEqual([1, 1, []]);
});

// biome-ignore format: a table
test.each<[MachinePart, string, object, number, Record<string, number>]>([
  [newPart('sensor'), 'stuckOn', {}, 0.1, { PE1: 1 }],
  [newPart('pusher'), 'stuck', { PUSH: true }, 1, { PUSH_OUT: 0, PUSH_HOME: 1 }],
  [newPart('door'), 'jam', { UP: true }, 5, { LS_CLOSED: 1 }],
  [newPart('door', { time: 0 }), '', { UP: true }, 4, { LS_OPEN: 1, PE_DOOR: 0 }],
  [newPart('lift'), 'dead2', { LIFT_UP: true }, 2.5, { AT2: 0, FLOOR: 2 }],
  [newPart('drive', { rev: 'REV' }), '', { DRV_RUN: true, REV: true, DRV_SPEED: 40 }, 1.2, { DRV_ACTUAL: -40, DRV_AT_SPEED: 1 }],
  [newPart('oven'), '', { HEAT: 65 }, 200, { TEMP: 150 }],
  [newPart('oven'), 'dooropen', { HEAT: 65 }, 100, { TEMP: 98 }],
  [newPart('oven'), 'burnt', { HEAT: 65 }, 10, { TEMP: 20 }],
  [newPart('axis'), 'stall', { AX_HOME: true }, 10, { AX_HOMED: 0 }],
  [newPart('press'), 'lcdead', {}, 0.1, { LC_CLEAR: 0, AT_TOP: 1 }],
  [newPart('sw', { inv: true }), '', {}, 0.02, { SS1: 1 }],
])('a part reports what it should, sound or broken (%#)', (part, fault, tags, seconds, reported) => {
  const { run, s, read } = bench(part);
  // The fault is set before the first step, so the part is broken from the start.
  s.fault = fault;
  run(seconds, tags);
  expect(Object.keys(reported).map(read)).toEqual(Object.values(reported));
});

test('the tags of a machine are listed, and count as switched on by something', () => {
  const project = projectOf(ladder({ '0:0': 'no LSH', '0:7': 'coil FILL' }), newMachine(1, 'tank'));
  const kinds = Object.fromEntries(tagList(project).map(({ name, kind }) => [name, kind]));
  expect(kinds).toMatchObject({ LSH: 'input', DRAIN: 'bit', LEVEL: 'number' });
  // The program reads LSH but does not write it. The tank supplies it, so the analysis must raise
  // no issue about it.
  expect(analyze(project).issues.filter(({ msg }) => msg.includes('LSH'))).toEqual([]);
});

test('machines come through a file whole; malformed parts are mended or dropped', () => {
  const project = projectOf(...[...PRESETS.keys()].map(key => newMachine(1, key)));
  expect(checkProject(JSON.parse(JSON.stringify(project)))).toEqual({ project, dropped: 0 });
  // The first type is a name that every plain object inherits, so a careless lookup would take it
  // for a known kind. The other two share an id and carry values of the wrong type.
  const parts = [
    { type: 'constructor' },
    { id: 'a', type: 'sw', text: 7 },
    { id: 'a', type: 'press', time: 'x' },
  ];
  const checked = checkProject({ sheets: [{ kind: 'machine', name: '<b>', parts }] })!;
  const sheet = checked.project.sheets[0] as MachineSheet;
  // Two parts survive, and they have separate states in spite of the shared id.
  expect([checked.dropped, newState(sheet).parts.size]).toEqual([3, 2]);
  expect(bench(...sheet.parts.toReversed()).run(1)).toBeUndefined();
  expect(machineSVG(sheet, true)).not.toContain('<b>');
});
