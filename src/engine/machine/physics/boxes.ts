// Boxes: fed onto a belt, carried, queued, pushed off, and dropped into a bin or on the floor.
import type { MachineSheet } from '../../controls/types';
import { BOX, type PartOf, partsOf, setting } from '../parts';
import { type MachineBox, stateOf } from '../state';
import { atEnd, atStart, bit, type Step, setIn, towards } from './signals';

type Conveyor = PartOf<'conveyor'>;

const MAX_BOXES = 60;
export const GRAVITY = 9810;
const BIN_REACH = 420;
/** Seconds for which a box that has landed is still shown. */
const LINGER = 1.2;
/** Its multiples spread evenly over 0..1, so tall and short boxes mix, and alike in every run. */
const GOLDEN = 0.618034;

/** The first conveyor that lies within its own width of `z`. */
export const conveyorBeside = (sheet: MachineSheet, z: number): Conveyor | undefined =>
  partsOf(sheet, 'conveyor').find(belt => Math.abs(belt.z - z) < setting(belt, 'wid'));

function isDue({ state, sim, dt }: Step, feeder: PartOf<'source'>): boolean {
  const s = stateOf(state, feeder);
  const clear = !state.boxes.some(
    box => !box.gone && Math.abs(box.x - feeder.x) < 1.2 * BOX.w && Math.abs(box.z - feeder.z) < 200,
  );
  if (feeder.feed) {
    const before = s.feedPrev;
    s.feedPrev = bit(sim, feeder.feed);
    return s.feedPrev && !before && clear;
  }
  s.since += dt;
  if (s.since < Math.max(0.5, setting(feeder, 'every')) || !clear) return false;
  s.since = 0;
  return true;
}

export function feed(step: Step, feeder: PartOf<'source'>): void {
  const { sheet, state } = step;
  if (!isDue(step, feeder) || state.boxes.length >= MAX_BOXES) return;
  const { x, z } = feeder;
  const belts = partsOf(sheet, 'conveyor');
  const belt =
    belts.find(
      b => Math.abs(b.z - z) <= setting(b, 'wid') / 2 && Math.abs(b.x - x) <= setting(b, 'len') / 2 + 1,
    ) ?? belts[0];
  if (!belt) return;
  const id = ++state.n;
  const tall = (id * GOLDEN) % 1 < feeder.mix;
  const h = tall ? BOX.tall : BOX.short;
  state.boxes.push({ id, x, y: setting(belt, 'h'), z, h, tall, vy: 0, on: belt.id });
}

export function movePusher({ state, sim, dt }: Step, pusher: PartOf<'pusher'>): void {
  const s = stateOf(state, pusher);
  if (s.fault !== 'stuck')
    s.ext = towards(s.ext, Number(bit(sim, pusher.ext)), dt / Math.max(0.05, setting(pusher, 'time')));
  setIn(sim, pusher.out, atEnd(s.ext));
  setIn(sim, pusher.home, atStart(s.ext));
}

/** Where the face of a pusher's plate is; it always pushes towards +Z. */
export const plateFace = (pusher: PartOf<'pusher'>, ext: number, beltZ: number, beltWidth: number): number =>
  beltZ - beltWidth / 2 - 40 + ext * setting(pusher, 'stroke');

/** How far a box gets of `travel` before it meets the one ahead; a queue never pushes it back. */
function freeTravel(boxes: MachineBox[], box: MachineBox, travel: number): number {
  const way = Math.sign(travel);
  let free = Math.abs(travel);
  for (const other of boxes) {
    const ahead = (other.x - box.x) * way;
    const level = other.on !== null && Math.abs(other.y - box.y) < 1;
    if (ahead > 0 && !other.gone && level && Math.abs(other.z - box.z) < 0.9 * BOX.w)
      free = Math.min(free, Math.max(0, ahead - BOX.w));
  }
  return way * free;
}

function ride({ sheet, state, sim, dt }: Step, box: MachineBox, belt: Conveyor): void {
  const way = stateOf(state, belt).fault === 'jam' ? 0 : +bit(sim, belt.run) - +bit(sim, belt.rev);
  box.x += freeTravel(state.boxes, box, way * setting(belt, 'speed') * dt);
  const width = setting(belt, 'wid');
  for (const part of sheet.parts) {
    if (
      part.type === 'pusher' &&
      Math.abs(part.x - box.x) < 0.75 * BOX.w &&
      Math.abs(part.z - belt.z) < width
    )
      box.z = Math.max(box.z, plateFace(part, stateOf(state, part).ext, belt.z, width) + BOX.w / 2);
  }
  if (!carries(belt, box)) box.on = nextBelt(sheet, box)?.id ?? null;
}

const carries = (belt: Conveyor, box: MachineBox, gap = 0) =>
  Math.abs(box.z - belt.z) <= setting(belt, 'wid') / 2 &&
  Math.abs(box.x - belt.x) <= setting(belt, 'len') / 2 + gap;

/** A box goes on over the joint of two belts, and bridges a gap that is narrower than half its length. */
const nextBelt = (sheet: MachineSheet, box: MachineBox) =>
  partsOf(sheet, 'conveyor').find(
    belt => belt.id !== box.on && Math.abs(setting(belt, 'h') - box.y) < 1 && carries(belt, box, BOX.w / 2),
  );

/** The bin that will count a falling box. */
export function binBelow(sheet: MachineSheet, box: MachineBox): PartOf<'bin'> | undefined {
  const away = (bin: PartOf<'bin'>) => Math.hypot(bin.x - box.x, bin.z - box.z);
  const [nearest] = partsOf(sheet, 'bin').sort((a, b) => away(a) - away(b));
  return nearest && away(nearest) < BIN_REACH ? nearest : undefined;
}

function fall({ sheet, state, dt }: Step, box: MachineBox): void {
  box.on = null;
  box.vy -= GRAVITY * dt;
  box.y += box.vy * dt;
  if (box.y > 0) return;
  Object.assign(box, { y: 0, gone: true, goneAt: state.t });
  const bin = binBelow(sheet, box);
  if (!bin) return;
  stateOf(state, bin).count++;
  box.binned = bin.id;
}

export function moveBoxes(step: Step): void {
  const { sheet, state } = step;
  if (!state.boxes.length) return;
  for (const box of state.boxes) {
    if (box.gone) continue;
    const belt = sheet.parts.find(part => part.id === box.on);
    if (belt?.type === 'conveyor' && box.y <= setting(belt, 'h') + 0.5) ride(step, box, belt);
    else fall(step, box);
  }
  state.boxes = state.boxes.filter(box => !box.gone || state.t - box.goneAt! < LINGER);
}

export const isAtEye = (box: MachineBox, eye: PartOf<'sensor'>): boolean =>
  !box.gone && Math.abs(box.x - eye.x) < BOX.w / 2;

/** The operator lifts off whatever stands at a photo-eye. */
export function takeBoxes({ sheet, state }: Step): void {
  const eyes = partsOf(sheet, 'sensor');
  for (const box of state.boxes)
    if (eyes.some(eye => isAtEye(box, eye)))
      Object.assign(box, { gone: true, taken: true, goneAt: state.t - 1 });
}

export function beamHeight(sheet: MachineSheet, eye: PartOf<'sensor'>): number {
  const belt = conveyorBeside(sheet, eye.z) ?? partsOf(sheet, 'conveyor')[0];
  return belt ? setting(belt, 'h') + Math.max(60, eye.minH + 30) : 600;
}
