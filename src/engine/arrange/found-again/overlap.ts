// What shapes have in common, measured along level lines. Points of a grid would lie on straight outlines, and miss
// narrow shapes.
import { type Box2, boxAround, boxesMeet, boxOf } from '../../../base/box2';
import type { Vec2 } from '../../../base/vec';

const LINES = 48;
/** Where the lines lie between their neighbours: sides at even parts of a height are not on one. */
const BETWEEN = Math.SQRT2 - 1;

/** A plate may have thousands of holes, and only a few of them matter. */
const known = new WeakMap<Vec2[], Box2>();

function boxFor(loop: Vec2[]): Box2 {
  const before = known.get(loop);
  if (before) return before;
  const made = boxOf(loop);
  known.set(loop, made);
  return made;
}

/** The size of the area that lies in all shapes, each of which is given by its outlines and those of its holes. */
export function common(...shapes: Vec2[][][]): number {
  const boxes = shapes.map(loops => boxAround(loops.map(boxFor)));
  const [x0, y0, x1, y1] = [0, 1, 2, 3].map(k =>
    boxes.reduce(
      (v, box) => (k < 2 ? Math.max(v, box[k]) : Math.min(v, box[k])),
      k < 2 ? -Infinity : Infinity,
    ),
  ) as Box2;
  if (!(x1 > x0 && y1 > y0)) return 0;
  const step = (y1 - y0) / LINES;
  const lines = Array.from({ length: LINES }, (): { x: number; of: number }[] => []);
  shapes.forEach((loops, of) => {
    for (const loop of loops) {
      if (!boxesMeet(boxFor(loop), [x0, y0, x1, y1])) continue;
      let a = loop[loop.length - 1];
      for (const b of loop) {
        const [from, to] = a[1] < b[1] ? [a, b] : [b, a];
        const first = Math.max(0, Math.ceil((from[1] - y0) / step - BETWEEN));
        for (let k = first; k < LINES; k++) {
          const y = y0 + (k + BETWEEN) * step;
          if (y >= to[1]) break;
          lines[k].push({ x: from[0] + ((to[0] - from[0]) * (y - from[1])) / (to[1] - from[1]), of });
        }
        a = b;
      }
    }
  });
  return step * lines.reduce((sum, line) => sum + lengthInAll(line, shapes.length), 0);
}

function lengthInAll(line: { x: number; of: number }[], count: number): number {
  line.sort((a, b) => a.x - b.x);
  const isIn = new Array<boolean>(count).fill(false);
  let inside = 0;
  let length = 0;
  let last = 0;
  for (const { x, of } of line) {
    if (inside === count) length += x - last;
    isIn[of] = !isIn[of];
    inside += isIn[of] ? 1 : -1;
    last = x;
  }
  return length;
}
