// The packages of the built-in devices. Pads carry the pin numbers of the device that they serve.
import type { Body3d, Footprint, Line, Pad, PadShape } from '../types';

/** The numbers of the pads on the −x and the +x side. */
type Two = [string, string];
/**
 * Also the default for two-pad packages. Neither number is a 'C' or a '+', so `polarity` and the
 * band of `axial` draw no mark for them.
 */
const PLAIN: Two = ['1', '2'];

// biome-ignore format: one record
const drilled = (n: string, x: number, y: number, shape: PadShape, drill: number, w: number, h = w): Pad =>
  ({ n, x, y, w, h, shape, drill });
// biome-ignore format: one record
const surface = (n: string, x: number, y: number, w: number, h: number, shape: PadShape = 'rect'): Pad =>
  ({ n, x, y, w, h, shape, smd: true });

/** Drilled pads along x about the middle; the first is square. */
const inLine = (numbers: string[], pitch: number, drill: number, w: number, h = w): Pad[] =>
  numbers.map((n, i) =>
    drilled(
      n,
      (i - (numbers.length - 1) / 2) * pitch,
      0,
      i === 0 ? 'rect' : w === h ? 'round' : 'oval',
      drill,
      w,
      h,
    ),
  );

/**
 * A closed rectangle, symmetric in x. Without `y0` it is centred in y as well; with it, it may lie
 * off the middle, as frame(5.1, 6.5, 2) runs from y = 2 to 6.5.
 */
const frame = (x: number, y1: number, y0 = -y1): Line[] => [
  [-x, y0, x, y0],
  [x, y0, x, y1],
  [x, y1, -x, y1],
  [-x, y1, -x, y0],
];
/**
 * The ends are left open, so that no line runs across the pads that lie there.
 */
const rails = (x: number, y: number): Line[] => [
  [-x, y, x, y],
  [-x, -y, x, -y],
];
/**
 * Tells which way round a chip goes, whose pads are alike: a bar beside its cathode, or a plus beside its positive
 * end. `reach` is how far its drawing goes from the middle.
 */
const polarity = ([first, second]: Two, reach: number): Line[] => {
  // The plus has arms of 0.5, so its centre sits 0.9 out to leave the same 0.4 gap as the bar. For
  // an 0805 `reach` is 1.5: the bar stands at x = 1.9, and the plus is centred on -2.4 and ends at
  // -1.9.
  const [bar, plus] = [reach + 0.4, -reach - 0.9];
  if (second === 'C') return [[bar, -0.8, bar, 0.8]];
  if (first !== '+') return [];
  return [
    [plus - 0.5, 0, plus + 0.5, 0],
    [plus, -0.5, plus, 0.5],
  ];
};
const box = (w: number, h: number, z: number, dz = 0): Body3d => ({ kind: 'box', w, h, z, dz });
const can = (d: number, z: number, dz = 0): Body3d => ({ kind: 'cyl', d, z, dz });
const counted = (n: number) => Array.from({ length: n }, (_, i) => `${i + 1}`);

export function dipFootprint(n: number, id?: string, rowSpacing = 7.62): Footprint {
  const per = n / 2;
  // The long sides of the outline run along the inner edges of the pads, which are 1.6 wide: with
  // rows 7.62 apart both are at 3.01. Eight pins give y = 5.58.
  const [x, y] = [(rowSpacing - 1.6) / 2, (per * 2.54 + 1) / 2];
  return {
    id: id ?? `DIP-${n}`,
    name: id ?? `DIP-${n} (${rowSpacing} mm)`,
    pads: counted(n).map((number, i) => {
      // The left column is numbered downwards and the right one back up. With n = 8, pin 4 and pin
      // 5 both get row 3 at y = -3.81, and pin 8 returns to row 0 at 3.81, opposite pin 1.
      const [side, row] = i < per ? [-1, i] : [1, n - 1 - i];
      return drilled(
        number,
        (side * rowSpacing) / 2,
        ((per - 1) / 2 - row) * 2.54,
        i ? 'oval' : 'rect',
        0.8,
        1.6,
        2,
      );
    }),
    // biome-ignore format: the top edge is broken by the notch
    silk: [[-1, y, -x, y], [-x, y, -x, -y], [-x, -y, x, -y], [x, -y, x, y], [x, y, 1, y]],
    arcs: [[0, y, 1, 'down']],
    body3d: box(rowSpacing - 1, per * 2.54, 3.3, 0.5),
  };
}

/**
 * Unlike the DIP, the pin rows run along x, with pin 1 at the lower left and the dot beside it.
 * `n` must be even here too.
 */
