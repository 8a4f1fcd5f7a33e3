// The models of a conveyor and of what stands along it.
import { DoubleSide, RepeatWrapping } from 'three';
import { beamHeight, conveyorBeside, plateFace, setting } from '../../../../engine/machine';
import { BOTH_SIDES, canvasTexture, corners, type Model, metal, PAINT, paint, unlit } from './kit';

/** From one band of a belt to the next. */
const BAND_PITCH = 80;

/**
 * One tile is a black band with a lighter stripe at its left edge. It is repeated once per
 * BAND_PITCH, so a belt 1600 long shows 20 stripes.
 */
function beltTexture(length: number) {
  const texture = canvasTexture(64, 8, pen => {
    pen.fillStyle = PAINT.black;
    pen.fillRect(0, 0, 64, 8);
    pen.fillStyle = '#343b45';
    pen.fillRect(0, 0, 10, 8);
  });
  // Without repeat wrapping the stripes would neither tile along the belt nor come round again
  // when conveyor shifts the offset.
  texture.wrapS = texture.wrapT = RepeatWrapping;
  texture.repeat.x = length / BAND_PITCH;
  return texture;
}

/**
 * H is the height of the carrying surface: the belt is 30 thick and centred at H - 15, so its top
 * lies exactly at H.
 */
export const conveyor: Model<'conveyor'> = (kit, part) => {
  const [L, W, H] = [setting(part, 'len'), setting(part, 'wid'), setting(part, 'h')];
  const map = beltTexture(L);
  kit.box([L, 30, W], [0, H - 15, 0], paint('#fff', { map, roughness: 0.9, metalness: 0 }));
  for (const side of BOTH_SIDES) {
    kit.box([L + 40, 70, 18], [0, H - 25, side * (W / 2 + 9)], metal(0.5, 0.4));
    // The same ±1 that puts the rails at the two sides in Z puts the rollers at the two ends in X.
    kit.cylinder('z', [22, W, 16], [(side * L) / 2, H - 15, 0], metal(0.6));
  }
  for (const at of corners(L / 2 - 80, (H - 60) / 2, W / 2 - 10)) kit.box([30, H - 60, 30], at);
  kit.label(46, [0, H + 150, -W / 2 - 120]).say(part.run || 'conveyor');
  return s => {
    // Each 80 of spin moves the pattern on by one band, towards +X on the top face. The remainder
    // keeps the offset small however long the belt runs: a spin of 200 gives -2.5, then -0.5,
    // which looks the same.
    map.offset.x = (-s.spin / BAND_PITCH) % 1;
  };
};

/**
 * Returns no update, so MachinePicture builds it and then leaves it alone.
 */
export const source: Model<'source'> = kit => {
  for (const side of BOTH_SIDES) kit.box([24, 760, 24], [0, 640, side * 200], PAINT.orange);
  kit.box([60, 40, 440], [0, 1040, 0], PAINT.orange);
  kit.label(34, [0, 1140, 0]).say('feeder', PAINT.warm);
};

export const sensor: Model<'sensor'> = (kit, part, sheet) => {
  const y = beamHeight(sheet, part);
  kit.box([26, 700, 26], [0, 350, -230]);
  kit.box([20, 700, 20], [0, 350, 230]);
  const head = kit.cube(46, [0, y, -230]);
  const beam = kit.cylinder('z', [5, 460, 8], [0, y, 0], unlit(PAINT.red, 0.85));
  // Above its own beam, so that two eyes on one post can both be read.
  kit
    .label(34, [0, Math.max(800, y + 180), -230])
    .toThe('left')
    .say(part.tag || 'eye');
  return s => {
    beam.material.color.set(s.on ? PAINT.green : PAINT.red);
    // A fault outranks the reading on the head, while the beam goes on showing s.on. A faulty eye
    // can thus be amber with a green beam.
    head.material.color.set(s.fault ? PAINT.amber : s.on ? PAINT.green : PAINT.water);
  };
};

export const pusher: Model<'pusher'> = (kit, part, sheet) => {
  // The plate is set out to suit the conveyor beside the pusher. With none there, it assumes a
  // belt 300 wide and 500 high at the pusher's own z.
  const belt = conveyorBeside(sheet, part.z);
  const [z, width, h] = belt ? [belt.z, setting(belt, 'wid'), setting(belt, 'h')] : [part.z, 300, 500];
  kit.box([110, 110, 300], [0, 580, -360], PAINT.blue);
  const rod = kit.box([26, 26, 300], [0, h + 80, 0], metal(0.7, 0.3));
  const plate = kit.box([200, 170, 24], [0, h + 95, 0], PAINT.orange);
  kit.label(34, [0, 760, -360]).say(part.ext || 'pusher');
  return s => {
    // plateFace is taken as a position on the sheet, but the model's group already stands at
    // part.z, so that is subtracted.
    const face = plateFace(part, s.ext, z, width) - part.z;
    plate.position.z = face - 12;
    // The plate is 24 thick and the rod 300 long, so both centres lie behind the face. With the
    // face at 100 the plate is centred at 88 and the rod reaches from -212 to 88, ending inside
    // the plate.
    rod.position.z = face - 162;
  };
};

export const bin: Model<'bin'> = (kit, part) => {
  const sheetMetal = paint('#5d6672', { side: DoubleSide });
  kit.box([440, 16, 440], [0, 8, 0], sheetMetal);
  for (const side of BOTH_SIDES) {
    kit.box([16, 240, 440], [side * 220, 120, 0], sheetMetal);
    kit.box([440, 240, 16], [0, 120, side * 220], sheetMetal);
  }
  const count = kit.label(34, [0, 420, 0], 'rgba(47,139,224,.9)');
  // Label.say does nothing when neither text nor colour has changed, so the canvas is redrawn only
  // when the count moves.
  return s => count.say(`${part.count || 'bin'}: ${s.count}`, '#fff');
};
