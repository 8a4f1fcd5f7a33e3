// The challenges with boxes on a conveyor.
import { boxes, type Challenge, RIG_STEP, type Rig } from './rig';

const beltRuns = (r: Rig) => r.out(r.part('conveyor'), 'run');
const boxAtEye = (r: Rig) => r.S(r.part('sensor')).on;
const awaitBox = (r: Rig) => r.until(() => boxAtEye(r), 25);
const NO_BOX = 'No box ever reached the photo-eye: the conveyor did not keep running after START.';

// biome-ignore format: a script reads one step to a line
export const conveyor: Challenge = {
  level: 2,
  learn: 'A sensor stopping a motion, a lamp that asks the operator for something.',
  checks: [
    ['START runs the conveyor, STOP stops it', r => {
      r.tap('START');
      r.run(0.3);
      r.must(beltRuns(r), 'START did not start the conveyor.');
      r.tap('STOP');
      r.must(!beltRuns(r), 'STOP did not stop the conveyor.');
      r.run(1);
      r.must(!beltRuns(r), 'The conveyor started again by itself after STOP.');
    }],
    ['A box at the photo-eye stops the conveyor', r => {
      r.tap('START');
      r.must(awaitBox(r), NO_BOX);
      r.run(0.3);
      r.must(!beltRuns(r), 'The conveyor keeps running with a box at the photo-eye.');
      r.run(2);
      r.must(boxAtEye(r), 'The box was carried past the photo-eye.');
    }],
    ['The lamp lights only while a box waits', r => {
      r.tap('START');
      r.run(1);
      r.must(!r.lamp(0), 'The waiting lamp is on with no box at the photo-eye.');
      awaitBox(r);
      r.run(0.3);
      r.must(r.lamp(0), 'The waiting lamp is off while a box waits at the photo-eye.');
    }],
    ['TAKE BOX lets it run again', r => {
      r.tap('START');
      awaitBox(r);
      r.run(0.5);
      r.tap('TAKE BOX');
      r.run(0.4);
      r.must(beltRuns(r), 'After the box was taken away the conveyor did not start again.');
      r.must(!r.lamp(0), 'The waiting lamp stayed on after the box was taken.');
    }],
    ['Nothing falls off the end in a minute of work', r => {
      const boxCame = r.ever(() => boxAtEye(r));
      r.tap('START');
      for (let n = 0; n < 4; n++) {
        awaitBox(r);
        r.run(0.6);
        r.tap('TAKE BOX');
      }
      r.run(6);
      r.must(boxCame(), NO_BOX);
      r.must(!r.lost, `${boxes(r.lost)} fell off the end of the conveyor.`);
    }],
  ],
};

// biome-ignore format: a script reads one step to a line
export const sorter: Challenge = {
  level: 8,
  learn: 'Remembering what a sensor saw and acting on it later: timing a moving part.',
  checks: [
    ['RUN starts and stops the belt', r => {
      r.run(0.3);
      r.must(!beltRuns(r), 'The belt runs with RUN off.');
      r.sw('RUN', true);
      r.run(0.5);
      r.must(beltRuns(r), 'RUN did not start the belt.');
      r.sw('RUN', false);
      r.run(0.3);
      r.must(!beltRuns(r), 'The belt keeps running with RUN off.');
    }],
    ['Tall boxes go in the side bin, short ones ride to the end', r => {
      const [side, end] = [r.part('bin', 0).id, r.part('bin', 1).id];
      r.sw('RUN', true);
      r.run(75);
      const count = (tall: boolean, bin: string, inIt: boolean) =>
        r.binned.filter(box => box.tall === tall && (box.bin === bin) === inIt).length;
      const [tall, short] = [count(true, side, true), count(false, end, true)];
      const [missed, pushed] = [count(true, side, false), count(false, end, false)];
      r.must(!missed, `${boxes(missed, 'tall')} rode to the end bin instead of being pushed off.`);
      r.must(!pushed, `${boxes(pushed, 'short')} ${pushed === 1 ? 'was' : 'were'} pushed into the side bin.`);
      r.must(tall >= 3 && short >= 3, `Only ${tall} tall and ${short} short boxes were sorted in 75 seconds; the line is too slow or stopped.`);
    }],
    ['No box ends up on the floor', r => {
      r.sw('RUN', true);
      r.run(75);
      r.must(r.binned.length || r.lost, 'No box ever left the belt: it did not keep running with RUN on.');
      r.must(!r.lost, `${boxes(r.lost)} fell on the floor instead of into a bin.`);
    }],
    ['The pusher always comes back', r => {
      const pusher = r.S(r.part('pusher'));
      const pushed = r.ever(() => pusher.ext > 0.5);
      let timeOut = 0;
      r.sw('RUN', true);
      r.run(60, () => {
        timeOut = pusher.ext > 0.5 ? timeOut + RIG_STEP : 0;
        r.must(timeOut < 3, 'The pusher stayed out for more than 3 seconds. Pull it back when PUSH_OUT comes on.');
      });
      r.must(pushed(), 'The pusher never went out.');
    }],
  ],
};
