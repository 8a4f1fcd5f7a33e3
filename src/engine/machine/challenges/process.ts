// The challenges of a level and of a temperature.
import { setting } from '../parts';
import { type Challenge, near, type Rig } from './rig';

/**
 * This reads the tag that the program writes, not the state of the valve, so it changes when a
 * scan has set the tag.
 */
const filling = (r: Rig) => r.out(r.part('tank'), 'fill');
const draining = (r: Rig) => r.out(r.part('tank'), 'drain');
const level = (r: Rig) => r.S(r.part('tank')).level;
/**
 * The mark goes through setting, so a tank whose mark is blank or 0 is judged by the default, 15
 * for lowAt and 85 for highAt.
 */
const mark = (r: Rig, which: 'lowAt' | 'highAt') => setting(r.part('tank'), which);
/**
 * At the default settings the wait is (85 - 10) / 12 = 6.25 s, so 40 s leaves room for a much
 * slower fill rate. It returns false at the limit instead of failing, which leaves the verdict to
 * the caller.
 */
const awaitFull = (r: Rig) => r.until(() => level(r) >= mark(r, 'highAt'), 40);
/**
 * The rule is tested only after steps that follow its registration, so scripts call this before
 * they press START.
 */
const neverOverflow = (r: Rig) => r.always(() => !r.S(r.part('tank')).over, 'The tank overflowed.');
const NO_FILL = 'START did not open the fill valve (the tank starts below the low switch).';

// biome-ignore format: a script reads one step to a line
export const tank: Challenge = {
  level: 3,
  learn: 'Two level switches and a memory bit: filling between a low and a high mark.',
  checks: [
    ['START opens the fill valve', r => {
      // The program needs some scans before its outputs mean anything; without this run the next
      // line would read a tag that nothing has written yet.
      r.run(0.3);
      r.must(!filling(r), 'The fill valve is open before START.');
      r.tap('START');
      r.run(0.5);
      r.must(filling(r), NO_FILL);
    }],
    ['Filling stops at the high switch and never overflows', r => {
      neverOverflow(r);
      r.tap('START');
      r.must(awaitFull(r), 'The level never reached the high switch.');
      r.run(0.5);
      r.must(!filling(r), 'The fill valve is still open above the high switch.');
      // Nothing is tested after this run, but each of its 500 steps still applies the overflow
      // rule, so a valve that reopens later and overfills the tank fails here.
      r.run(10);
    }],
    ['It does not top up until the level is below the low switch', r => {
      neverOverflow(r);
      r.tap('START');
      awaitFull(r);
      r.run(0.5);
      r.sw('DRAIN', true);
      // A valve that chatters at the high switch keeps the level up, and may be shut just when the wait ends.
      r.until(() => filling(r) || level(r) < mark(r, 'highAt') - 20, 30);
      // At the default mark the wait ends below 85 - 20 = 65 %, about 2.5 s of draining at 8 % per
      // second, or at once when the valve opens. Only the second case fails here.
      r.must(!filling(r), 'The fill valve opened again as soon as the level left the high switch. It should wait for the low switch (that is what the memory bit is for).');
      // From 65 % down to 15 % takes about 6 s at the default drain rate, far inside the 60 s
      // limit.
      r.must(r.until(() => level(r) < mark(r, 'lowAt'), 60), 'The level never fell to the low switch while draining.');
      r.run(0.5);
      r.must(filling(r), 'Below the low switch the fill valve did not open again.');
    }],
    ['The DRAIN switch works the drain valve', r => {
      r.sw('DRAIN', true);
      r.run(0.3);
      r.must(draining(r), 'The drain valve did not open with the DRAIN switch.');
      r.sw('DRAIN', false);
      r.run(0.3);
      r.must(!draining(r), 'The drain valve stayed open with the DRAIN switch off.');
    }],
    ['STOP closes the fill valve', r => {
      // The watcher has to exist before START is tapped, because it remembers only what happens in
      // later steps. It accepts a valve that opened and has closed again by the time of the test.
      const opened = r.ever(() => filling(r));
      r.tap('START');
      r.run(1);
      r.must(opened(), NO_FILL);
      r.tap('STOP');
      // The tap itself has already run 0.2 s pressed and 0.06 s released, so the program has had
      // 13 steps to react.
      r.must(!filling(r), 'STOP did not close the fill valve.');
      r.run(2);
      // The second look catches a program that holds the valve shut only while STOP is pressed.
      r.must(!filling(r), 'The fill valve opened again by itself after STOP.');
    }],
    ['The high lamp follows the high switch', r => {
      r.tap('START');
      // About 1.26 s of filling from 10 % at 12 % per second gives roughly 25 %, still far below
      // the high switch.
      r.run(1);
      r.must(!r.lamp(0), 'The high lamp is on with the tank nearly empty.');
      awaitFull(r);
      r.run(0.3);
      r.must(r.lamp(0), 'The high lamp is off with the level at the high switch.');
    }],
  ],
};

