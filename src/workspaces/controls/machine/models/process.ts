// The models of the tank, the oven and a signal lamp.
import { CylinderGeometry, DoubleSide, Mesh, SphereGeometry, TorusGeometry } from 'three';
import { clamp, toRadians } from '../../../../base/numbers';
import { LAMP_COLORS, partsOf, setting } from '../../../../engine/machine';
import { corners, type Kit, light, type Model, metal, PAINT, paint, READOUT, stretch, unlit } from './kit';

/**
 * The vessel's radius, the height of its floor and the height of its wall.
 */
const [RADIUS, BASE, HEIGHT] = [330, 250, 1000];
/**
 * Turns a fill percentage into a height above the ground: 0 gives 250, 50 gives 750 and 100 gives
 * 1250. Liquid, switches and glass all use it, so they stay in line.
 */
const heightOf = (percent: number) => BASE + (HEIGHT * percent) / 100;

/**
 * Builds the fixed parts of the tank. It returns nothing because no update touches them.
 */
function vessel(kit: Kit): void {
  // Writes no depth, or its near wall would hide the liquid.
  const glass = { transparent: true, opacity: 0.22, side: DoubleSide, depthWrite: false };
  // The last argument leaves the cylinder open at both ends, so no glass disc covers the liquid
  // from above.
  const shell = new CylinderGeometry(RADIUS, RADIUS, HEIGHT, 40, 1, true);
  kit.put(new Mesh(shell, paint(PAINT.glass, { ...glass, roughness: 0.2, metalness: 0 })), [
    0,
    heightOf(50),
    0,
  ]).renderOrder = 1;
  // A torus is made upright in the XY plane; the quarter turn lays it flat as a rim.
  for (const y of [BASE, BASE + HEIGHT])
    kit.put(new Mesh(new TorusGeometry(RADIUS, 12, 8, 40).rotateX(Math.PI / 2), metal(0.6)), [0, y, 0]);
  for (const angle of [0, 120, 240].map(toRadians))
    kit.box([40, BASE, 40], [0.85 * RADIUS * Math.cos(angle), BASE / 2, 0.85 * RADIUS * Math.sin(angle)]);
  kit.box([46, 46, 520], [0, 1370, -390], PAINT.steel);
  kit.box([520, 46, 46], [530, 190, 0], PAINT.steel);
}

export const tank: Model<'tank'> = (kit, part) => {
  vessel(kit);
  const water = paint(PAINT.water, { transparent: true, opacity: 0.85, roughness: 0.3, metalness: 0 });
  // Slightly narrower than the glass, so that the two walls do not coincide. Its height of 1 is
  // what stretch expects.
  const liquid = kit.cylinder('y', [RADIUS - 8, 1, 40], [0, BASE, 0], water);
  const stream = kit.cylinder('y', [16, 1, 10], [0, BASE, -200], unlit('#5fb0f0', 0.8));
  const [fillValve, drainValve] = [kit.cube(90, [0, 1370, -660]), kit.cube(90, [660, 190, 0])];
  const levelSwitch = (mark: number, tag: string) => {
    kit
      .label(30, [430, heightOf(mark), 0])
      .toThe('right')
      .say(tag);
    return kit.box([60, 40, 60], [364, heightOf(mark), 0], paint(PAINT.dark));
  };
  // Read once, when the model is built. The switches' places and the tests in the update use the
  // same values, so new marks need a new model.
  const [lowAt, highAt] = [setting(part, 'lowAt'), setting(part, 'highAt')];
  const [low, high] = [levelSwitch(lowAt, part.low || 'lo'), levelSwitch(highAt, part.high || 'hi')];
  return s => {
    // An empty tank still shows a film of liquid: a level of 0 is drawn as 0.2 %, from 250 to 252.
    const surface = heightOf(Math.max(0.2, s.level));
    stretch(liquid, BASE, surface);
    // The stream falls from 1350 to the surface, so it shortens as the tank fills, to 100 at a
    // full tank.
    stretch(stream, surface, 1350);
    stream.visible = !!s.filling;
    water.color.set(s.fault === 'leak' ? '#7a9fc0' : PAINT.water);
    light(fillValve, s.filling);
    light(drainValve, s.draining);
    // Each switch stays lit from its mark upwards, so a full tank lights both.
    light(low, s.level >= lowAt);
    light(high, s.level >= highAt, PAINT.red);
  };
};

export const oven: Model<'oven'> = kit => {
  kit.box([700, 560, 520], [0, 480, 0], metal(0.5, 0.4));
  for (const at of corners(300, 100, 210)) kit.box([40, 200, 40], at);
  const glow = paint('#1b222b', { emissive: '#ff5a1f', roughness: 0.3, metalness: 0 });
  kit.box([420, 300, 12], [0, 500, 262], glow);
  kit.box([460, 24, 30], [0, 700, 275]);
  const reading = kit.label(44, [0, 900, 0], READOUT);
  return ({ temp }) => {
    // The window is dark up to 40 °C, reaches an intensity of 1 at 150 °C, and stops growing at
    // 1.6, which is 216 °C.
    glow.emissiveIntensity = clamp((temp - 40) / 110, 0, 1.6);
    reading.say(`${Math.round(temp)} °C`, temp > 165 ? '#ff6b6b' : PAINT.warm);
  };
};

export const lamp: Model<'lamp'> = (kit, part, sheet) => {
  const y = setting(part, 'y');
  // Lamps with exactly the same x and z count as one stack. The filter makes a new array, so the
  // sort below does not reorder the sheet's parts.
  const stack = partsOf(sheet, 'lamp').filter(({ x, z }) => x === part.x && z === part.z);
  // Only the lowest lamp draws the post and foot, or every lamp in a stack would draw them again.
  // Of two at equal height the earlier one does, as the sort is stable.
  if (stack.sort((a, b) => setting(a, 'y') - setting(b, 'y'))[0] === part) {
    kit.box([40, y - 60, 40], [0, (y - 60) / 2, 0]);
    kit.box([220, 30, 220], [0, 15, 0]);
  }
  const colour = LAMP_COLORS.get(part.color) ?? PAINT.green;
  const bulb = paint(colour, { emissive: colour, roughness: 0.35, metalness: 0 });
  kit.put(new Mesh(new SphereGeometry(95, 24, 16), bulb), [0, y, 0]);
  kit
    .label(30, [130, y, 0])
    .toThe('right')
    .say(part.tag || 'lamp');
  return ({ on }) => {
    // The full colour is set again first because multiplyScalar changes it in place. Otherwise an
    // unlit lamp would darken with every update: 0.25, then 0.0625, and so on.
    bulb.color.set(colour).multiplyScalar(on ? 1 : 0.25);
    bulb.emissiveIntensity = on ? 1.4 : 0;
  };
};
