// The models of a motor with its fan, of the same on a speed drive, and of a servo axis.
import { Group } from 'three';
import { toRadians } from '../../../../base/numbers';
import { setting } from '../../../../engine/machine';
import { BOTH_SIDES, Kit, light, type Model, metal, PAINT, paint, READOUT, unlit } from './kit';

/**
 * The part that motor and drive have in common. It returns what may change later: motor colours
 * the body and turns the fan, drive only turns the fan.
 */
function motorWithFan(kit: Kit) {
  const body = kit.cylinder('x', [190, 460, 28], [0, 330, 0], metal(0.4, 0.5, PAINT.motorBlue));
  kit.cylinder('x', [26, 200, 12], [320, 330, 0], metal(0.8));
  // The blades sit in a group centred on the shaft. Turning the group about X swings them round
  // together, where turning the meshes would spin each about its own middle.
  const fan = new Kit(kit.put(new Group(), [420, 330, 0]));
  // Each blade is moved 130 out from the shaft and turned by the same angle, so that its long side
  // points outwards. At 90° it lies at y 0, z 130 with its length along Z.
  for (const angle of [0, 90, 180, 270].map(toRadians))
    fan.box([14, 260, 90], [0, 130 * Math.cos(angle), 130 * Math.sin(angle)], PAINT.orange).rotation.x =
      angle;
  return { body, fan: fan.group };
}

export const motor: Model<'motor'> = (kit, part) => {
  const { body, fan } = motorWithFan(kit);
  kit.box([420, 60, 380], [0, 110, 0]);
  kit.box([520, 80, 480], [0, 40, 0], PAINT.slate);
  // Clear of the labels of the lamps that stand behind it.
  kit
    .label(34, [160, 680, 0])
    .toThe('right')
    .say(part.run || 'motor');
  return s => {
    // The spin is in degrees here, unlike that of a conveyor, which is a distance.
    fan.rotation.x = toRadians(s.spin);
    body.material.color.set(s.fault === 'trip' ? PAINT.red : PAINT.motorBlue);
  };
};

export const drive: Model<'drive'> = kit => {
  const { fan } = motorWithFan(kit);
  kit.box([520, 140, 480], [0, 70, 0], PAINT.slate);
  const cabinet = kit.box([300, 620, 200], [-520, 310, 0], paint('#dfe5ee', { roughness: 0.6 }));
  kit.box([200, 180, 10], [-520, 460, 104], '#11161c');
  kit.box([180, 30, 8], [-520, 300, 106]);
  // Stands slightly further forward than the dark strip behind it, so that the two faces do not
  // flicker through each other.
  const bar = kit.box([180, 30, 10], [-520, 300, 108], unlit(PAINT.display));
  const reading = kit.label(40, [-520, 760, 0], READOUT);
  return s => {
    const tripped = s.fault === 'trip';
    fan.rotation.x = toRadians(s.spin);
    // The length shows speed without direction; the reading below keeps the sign. The minimum
    // stops the scale from reaching zero, which would leave a matrix that cannot be inverted.
    bar.scale.x = Math.max(0.01, Math.abs(s.actual) / 100);
    // Scaling works from the middle, so the centre is shifted to hold the left end at -610. At 50
    // % the bar is 90 long, centred at -565, and ends at -520.
    bar.position.x = -610 + 90 * bar.scale.x;
    bar.material.color.set(tripped ? PAINT.red : PAINT.display);
    cabinet.material.color.set(tripped ? '#f2b8b8' : '#dfe5ee');
    reading.say(`${Math.round(s.actual)} %`, PAINT.display);
  };
};

/**
 * The part's own place is the zero of the travel, which runs to l along +X. The carriage can
 * therefore take real directly as its x.
 */
export const axis: Model<'axis'> = (kit, part) => {
  const l = setting(part, 'len');
  kit.box([l + 300, 60, 260], [l / 2, 400, 0], PAINT.slate);
  for (const x of [-100, l + 100]) kit.box([60, 370, 220], [x, 185, 0]);
  for (const side of BOTH_SIDES) kit.box([l + 200, 24, 24], [l / 2, 442, side * 90], metal(0.8, 0.3));
  kit.cylinder('x', [12, l + 200, 10], [l / 2, 448, 0], metal(0.9, 0.25, '#b8bec6'));
  kit.box([150, 130, 130], [-175, 460, 0], '#1b222b');
  // Marks stand every 150 and stop at 750 even on a longer axis. An axis of 400 gets 0, 150 and
  // 300.
  for (let mm = 0; mm <= Math.min(750, l); mm += 150) {
    kit.box([4, 30, 30], [mm, 430, 132], '#e6ebf2');
    kit.label(26, [mm, 330, 150], 'transparent').say(String(mm), '#cfd6e0');
  }
  const carriage = kit.box([200, 70, 240], [0, 490, 0]);
  const homeSwitch = kit.cube(40, [0, 470, 150]);
  const reading = kit.label(36, [l / 2, 760, 0], READOUT);
  return ({ real, homed, fault }) => {
    carriage.position.x = real;
    // A stall outranks homing: a stalled carriage is red whether or not the axis has been homed.
    carriage.material.color.set(fault === 'stall' ? PAINT.red : homed ? PAINT.orange : PAINT.steel);
    // Lit only for a homed axis. A carriage that stands at 0 before homing leaves the switch dark,
    // just as the reading gives no position then.
    light(homeSwitch, homed && real < 1);
    if (homed) reading.say(`${Math.round(real)} mm`, PAINT.display);
    else reading.say('not homed', PAINT.amber);
  };
};
