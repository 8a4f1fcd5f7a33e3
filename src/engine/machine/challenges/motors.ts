// The challenges of one motor: started across the line, run by a speed drive, and positioned as a servo.
import { type Challenge, near, type Rig } from './rig';

const motorRuns = (r: Rig) => r.out(r.part('motor'), 'run');
const NO_START = 'Holding START did not switch the motor on.';

/** Running while START is down is enough here: the seal-in has a check of its own. */
function startMotor(r: Rig): void {
  const ran = r.ever(() => motorRuns(r));
  r.tap('START');
  r.run(1);
  r.must(ran(), NO_START);
}

// biome-ignore format: a script reads one step to a line
export const starter: Challenge = {
  level: 1,
  learn: 'Seal-in (latching) logic, stop priority, an overload.',
  checks: [
    ['START runs the motor', r => {
      r.run(0.3);
      r.must(!motorRuns(r), 'The motor runs before anyone pressed START.');
      r.press('START');
      r.run(0.3);
      r.must(motorRuns(r), NO_START);
    }],
    ['It keeps running after you let go of START', r => {
      r.tap('START');
      r.run(2);
      r.must(motorRuns(r), "The motor stopped when START was released. It needs a seal-in: the motor's own contact in parallel with START.");
    }],
    ['STOP stops it, and it stays stopped', r => {
      startMotor(r);
      r.tap('STOP');
      r.must(!motorRuns(r), 'STOP did not stop the motor.');
      r.run(1.5);
      r.must(!motorRuns(r), 'The motor started again by itself after STOP.');
    }],
    ['STOP wins when both buttons are held', r => {
      r.press('START', 'STOP');
      r.run(0.5);
      r.must(!motorRuns(r), 'With START and STOP both held the motor runs. STOP must always win.');
      r.release('START', 'STOP');
      r.run(0.3);
      startMotor(r);
    }],
    ['An overload trip stops the motor', r => {
      const motor = r.S(r.part('motor'));
      startMotor(r);
      motor.fault = 'trip';
      r.run(0.4);
      r.must(!motorRuns(r), 'The overload tripped but the program still drives the motor output.');
      motor.fault = '';
      r.run(1);
      r.must(!motorRuns(r), 'The motor restarted by itself when the overload was reset. Someone must press START again.');
    }],
    ['The lamps tell the truth', r => {
      r.run(0.3);
      r.must(!r.lamp(0) && !r.lamp(1), 'A lamp is on while the motor is stopped and healthy.');
      r.press('START');
      r.run(0.5);
      r.must(r.lamp(0), 'The run lamp is off while the motor runs.');
      r.S(r.part('motor')).fault = 'trip';
      r.run(0.4);
      r.must(r.lamp(1), 'The trip lamp is off while the overload is tripped.');
      r.must(!r.lamp(0), 'The run lamp stays on after the trip.');
    }],
  ],
};

const drive = (r: Rig) => r.S(r.part('drive'));
const driveRuns = (r: Rig) => r.out(r.part('drive'), 'run');
const settles = (r: Rig, speed: number, within = 1) => r.until(() => near(drive(r).actual, speed, within), 8);
const NO_RUN = 'START did not give the drive its run command. It must seal in.';