const chamber = (r: Rig) => r.S(r.part('oven'));

/**
 * Runs the oven with HEAT ON switched on and fails unless the heat was above 0 after at least one
 * step. Checks about limits or switching off use it so that a program that never heats cannot pass
 * them.
 */
function heatFor(r: Rig, seconds: number): void {
  const heated = r.ever(() => chamber(r).heat > 0);
  r.sw('HEAT ON', true);
  r.run(seconds);
  r.must(heated(), 'The heater never came on with HEAT ON on. Set the number HEAT.');
}

// biome-ignore format: a script reads one step to a line
export const oven: Challenge = {
  level: 7,
  learn: 'Closed-loop control: an analog input (temperature) deciding an analog output (heat).',
  checks: [
    ['The heater is off while the switch is off', r => {
      r.run(3);
      r.must(chamber(r).heat === 0, `The heater is at ${Math.round(chamber(r).heat)} % with HEAT ON off.`);
      heatFor(r, 3);
    }],
    ['It reaches 150 °C', r => {
      r.sw('HEAT ON', true);
      // The wait ends at the first step within 145 to 155 °C, so merely passing through the band
      // is enough; holding it is a separate check.
      const reached = r.until(() => near(chamber(r).temp, 150, 5), 120);
      r.must(reached, `After two minutes the oven is at ${Math.round(chamber(r).temp)} °C, not within 5 degrees of 150.`);
    }],
    ['It never goes past 165 °C', r => {
      r.always(() => chamber(r).temp <= 165, 'The oven overshot past 165 °C. Reduce the heat as the temperature gets near 150 instead of switching off at 150.');
      heatFor(r, 180);
    }],
    ['It holds 150 °C steadily', r => {
      const seen: number[] = [];
      r.sw('HEAT ON', true);
      // The first 150 s let the approach and any overshoot die away unjudged. The next 40 s give
      // 2000 samples, one for each step, and the extremes of those decide the result.
      r.run(150);
      r.run(40, () => seen.push(chamber(r).temp));
      const [lowest, highest] = [Math.min(...seen), Math.max(...seen)];
      r.must(lowest >= 145 && highest <= 155, `Over 40 seconds the temperature moved between ${Math.round(lowest)} and ${Math.round(highest)} °C; it should stay within 145 to 155.`);
    }],
    ['The ready lamp shows when it is in the band', r => {
      r.sw('HEAT ON', true);
      r.run(1);
      r.must(!r.lamp(0), 'The ready lamp is on while the oven is still cold.');
      r.until(() => near(chamber(r).temp, 150, 3), 150);
      r.run(0.5);
      r.must(r.lamp(0), 'The ready lamp is off with the oven at temperature.');
    }],
    ['Switching off cuts the heat', r => {
      heatFor(r, 20);
      r.sw('HEAT ON', false);
      r.run(0.3);
      // The test wants exactly 0, so a program that only lowers the heat when the switch goes off
      // fails.
      r.must(chamber(r).heat === 0, 'The heater stayed on after HEAT ON was switched off.');
    }],
  ],
};