export function soicFootprint(n: number, id = `SOIC-${n}`): Footprint {
  const per = n / 2;
  const w = per * 1.27 + 0.3;
  return {
    id,
    name: id,
    pads: counted(n).map((number, i) => {
      // The lower row counts to the right, the upper one back to the left: of 8 pins, pin 4 is at
      // (1.905, -2.7) and pin 5 right above it at (1.905, 2.7).
      const [y, column] = i < per ? [-2.7, i] : [2.7, n - 1 - i];
      return surface(number, (column - (per - 1) / 2) * 1.27, y, 0.6, 1.55);
    }),
    silk: frame(w / 2, 1.95),
    dots: [[-w / 2 - 0.6, -2.25, 0.25]],
    body3d: box(w, 3.9, 1.5, 0.1),
  };
}

/**
 * Pin 1 is the square pad at the top: with n = 4 the pads go from y = 3.81 down to -3.81. The
 * outline ends half a pitch further out, at 5.08.
 */
export const headerFootprint = (n: number, id?: string): Footprint => ({
  id: id ?? `1X${n}`,
  name: id ?? `Pin header 1×${n} (2.54 mm)`,
  pads: counted(n).map((number, i) =>
    drilled(number, 0, ((n - 1) / 2 - i) * 2.54, i ? 'round' : 'rect', 1, 1.7),
  ),
  silk: frame(1.27, n * 1.27),
  body3d: box(2.54, n * 2.54, 8.5),
});

// biome-ignore format: a row of a data sheet
export const chipFootprint = (
  id: string, len: number, wid: number, padW: number, padH: number, height = 0.6, [a, b] = PLAIN,
): Footprint => ({
  id,
  name: id,
  pads: [surface(a, -len / 2, 0, padW, padH), surface(b, len / 2, 0, padW, padH)],
  silk: [...rails(len / 2 - padW / 2 - 0.3, wid / 2 + 0.4), ...polarity([a, b], (len + padW) / 2)],
  body3d: box(len - padW, wid, height),
});

/**
 * The order matters, since CPOL takes its 1206 by index 2. The id '0805' is the default package of
 * R, C and L.
 */
export const chips = (numbers = PLAIN): Footprint[] => [
  chipFootprint('0603', 1.6, 0.8, 0.9, 0.95, 0.45, numbers),
  chipFootprint('0805', 2, 1.25, 1, 1.25, 0.6, numbers),
  chipFootprint('1206', 3.2, 1.6, 1.2, 1.6, 0.6, numbers),
];

/**
 * `drill` has to exceed the thickness of the legs; the default of 0.8 is too small for a DO-41,
 * which passes 1.
 */
export function axial(id: string, spacing: number, name: string, [a, b] = PLAIN, drill = 0.8): Footprint {
  // The frame stops short of the pads: at a spacing of 10.16 it ends at 3.58, while the pad, 1.6
  // wide about 5.08, begins at 4.28.
  const [end, half] = [spacing / 2 - 1.5, 1.1];
  /** As it is printed on the diode itself. */
  const band: Line[] = b === 'C' ? [[end - 0.8, -half, end - 0.8, half]] : [];
  return {
    id,
    name,
    pads: [drilled(a, -spacing / 2, 0, 'round', drill, 1.6), drilled(b, spacing / 2, 0, 'round', drill, 1.6)],
    silk: [...frame(end, half), ...band],
    body3d: { kind: 'cylx', d: 2.2, len: spacing - 3.2, dz: 1.2 },
  };
}

/**
 * The square first pad is the only polarity mark, so the positive number has to come first in
 * `numbers`.
 */
const radial = (id: string, pitch: number, diameter: number, name: string, numbers: Two): Footprint => ({
  id,
  name,
  pads: inLine(numbers, pitch, 0.7, 1.5),
  circles: [[0, 0, diameter / 2]],
  body3d: can(diameter, 1.6 * diameter),
});

export const radials = (numbers = PLAIN): Footprint[] => [
  radial('RADIAL-2.5', 2.5, 5, 'Radial 2.5 mm pitch', numbers),
  radial('RADIAL-5.0', 5, 8, 'Radial 5 mm pitch', numbers),
];

/**
 * The anode is listed first and therefore gets the square pad. The circle is drawn 0.4 outside the
 * case, at a radius of 2.9 for 5 mm.
 */
export const led = (d: number, pad: number, drill: number, height: number): Footprint => ({
  id: `LED-${d}MM`,
  name: `LED ${d} mm`,
  pads: inLine(['A', 'C'], 2.54, drill, pad),
  circles: [[0, 0, d / 2 + 0.4]],
  body3d: can(d, height),
});