// biome-ignore format: a script reads one step to a line
export const fan: Challenge = {
  level: 6,
  learn: 'An analog output: giving a drive its speed as a number, and reading its status back.',
  checks: [
    ['START runs it at 40 %', r => {
      r.run(0.5);
      r.must(!driveRuns(r), 'The drive runs before START.');
      r.tap('START');
      r.must(driveRuns(r), NO_RUN);
      r.must(settles(r, 40), `The motor settled at ${Math.round(drive(r).actual)} %, not 40 %. Set the number DRV_SPEED.`);
    }],
    ['The FAST switch makes it 90 %', r => {
      r.sw('FAST', true);
      r.tap('START');
      r.must(settles(r, 90), `With FAST on the motor settled at ${Math.round(drive(r).actual)} %, not 90 %.`);
      r.sw('FAST', false);
      r.must(settles(r, 40), 'With FAST off again it should come back to 40 %.');
    }],
    ['STOP stops it', r => {
      r.tap('START');
      r.run(2);
      r.must(driveRuns(r), NO_RUN);
      r.tap('STOP');
      r.must(!driveRuns(r), 'STOP did not drop the run command.');
      r.must(r.until(() => Math.abs(drive(r).actual) < 0.5, 6), 'The motor did not come to a stop.');
      r.run(1);
      r.must(!driveRuns(r), 'The drive started again by itself after STOP.');
    }],
    ['The at-speed lamp waits for the drive', r => {
      r.tap('START', 0.1);
      r.run(0.3);
      r.must(!r.lamp(0), 'The at-speed lamp lit while the motor was still speeding up. Use DRV_AT_SPEED.');
      settles(r, 40, 0.4);
      r.run(0.3);
      r.must(r.lamp(0), 'The at-speed lamp is off although the drive has reached its speed.');
    }],
    ['A drive fault drops the run command and lights the fault lamp', r => {
      r.tap('START');
      r.run(2);
      r.must(driveRuns(r), NO_RUN);
      drive(r).fault = 'trip';
      r.run(0.4);
      r.must(!driveRuns(r), 'The drive faulted but the program still commands it to run.');
      r.must(r.lamp(1), 'The fault lamp is off while the drive is faulted.');
      drive(r).fault = '';
      r.run(1.5);
      r.must(!driveRuns(r), 'The drive restarted by itself when the fault cleared. Someone must press START again.');
      r.must(!r.lamp(1), 'The fault lamp stayed on after the fault cleared.');
    }],
  ],
};

const axis = (r: Rig) => r.S(r.part('axis'));

function home(r: Rig, thenWait = 0.3): boolean {
  r.tap('HOME');
  const homed = r.until(() => axis(r).homed, 20);
  r.run(thenWait);
  return homed;
}

const arrives = (r: Rig, mm: number) => r.until(() => near(axis(r).real, mm, 0.5) && axis(r).v === 0, 12);

function send(r: Rig, button: string, mm: number): void {
  r.tap(button);
  r.must(arrives(r, mm), `The axis stopped at ${Math.round(axis(r).real)} mm, not ${mm}.`);
}

function setOff(r: Rig): void {
  home(r);
  r.tap('GO B', 0.1);
  r.run(0.5);
  r.must(axis(r).homed && axis(r).real > 0, 'After HOME, GO B did not set the axis moving.');
}

// biome-ignore format: a script reads one step to a line
export const table: Challenge = {
  level: 9,
  learn: 'Motion: homing an axis, sending it to positions, waiting for in-position.',
  checks: [
    ['GO A and GO B do nothing before homing', r => {
      r.run(0.3);
      const { real } = axis(r);
      for (const button of ['GO A', 'GO B']) {
        r.tap(button);
        r.run(1);
      }
      r.must(near(axis(r).real, real, 0.01), 'The axis moved before it was homed.');
      r.must(!r.out(r.part('axis'), 'enable'), 'AX_ENABLE came on before the axis was homed.');
      setOff(r);
    }],
    ['HOME homes the axis and then stops asking', r => {
      r.must(home(r, 0.4), 'The axis never finished homing. Keep AX_HOME on until AX_HOMED comes on (HOME is only a short press).');
      r.must(!r.out(r.part('axis'), 'home'), 'AX_HOME is still on after the axis reported it is homed.');
    }],
    ['GO A sends it to 150 mm', r => {
      home(r);
      send(r, 'GO A', 150);
      r.run(0.3);
      r.must(r.lamp(0), 'The in-position lamp is off with the axis at its target.');
    }],
    ['GO B sends it to 600 mm, and GO A brings it back', r => {
      home(r);
      send(r, 'GO B', 600);
      r.tap('GO A');
      r.must(arrives(r, 150), 'GO A did not bring it back to 150 mm.');
    }],
    ['The in-position lamp is off while it travels', r => {
      setOff(r);
      r.must(!r.lamp(0), 'The in-position lamp is on while the axis is still moving.');
    }],
  ],
};
