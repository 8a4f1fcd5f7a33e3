// What each kind of part does in a step, once the boxes have moved.
import { clamp, roundTo } from '../../../base/numbers';
import { getNum, setNum } from '../../controls/tags/access';
import { type OperatorPart, type PartOf, type PartType, setting } from '../parts';
import { handInPress, type MachinePartState, ROOM_TEMPERATURE } from '../state';
import { moveAxis } from './axis';
import { isAtEye, takeBoxes } from './boxes';
import { atEnd, atStart, bit, type Step, setIn, towards } from './signals';

export type Behaviour<K extends PartType> = (step: Step, part: PartOf<K>, s: MachinePartState) => void;

/** Per cent a second. */
const LEAK = 3;
/** Seconds for which a ram may go on before a hand under it is hurt. */
const REACTION = 0.1;

/** The floor, from 0, at which a lift's car stands level; -1 between floors. */
export const floorAt = (pos: number): number => [0, 1, 2].findIndex(floor => Math.abs(pos - floor) < 0.03);

/** Where a reversing motor takes a door or a car, before any end stop. */
function hoisted({ sim, dt }: Step, part: PartOf<'door' | 'lift'>, s: MachinePartState, least: number) {
  const [up, down] = [bit(sim, part.up), bit(sim, part.down)];
  s.clash = up && down;
  return s.pos + (s.fault === 'jam' ? 0 : ((+up - +down) * dt) / Math.max(least, setting(part, 'time')));
}

/** Writes on a change only, so that the tag window and a screen can work the same tag. */
function operate(step: Step, part: OperatorPart, s: MachinePartState): void {
  const { pressed } = s;
  if (pressed === s.sent) return;
  setIn(step.sim, part.tag, pressed !== !!part.inv);
  if (part.takes && pressed) takeBoxes(step);
  s.sent = pressed;
}

export const BEHAVIOURS: { [K in PartType]?: Behaviour<K> } = {
  sensor({ state, sim }, eye, s) {
    const sees = state.boxes.some(box => box.on !== null && isAtEye(box, eye) && box.h >= eye.minH);
    s.on = s.fault === 'stuckOn' || (sees && s.fault !== 'stuckOff');
    setIn(sim, eye.tag, s.on);
  },

  bin: ({ sim }, bin, s) => setNum(sim, bin.count, s.count),

  tank({ sim, dt }, tank, s) {
    const outlets = +bit(sim, tank.drain) + +bit(sim, tank.pump);
    s.filling = bit(sim, tank.fill);
    s.draining = outlets > 0;
    const rate = +s.filling * tank.inRate - outlets * tank.outRate - (s.fault === 'leak' ? LEAK : 0);
    const level = s.level + rate * dt;
    s.over = level > 100;
    s.level = clamp(level, 0, 100);
    setIn(sim, tank.low, s.level >= setting(tank, 'lowAt'));
    setIn(sim, tank.high, s.level >= setting(tank, 'highAt'));
    setNum(sim, tank.level, roundTo(s.level, 2));
  },

  door(step, door, s) {
    s.pos = clamp(hoisted(step, door, s, 0.2), 0, 1);
    setIn(step.sim, door.top, atEnd(s.pos));
    setIn(step.sim, door.bottom, atStart(s.pos));
  },

  lift(step, lift, s) {
    const pos = hoisted(step, lift, s, 0.3);
    if (pos > 2.0001 || pos < -0.0001) s.over = true;
    s.pos = clamp(pos, 0, 2);
    const floor = floorAt(s.pos);
    setIn(step.sim, lift.at1, floor === 0);
    setIn(step.sim, lift.at2, floor === 1 && s.fault !== 'dead2');
    setIn(step.sim, lift.at3, floor === 2);
    setNum(step.sim, lift.floor, floor + 1);
  },

  drive({ sim, dt }, drive, s) {
    const tripped = s.fault === 'trip';
    const speed = bit(sim, drive.run) && !tripped ? clamp(getNum(sim, drive.speed), 0, 100) : 0;
    const wanted = bit(sim, drive.rev) ? -speed : speed;
    s.actual = towards(s.actual, wanted, (100 / Math.max(0.2, setting(drive, 'ramp'))) * dt);
    s.spin += s.actual * 7.2 * dt;
    setNum(sim, drive.actual, roundTo(s.actual, 1));
    setIn(sim, drive.atspeed, wanted !== 0 && Math.abs(s.actual - wanted) <= 0.5);
    setIn(sim, drive.flt, tripped);
  },

  // A first-order lag.
  oven({ sim, dt }, oven, s) {
    const open = s.fault === 'dooropen';
    s.heat = s.fault === 'burnt' ? 0 : clamp(getNum(sim, oven.heat), 0, 100);
    const tau = Math.max(1, setting(oven, 'tau')) / (open ? 2 : 1);
    const goal = ROOM_TEMPERATURE + s.heat * setting(oven, 'gain') * (open ? 0.6 : 1);
    s.temp += (goal - s.temp) * Math.min(1, dt / tau);
    setNum(sim, oven.temp, roundTo(s.temp, 1));
  },

  axis: moveAxis,

  press({ sheet, state, sim, dt }, press, s) {
    const [down, wasAtBottom] = [bit(sim, press.down), atEnd(s.pos)];
    s.hand = handInPress(sheet, state);
    s.pos = towards(s.pos, +down, dt / Math.max(0.2, setting(press, 'time')));
    if (atEnd(s.pos) && !wasAtBottom) s.strokes++;
    s.handT = down && s.hand && !atEnd(s.pos) ? s.handT + dt : 0;
    if (s.handT > REACTION) s.hurt = true;
    setIn(sim, press.top, atStart(s.pos));
    setIn(sim, press.bottom, atEnd(s.pos));
    setIn(sim, press.lc, !s.hand && s.fault !== 'lcdead');
  },

  lamp({ sim }, lamp, s) {
    s.on = bit(sim, lamp.tag);
  },

  motor({ sim, dt }, motor, s) {
    s.on = bit(sim, motor.run) && s.fault !== 'trip';
    if (s.on) s.spin += 720 * dt;
    setIn(sim, motor.ol, s.fault === 'trip');
  },

  conveyor({ sim, dt }, belt, s) {
    const forwards = bit(sim, belt.run);
    s.on = (forwards || bit(sim, belt.rev)) && s.fault !== 'jam';
    if (s.on) s.spin += (forwards ? 1 : -1) * setting(belt, 'speed') * dt;
  },

  pb: operate,
  sw: operate,
};
