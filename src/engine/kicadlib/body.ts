// The drawing of one symbol while it is read, and how its pins are brought onto the schematic's grid.
import { type Box2, boxOf } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import { round3, roundPoint, SCHEMATIC_GRID, snapPoint } from '../elec/geometry';
import type { DeviceSymbol, SymbolPin } from '../elec/types';

export type SymbolBody = Required<Pick<DeviceSymbol, 'rects' | 'lines' | 'circles' | 'texts' | 'pins'>>;

export interface ImportedSymbol {
  id: string;
  name: string;
  prefix: string;
  value: string;
  cat: string;
  symbol: DeviceSymbol;
  footprintHint: string;
  description: string;
  datasheet: string;
  notes: string[];
}

export const NO_PARTS = 'No parts were found in this symbol file';

export const emptyBody = (): SymbolBody => ({ rects: [], lines: [], circles: [], texts: [], pins: [] });

export function addRect(body: SymbolBody, a: Vec2, b: Vec2): void {
  const [x0, y0, x1, y1] = boxOf([a, b]);
  body.rects.push([...roundPoint([x0, y0]), ...roundPoint([x1 - x0, y1 - y0])]);
}

/** The ends of a pin that runs `length` from its connection point towards the body. */
export function pinEnds(at: Vec2, [dx, dy]: Vec2, length: number) {
  const [x, y] = roundPoint(at);
  return { x, y, bx: round3(at[0] + dx * length), by: round3(at[1] + dy * length) };
}

/** Texts do not count. */
export function extentOf({ rects, lines, circles, pins }: SymbolBody): Box2 {
  const points: Vec2[] = [];
  for (const [x, y, w, h] of rects) points.push([x, y], [x + w, y + h]);
  for (const [x1, y1, x2, y2] of lines) points.push([x1, y1], [x2, y2]);
  for (const [x, y, r] of circles) points.push([x - r, y - r], [x + r, y + r]);
  for (const { x, y, bx, by } of pins) points.push([x, y], [bx, by]);
  return points.length ? boxOf(points) : [0, 0, 0, 0];
}

/** Copies the drawing into another, moved by (dx, dy). */
export function drawInto(target: SymbolBody, body: SymbolBody, dx: number, dy: number): SymbolBody {
  const at = (x: number, y: number) => roundPoint([x + dx, y + dy]);
  for (const [x, y, w, h] of body.rects) target.rects.push([...at(x, y), w, h]);
  for (const [x1, y1, x2, y2] of body.lines) target.lines.push([...at(x1, y1), ...at(x2, y2)]);
  for (const [x, y, r] of body.circles) target.circles.push([...at(x, y), r]);
  for (const [x, y, text, size] of body.texts) target.texts.push([...at(x, y), text, size]);
  for (const pin of body.pins) {
    const [[x, y], [bx, by]] = [at(pin.x, pin.y), at(pin.bx, pin.by)];
    target.pins.push({ ...pin, x, y, bx, by });
  }
  return target;
}

const HALF = SCHEMATIC_GRID / 2;
// biome-ignore format: the smallest first
const SHIFTS: Vec2[] = [[0, 0], [HALF, 0], [0, HALF], [HALF, HALF]];
const MOST_STEPS = 40;

const isOnGrid = (v: number) => Math.abs(v / SCHEMATIC_GRID - Math.round(v / SCHEMATIC_GRID)) < 0.001;
const nearestPoint = (x: number, y: number) => roundPoint(snapPoint([x, y], SCHEMATIC_GRID));

/** Wires end on the grid, so every pin must: the symbol is shifted as a whole, then single pins are bent. */
export function gridFit(drawn: SymbolBody, notes: string[]): SymbolBody {
  const offGrid = (pins: SymbolPin[], [dx, dy]: Vec2) =>
    pins.filter(p => !isOnGrid(p.x + dx) || !isOnGrid(p.y + dy));
  const counts = SHIFTS.map(shift => offGrid(drawn.pins, shift).length);
  const best = counts.indexOf(Math.min(...counts));
  const body = best ? drawInto(emptyBody(), drawn, ...SHIFTS[best]) : drawn;

  const strays = new Set(offGrid(body.pins, [0, 0]));
  const seated = body.pins.filter(pin => !strays.has(pin));
  for (const pin of seated) [pin.x, pin.y] = nearestPoint(pin.x, pin.y);
  if (!strays.size) return body;

  const taken = new Set(seated.map(pin => `${pin.x},${pin.y}`));
  for (const pin of strays) {
    const isLevel = Math.abs(pin.bx - pin.x) >= Math.abs(pin.by - pin.y);
    const [dx, dy] = isLevel ? [0, SCHEMATIC_GRID] : [SCHEMATIC_GRID, 0];
    let at = nearestPoint(pin.x, pin.y);
    for (let step = 0; step < MOST_STEPS && taken.has(String(at)); step++)
      at = nearestPoint(at[0] + dx, at[1] + dy);
    [pin.x, pin.y] = at;
    taken.add(String(at));
  }
  const [pins, were] = strays.size === 1 ? ['pin', 'was'] : ['pins', 'were'];
  notes.push(
    `${strays.size} ${pins} did not sit on the 2.54 mm grid and ${were} moved to the nearest grid point.`,
  );
  return body;
}

/** Keeps the first pin of each number, and answers how many went. */
export function dropRepeatedPins(body: SymbolBody): number {
  const seen = new Set<string>();
  const before = body.pins.length;
  body.pins = body.pins.filter(pin => !seen.has(pin.n) && seen.add(pin.n));
  return before - body.pins.length;
}

const CATEGORIES = Object.entries({
  Passive: ['R', 'C', 'L', 'Y', 'FB'],
  Semiconductor: ['D', 'Q'],
  'Integrated circuit': ['U', 'IC'],
  Connector: ['J', 'P', 'CN', 'X'],
  Electromechanical: ['SW', 'S', 'K', 'RLY', 'M'],
  Power: ['F', 'BT', 'B', 'T', 'PS'],
});

/** What a part is called and where the library lists it. No id of a built-in device begins with "X_". */
export function identityOf(name: string, reference: string) {
  const prefix = reference.replace(/[^a-z]/gi, '').toUpperCase() || 'U';
  const cat = CATEGORIES.find(([, prefixes]) => prefixes.includes(prefix))?.[0] ?? 'Imported';
  return { id: `X_${(name || 'PART').replace(/[^\w.+-]/g, '_').slice(0, 60)}`, name, prefix, cat };
}

/** Without the empty lists. */
export const symbolOf = ({ pins, ...drawing }: SymbolBody): DeviceSymbol => ({
  pins,
  ...Object.fromEntries(Object.entries(drawing).filter(([, items]) => items.length)),
});