/** The pads are narrow: at this pitch round ones would touch. */
export const to92 = (legs = ['E', 'B', 'C'], id = 'TO-92'): Footprint => ({
  id,
  name: `TO-92 (${legs.join('-')} inline)`,
  pads: inLine(legs, 1.27, 0.7, 1, 1.5),
  silk: [[-2.3, -1, 2.3, -1]],
  arcs: [[0, 0, 2.5, 'to92']],
  body3d: can(4.8, 5, 1),
});

/**
 * The names go by position: lower left, lower right, then the single pad on top. A transistor with
 * another pinout needs another order, not another drawing.
 */
export const sot23 = ([left, right, single]: string[], silk: Line[] = []): Footprint => ({
  id: 'SOT-23',
  name: 'SOT-23',
  pads: [surface(left, -0.95, -1, 0.9, 1), surface(right, 0.95, -1, 0.9, 1), surface(single, 0, 1, 0.9, 1)],
  silk,
  body3d: box(2.9, 1.3, 1, 0.1),
});

/**
 * `legs` changes nothing but the displayed name; `numbers` must stay the pin numbers of the
 * symbol, which is why the adjustable regulator says GND there and ADJ in `legs`. Two variants on
 * one device need different ids, because a part finds its package by id and would get the first
 * match.
 */
export const to220 = (numbers: string[], legs = numbers.join('-'), id = 'TO-220'): Footprint => ({
  id,
  name: `TO-220 (${legs})`,
  pads: inLine(numbers, 2.54, 1, 1.8, 2.2),
  silk: frame(5.1, 6.5, 2),
  body3d: { ...box(10.2, 4.5, 15), oy: 4.25 },
});

/**
 * Pads are centred at a pitch of 5.08, so two lie at -2.54 and 2.54, and three at -5.08, 0 and
 * 5.08.
 */
export const terminal = (n: number, width: number): Footprint => ({
  id: `TERM-5.08-${n}`,
  name: `Screw terminal 5.08 mm ×${n}`,
  pads: inLine(counted(n), 5.08, 1.3, 2.4),
  silk: frame(width / 2, 4),
  body3d: box(width, 8, 10),
});

// biome-ignore format: data sheets
export const FOOTPRINTS = {
  SMA: {
    id: 'SMA', name: 'SMA (DO-214AC)',
    pads: [surface('A', -2.1, 0, 1.8, 2), surface('C', 2.1, 0, 1.8, 2)],
    silk: [...rails(1, 1.5), [1, -1.5, 1, 1.5], [1.3, -1.5, 1.3, 1.5]],
    body3d: box(4.3, 2.6, 2.2),
  },
  // The legs 6.5 mm apart are one contact.
  TACT: {
    id: 'TACT-6MM', name: 'Tactile 6×6 mm',
    pads: PLAIN.flatMap((n, i) => [-3.25, 3.25].map(x => drilled(n, x, i ? -2.25 : 2.25, 'round', 1, 1.8))),
    silk: frame(3, 3), circles: [[0, 0, 1.75]],
    body3d: box(6, 6, 4.3),
  },
  POT: {
    id: 'POT-9MM', name: 'Trimmer 9 mm',
    pads: inLine(counted(3), 2.5, 0.9, 1.6),
    silk: frame(4.75, 2.5, -7.5),
    body3d: { ...box(9.5, 10, 5), oy: -2.5 },
  },
  HC49: {
    id: 'HC49', name: 'HC49/S',
    pads: [drilled('1', -2.44, 0, 'round', 0.7, 1.5), drilled('2', 2.44, 0, 'round', 0.7, 1.5)],
    silk: rails(3.5, 2.2), arcs: [[-3.5, 0, 2.2, 'left'], [3.5, 0, 2.2, 'right']],
    body3d: box(11, 4.6, 3.5),
  },
  CR2032: {
    id: 'CR2032', name: 'CR2032 holder',
    pads: inLine(['+', '-'], 20, 1.2, 2.2),
    circles: [[0, 0, 10.5]],
    body3d: can(21, 5.5),
  },
  TP: { id: 'TP-1.5', name: 'Test pad 1.5 mm', pads: [surface('1', 0, 0, 1.5, 1.5, 'round')], body3d: null },
  M3: { id: 'M3', name: 'M3 hole (3.2 mm)', pads: [drilled('', 0, 0, 'round', 3.2, 6.4)], body3d: null },
} satisfies Record<string, Footprint>;
