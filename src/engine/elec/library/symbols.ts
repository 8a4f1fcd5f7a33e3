// The schematic symbols of the built-in devices. Every pin ends on the 2.54 mm grid.
import type { DeviceSymbol, Line, SymbolPin } from '../types';

/**
 * Grid pitch in millimetres and the default pin length. A pin placed at whole multiples of it
 * meets the pins and wires of other parts, which connect by place.
 */
const G = 2.54;

/**
 * (dx, dy) points from the outer end (x, y), where wires connect, to the inner end (bx, by) on the
 * body. The base pin of a transistor, at x -5.08 with length 3.81, so ends at bx -1.27, on its
 * bar.
 */
const pinTowards =
  (dx: number, dy: number) =>
  (n: string, name: string, x: number, y: number, length = G): SymbolPin => ({
    n,
    name,
    x,
    y,
    bx: x + dx * length,
    by: y + dy * length,
  });

/** A pin that sticks out of the body to the left, to the right, up or down. */
const pinL = pinTowards(1, 0);
const pinR = pinTowards(-1, 0);
/**
 * y grows upwards, so a pin that sticks out at the top runs down to its body: the drain at 5.08
 * with length 2.78 ends at 2.3.
 */
const pinU = pinTowards(0, -1);
const pinD = pinTowards(0, 1);

/** Two pins on the x axis, `reach` from the middle, to a body from `left` to `right`. */
const ends = (a: string, b: string, reach: number, right: number, left = -right) => [
  pinL(a, a, -reach, 0, reach + left),
  pinR(b, b, reach, 0, reach - right),
];
const bar = (x: number, half: number): Line => [x, -half, x, half];
const plus = (x: number, y: number, half: number): Line[] => [
  [x - half, y, x + half, y],
  [x, y - half, x, y + half],
];

/**
 * One column of pins on the left. n must be at least 1, because the box is measured from the last
 * pin.
 */
export function hdrSym(n: number): DeviceSymbol {
  // Row of pin 1, in grid steps. Rounding down keeps an even count on the grid: n = 4 gives top =
  // 1 and pins at 2.54, 0, -2.54 and -5.08.
  const top = Math.floor((n - 1) / 2);
  const pins = Array.from({ length: n }, (_, i) => pinL(`${i + 1}`, `${i + 1}`, -5.08, (top - i) * G));
  // A rectangle is its lower left corner, width and height. Half a step is left beyond the outer
  // pins: for n = 4 the box runs from -6.35 to 3.81.
  return {
    rects: [[-G, pins[n - 1].y - 1.27, 5.08, n * G]],
    circles: pins.map(pin => [-1.27, pin.y, 0.5]),
    pins,
  };
}

/** Numbered counter-clockwise from the top left. */
export function icSym(n: number): DeviceSymbol {
  // Pins per side; an even n gives two equal columns.
  const per = n / 2;
  const top = Math.floor(per / 2);
  // The right column counts upwards. With n = 8, top is 2: pin 4 and pin 5 both lie at -2.54, pin
  // 1 and pin 8 both at 5.08.
  const pins = Array.from({ length: n }, (_, i) =>
    i < per
      ? pinL(`${i + 1}`, `${i + 1}`, -10.16, (top - i) * G)
      : pinR(`${i + 1}`, `${i + 1}`, 10.16, (top - (n - 1 - i)) * G),
  );
  // One grid step is left above and below the pins: for n = 8 the box goes from -5.08 to 7.62.
  return { rects: [[-7.62, (top - per) * G, 15.24, (per + 1) * G]], pins };
}

// biome-ignore format: a drawing
const diode = (...more: Line[]): DeviceSymbol => ({
  polys: [[[-G, -G], [-G, G], [G, 0]]],
  lines: [bar(G, G), ...more],
  pins: ends('A', 'C', 5.08, G),
});

/**
 * NPN and PNP differ just in the arrow. The collector and emitter pins end at y 3.3 and -3.3,
 * where the slanted lines meet them, so those numbers change together.
 */
const bipolar = (...arrow: Line[]): DeviceSymbol => ({
  circles: [[0, 0, 4.4]],
  lines: [bar(-1.27, G), [-1.27, 1, G, 3.3], [-1.27, -1, G, -3.3], ...arrow],
  pins: [pinL('B', 'B', -5.08, 0, 3.81), pinU('C', 'C', G, 5.08, 1.78), pinD('E', 'E', G, -5.08, 1.78)],
});

const source = (...lines: Line[]): DeviceSymbol => ({
  circles: [[0, 0, 3.81]],
  lines,
  pins: [pinU('+', '+', 0, 7.62, 3.81), pinD('-', '-', 0, -7.62, 3.81)],
});

