// The challenges of a reversing motor between end stops: the door and the lift.
import { setting } from '../parts';
import { atEnd, atStart } from '../physics/signals';
import { type Challenge, near, type Rig } from './rig';

const leaf = (r: Rig) => r.S(r.part('door'));
const travelTime = (r: Rig) => setting(r.part('door'), 'time');
const awaitOpen = (r: Rig) => r.until(() => atEnd(leaf(r).pos), 2 * travelTime(r));
const closing = (r: Rig) => r.out(r.part('door'), 'down');
const neverBoth = (r: Rig, more = '') =>
  r.always(() => !leaf(r).clash, `UP and DOWN were on together.${more}`);
const NEVER_OPEN = 'The door never reached the open limit switch. OPEN must seal in.';

function openDoor(r: Rig): void {
  r.tap('OPEN');
  r.must(awaitOpen(r), NEVER_OPEN);
  r.run(0.3);
}

// biome-ignore format: a script reads one step to a line
export const door: Challenge = {
  level: 5,
  learn: 'Two directions that must never fight, limit switches, a safety reverse.',
  checks: [
    ['OPEN raises the door to the top and the motor stops', r => {
      neverBoth(r);
      openDoor(r);
      r.must(!r.out(r.part('door'), 'up'), 'The UP motor keeps running against the open limit switch.');
    }],
    ['CLOSE lowers it to the floor and the motor stops', r => {
      neverBoth(r);
      openDoor(r);
      r.tap('CLOSE');
      r.must(r.until(() => atStart(leaf(r).pos), 2 * travelTime(r)), 'The door never reached the closed limit switch.');
      r.run(0.3);
      r.must(!closing(r), 'The DOWN motor keeps running against the closed limit switch.');
    }],
    ['STOP stops it anywhere', r => {
      r.tap('OPEN');
      r.run(0.4 * travelTime(r));
      r.tap('STOP');
      const { pos } = leaf(r);
      r.run(1.5);
      r.must(pos > 0.05 && pos < 0.95, 'The door was not part-way when STOP was pressed.');
      r.must(near(leaf(r).pos, pos, 0.001), 'The door kept moving after STOP.');
    }],
    ['UP and DOWN are never on together', r => {
      const moved = r.ever(() => leaf(r).pos > 0);
      neverBoth(r, ' That shorts a real reversing starter.');
      r.press('OPEN', 'CLOSE');
      r.run(1);
      for (const button of ['OPEN', 'CLOSE']) {
        r.release(button);
        r.run(0.5);
      }
      for (const button of ['OPEN', 'CLOSE', 'OPEN']) {
        r.tap(button);
        r.run(1);
      }
      r.must(moved(), 'OPEN never moved the door.');
    }],
    ['Something in the doorway while closing sends it back up', r => {
      openDoor(r);
      r.tap('CLOSE');
      r.run(0.4 * travelTime(r));
      r.must(leaf(r).pos < 0.95, 'CLOSE did not start the door down.');
      r.sw('BLOCK EYE', true);
      r.run(0.3);
      r.must(!closing(r), 'The door keeps closing with the safety photo-eye blocked.');
      r.must(awaitOpen(r), 'With the photo-eye blocked the door should go back to fully open.');
    }],
    ['It will not start closing on a blocked doorway', r => {
      openDoor(r);
      r.sw('BLOCK EYE', true);
      r.tap('CLOSE');
      r.run(1);
      r.must(atEnd(leaf(r).pos), 'The door started closing with the photo-eye already blocked.');
    }],
  ],
};

const car = (r: Rig) => r.S(r.part('lift'));
const isLevel = (r: Rig, floor: number, within = 0.03) => near(car(r).pos, floor - 1, within);
const standing = (r: Rig) => !r.out(r.part('lift'), 'up') && !r.out(r.part('lift'), 'down');
const neverOver = (r: Rig) => r.always(() => !car(r).over, 'The car was driven past the last floor.');
const neverClash = (r: Rig) => r.always(() => !car(r).clash, 'LIFT_UP and LIFT_DOWN were on together.');

/** The middle floor is given the time of three floors, the outer ones that of four. */
function call(r: Rig, floor: number, failure = `The car never arrived at floor ${floor}.`): void {
  r.tap(`CALL ${floor}`);
  const limit = (floor === 2 ? 3 : 4) * setting(r.part('lift'), 'time');
  r.must(
    r.until(() => isLevel(r, floor), limit),
    failure,
  );
}

function staysAtTwo(r: Rig): void {
  r.run(2);
  r.must(isLevel(r, 2, 0.05), 'The car went through floor 2 without stopping.');
}

// biome-ignore format: a script reads one step to a line
export const lift: Challenge = {
  level: 10,
  learn: 'Remembering a request and a position, and stopping exactly on a sensor.',
  checks: [
    ['CALL 3 sends the car to floor 3 and stops it there', r => {
      neverOver(r);
      neverClash(r);
      call(r, 3);
      r.run(1.5);
      r.must(isLevel(r, 3, 0.05) && standing(r), 'The car did not stay at floor 3.');
    }],
    ['CALL 2 stops level at the middle floor, going up', r => {
      neverOver(r);
      call(r, 2);
      staysAtTwo(r);
    }],
    ['And going down from floor 3', r => {
      neverOver(r);
      call(r, 3);
      r.run(0.5);
      call(r, 2, 'The car did not come down to floor 2.');
      staysAtTwo(r);
    }],
    ['Back to floor 1', r => {
      neverOver(r);
      call(r, 3);
      r.run(0.5);
      call(r, 1, 'The car did not come back to floor 1.');
      r.run(1.5);
      r.must(!r.out(r.part('lift'), 'down'), 'The DOWN motor keeps driving at the bottom floor.');
    }],
    ['Calling the floor it is already at does nothing', r => {
      r.tap('CALL 1');
      r.run(1.5);
      r.must(isLevel(r, 1) && standing(r), 'The car moved although it was already at floor 1.');
      call(r, 3);
    }],
    ['Mashing every button never crashes it', r => {
      const moved = r.ever(() => !isLevel(r, 1));
      neverOver(r);
      neverClash(r);
      for (let i = 0; i < 12; i++) {
        r.tap(`CALL ${1 + ((7 * i + 2) % 3)}`, 0.1);
        r.run(0.3 + 0.7 * (i % 4));
      }
      r.run(8);
      r.must(moved(), 'The car never left floor 1.');
    }],
  ],
};
