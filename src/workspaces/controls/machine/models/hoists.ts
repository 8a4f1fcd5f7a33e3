// The models of what goes up and down: the roll-up door, the lift and the press.
import { Group } from 'three';
import {
  atEnd,
  atStart,
  doorwayBlocked,
  floorAt,
  type MachinePartState,
  setting,
} from '../../../../engine/machine';
import { BOTH_SIDES, corners, Kit, light, type Model, metal, PAINT, paint, stretch, unlit } from './kit';

/**
 * Shared by the door and the lift. A clash or overrun is red even when the part is also jammed.
 */
const conditionColour = (s: MachinePartState) =>
  s.clash || s.over ? PAINT.red : s.fault === 'jam' ? PAINT.amber : PAINT.blue;

export const door: Model<'door'> = (kit, part, sheet) => {
  const [W, H] = [setting(part, 'wid'), setting(part, 'hgt')];
  for (const side of BOTH_SIDES)
    kit.box([70, H + 160, 110], [side * (W / 2 + 35), (H + 160) / 2, 0], PAINT.steel);
  kit.box([W + 140, 180, 150], [0, H + 250, 0]);
  // Made with height 1 because stretch uses the scale as the height.
  const panel = kit.box([W, 1, 30], [0, H / 2, 0], paint(PAINT.blue, { roughness: 0.5 }));
  const eye = kit.cylinder('x', [5, W, 8], [0, 160, 90], unlit(PAINT.green, 0.85));
  const obstruction = kit.box([260, 300, 260], [0, 150, 90], PAINT.orange);
  // Adds the label and hands back the cube, which the update lights.
  const limitSwitch = (y: number, tag: string) => {
    kit
      .label(30, [W / 2 + 170, y, 0])
      .toThe('right')
      .say(tag);
    return kit.cube(50, [W / 2 + 100, y, 0]);
  };
  const [open, closed] = [limitSwitch(H + 110, part.top || 'top'), limitSwitch(60, part.bottom || 'bot')];
  return (s, machine) => {
    // The top edge stays at H and the bottom edge rises with pos. The cap of 0.98 leaves a strip
    // in view when the door is fully open: 40 for a door 2000 high.
    stretch(panel, H * Math.min(0.98, s.pos), H);
    panel.material.color.set(conditionColour(s));
    light(open, atEnd(s.pos));
    light(closed, atStart(s.pos));
    // The blockage is worked out once per update, and the eye below takes its colour from the
    // result, so the two agree.
    obstruction.visible = doorwayBlocked(sheet, machine);
    eye.material.color.set(obstruction.visible ? PAINT.red : PAINT.green);
  };
};

/**
 * The height between floors. The lift's pos counts in storeys, so 1.5 puts the car at 1350.
 */
const STOREY = 900;

export const lift: Model<'lift'> = (kit, part) => {
  for (const at of corners(310, 1450, 310)) kit.box([40, 2900, 40], at, metal(0.5));
  kit.box([680, 60, 680], [0, 2930, 0]);
  // The index n is both the floor's place in the shaft and the number compared with floorAt, so
  // the order at1, at2, at3 must stay from the bottom up.
  const switches = [part.at1, part.at2, part.at3].map((tag, n) => {
    kit.box([1120, 24, 540], [560, STOREY * n + 12, 0], PAINT.slate);
    kit
      .label(30, [-430, STOREY * n + 420, 0])
      .toThe('left')
      .say(tag || `floor ${n + 1}`);
    return kit.cube(50, [-350, STOREY * n + 420, 0]);
  });
  // The car has a group of its own, so that moving the group carries the cab and its glass
  // together.
  const car = new Kit(kit.put(new Group(), [0, 0, 0]));
  const cab = car.box([530, 720, 530], [0, 384, 0], paint(PAINT.blue, { roughness: 0.5 }));
  car.box([12, 600, 300], [269, 330, 0], PAINT.glass);
  const rope = kit.box([14, 1, 14], [0, 0, 0], PAINT.black);
  return s => {
    car.group.position.y = s.pos * STOREY;
    // The rope shortens as the car climbs: it runs from 760 to 2900 at the bottom floor, and from
    // 2560 to 2900 at the top one.
    stretch(rope, s.pos * STOREY + 760, 2900);
    cab.material.color.set(conditionColour(s));
    // A switch is lit only while floorAt gives its own index. The fault 'dead2' keeps the middle
    // one dark even with the car there.
    for (const [n, at] of switches.entries())
      light(at, floorAt(s.pos) === n && !(n === 1 && s.fault === 'dead2'));
  };
};

export const press: Model<'press'> = kit => {
  const frame = paint(PAINT.motorBlue, { roughness: 0.5 });
  kit.box([700, 420, 520], [0, 210, 0], PAINT.slate);
  for (const side of BOTH_SIDES) kit.box([90, 1100, 420], [side * 300, 970, 0], frame);
  kit.box([700, 260, 480], [0, 1650, 0], frame);
  kit.box([460, 40, 360], [0, 440, 0], PAINT.black);
  const ram = kit.box([380, 260, 300], [0, 1390, 0], metal(0.7, 0.3));
  // The five beams share this material, so a single colour change in the update reaches all of
  // them.
  const curtain = unlit(PAINT.display, 0.8);
  for (let i = 0; i < 5; i++) kit.cylinder('x', [4, 600, 6], [0, 560 + 110 * i, 290], curtain);
  const hand = kit.box([110, 60, 320], [0, 500, 300], '#e8b796');
  return s => {
    // At pos 1 the centre of the ram is at 590 and its underside at 460, which is just the top of
    // the black block below.
    ram.position.y = 1390 - 800 * s.pos;
    ram.material.color.set(s.hurt ? PAINT.red : PAINT.steel);
    hand.visible = !!s.hand;
    // The curtain looks the same for a hand in the way and for the fault 'lcdead'; the hand itself
    // is shown only for s.hand.
    curtain.color.set(s.hand || s.fault === 'lcdead' ? PAINT.red : PAINT.display);
  };
};
