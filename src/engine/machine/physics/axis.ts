// A servo axis with a trapezoidal speed profile. It takes no target until it has found its home switch.
import { clamp, roundTo } from '../../../base/numbers';
import { getNum, setNum } from '../../controls/tags/access';
import { type PartOf, setting } from '../parts';
import type { MachinePartState } from '../state';
import { bit, type Step, setIn, towards } from './signals';

/** Homing aims beyond the switch, so that it arrives there at speed. */
const HOMING_GOAL = -20;

function approach(s: MachinePartState, goal: number, top: number, accel: number, dt: number): void {
  const [left, speed, change] = [goal - s.real, Math.abs(s.v), accel * dt];
  const stoppingDistance = speed ** 2 / (2 * accel);
  if (Math.abs(left) < 0.05 && speed < 2 * change) s.v = 0;
  else if (Math.abs(left) <= stoppingDistance + speed * dt) s.v = towards(s.v, 0, change);
  else s.v = Math.sign(left) * Math.min(top, speed + change);
  if (s.v === 0 && Math.abs(left) < 1) s.real = goal;
}

export function moveAxis({ sim, dt }: Step, axis: PartOf<'axis'>, s: MachinePartState): void {
  const [travel, top, accel] = [setting(axis, 'len'), setting(axis, 'speed'), setting(axis, 'accel')];
  const [enabled, target] = [bit(sim, axis.enable), getNum(sim, axis.target)];
  const commanded = s.fault !== 'stall' && (s.homed ? enabled : bit(sim, axis.home));
  if (!commanded) s.v = towards(s.v, 0, accel * dt);
  else if (s.homed) approach(s, clamp(target, 0, travel), top, accel, dt);
  else approach(s, HOMING_GOAL, 0.3 * top, accel, dt);
  s.real += s.v * dt;
  if (!s.homed && s.real <= 0) Object.assign(s, { v: 0, homed: true });
  s.real = clamp(s.real, 0, travel);
  setNum(sim, axis.pos, s.homed ? roundTo(s.real, 1) : 0);
  setIn(sim, axis.homed, !!s.homed);
  setIn(sim, axis.inpos, !!s.homed && enabled && Math.abs(s.real - target) <= 0.5 && s.v === 0);
}