/**
 * The pin connects at the origin, so the symbol joins whatever lies at the place of its part.
 */
export const railSym = (name: string): DeviceSymbol => ({
  lines: [[-G, G, G, G]],
  texts: [[0, 3.3, name, 1.8]],
  pins: [pinD(name, name, 0, 0)],
});

// biome-ignore format: drawings
export const SYMBOLS = {
  R: { rects: [[-5.08, -1.27, 10.16, G]], pins: ends('1', '2', 7.62, 5.08) },
  C: { lines: [bar(-0.635, G), bar(0.635, G)], pins: ends('1', '2', 5.08, 0.635) },
  CPOL: { lines: [bar(-0.635, G), bar(0.635, G), ...plus(-2.3, 1.6, 0.5)], pins: ends('+', '-', 5.08, 0.635) },
  L: { arcs: [[-3.81, 0, 1.27], [-1.27, 0, 1.27], [1.27, 0, 1.27], [3.81, 0, 1.27]], pins: ends('1', '2', 7.62, 5.08) },
  D: diode(),
  LED: diode(
    [0, 2.8, 2, 4.8], [1.2, 4.8, 2, 4.8], [2, 4, 2, 4.8],
    [-1.8, 2.8, 0.2, 4.8], [-0.6, 4.8, 0.2, 4.8], [0.2, 4, 0.2, 4.8],
  ),
  NPN: bipolar([G, -3.3, 1.2, -3.1], [G, -3.3, 2.1, -2.1]),
  PNP: bipolar([-1.27, -1, 0.1, -1.1], [-1.27, -1, -0.9, -2.3]),
  NMOS: {
    lines: [
      bar(-1.9, G), [-0.8, 1.5, -0.8, 3], bar(-0.8, 0.75), [-0.8, -3, -0.8, -1.5],
      [-0.8, 2.3, G, 2.3], [-0.8, -2.3, G, -2.3], [-0.8, 0, G, 0], [G, 0, G, -2.3],
      // The arrow of an N-channel points at the gate.
      [-0.8, 0, 0.3, 0.6], [-0.8, 0, 0.3, -0.6],
    ],
    pins: [pinL('G', 'G', -5.08, 0, 3.18), pinU('D', 'D', G, 5.08, 2.78), pinD('S', 'S', G, -5.08, 2.78)],
  },
  SW: {
    lines: [[-G, 0, -1.27, 0], [1.27, 0, G, 0], [-1.9, 1.6, 2.3, 0.4], [0.2, 1.1, 0.2, 2.8], [-1.3, 2.8, 1.7, 2.8]],
    circles: [[-1.27, 0, 0.4], [1.27, 0, 0.4]],
    pins: ends('1', '2', 5.08, G),
  },
  POT: {
    rects: [[-5.08, -1.27, 10.16, G]],
    lines: [[0, 5.08, 0, 1.27], [0, 1.27, -0.8, 2.5], [0, 1.27, 0.8, 2.5]],
    pins: [...ends('1', '3', 7.62, 5.08), pinU('2', 'W', 0, 7.62)],
  },
  XTAL: { rects: [[-1.27, -G, G, 5.08]], lines: [bar(-G, G), bar(G, G)], pins: ends('1', '2', 5.08, G) },
  BAT: {
    lines: [bar(-1.27, 3), bar(0, 1.5), bar(1.27, 3), bar(G, 1.5), ...plus(-3, 1.8, 0.5)],
    pins: ends('+', '-', 5.08, G, -1.27),
  },
  VREG: {
    rects: [[-5.08, -G, 10.16, 5.08]],
    texts: [[0, -1, 'IN  GND  OUT', 1.6]],
    pins: [...ends('IN', 'OUT', 7.62, 5.08), pinD('GND', 'GND', 0, -5.08)],
  },
  TP: { circles: [[0, 1.27, 1.27]], pins: [pinD('1', '1', 0, -G)] },
  HOLE: { circles: [[0, 0, 1.5], [0, 0, 2.5]], pins: [] },
  VSRC: source(...plus(0, 1.9, 1), [-1, -1.9, 1, -1.9]),
  ISRC: source(bar(0, 2.2), [0, 2.2, -0.9, 1.1], [0, 2.2, 0.9, 1.1]),
  GND: { lines: [[-G, -G, G, -G], [-1.5, -3.5, 1.5, -3.5], [-0.6, -4.5, 0.6, -4.5]], pins: [pinU('GND', 'GND', 0, 0)] },
} satisfies Record<string, DeviceSymbol>;
