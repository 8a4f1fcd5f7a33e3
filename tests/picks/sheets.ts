// The columns of sheet metal: what is bent on a part, and how large its blank is then.
import type { Vec3 } from '../../src/base/vec';
import type { Piece, Thing } from './things';
import type { Size } from './ways';

/** A sheet as large as the block is wide and deep, and the wall on its front where it has one. */
export function sheet({ w, d, h }: Size) {
  const t = (1.5 * Math.min(w, d, h)) / 13;
  return { t, r: 1.2 * t, wall: 0.8 * h + 3 * t };
}

const K = 0.44;

export function sheetThings(size: Size): Record<string, Thing> {
  const { w, d } = size;
  const { t, r, wall } = sheet(size);
  const height = 8 * t;
  const front = -d / 2;
  const out = r + t;
  const leg = height - out;
  const allowance = (Math.PI / 2) * (r + K * t);
  /** How far the middle of a bend lies from its axis, in both directions. */
  const middle = (4 * (out ** 3 - r ** 3)) / (3 * Math.PI * (out ** 2 - r ** 2));
  const bend = (Math.PI / 4) * (out ** 2 - r ** 2);
  /** A wall that begins at the front, bent up. */
  const raised = (at: number, up = leg): Piece[] => [
    [-bend * w, [0, at - middle, out - middle]],
    [-up * t * w, [0, at - r - t / 2, out + up / 2]],
  ];
  /** Its outer face lies where the edge was. */
  const flange: Piece[] = [[out * w * t, [0, front + out / 2, t / 2]], ...raised(front + out)];
  const longer = allowance + leg - out;
  const frontEdge: Vec3 = [-0.1 * w, front, t];
  const line = front + 0.3 * d;
  const beyond = 0.3 * d - allowance;
  const onWall: Vec3 = [0.1 * w, front, 0.6 * wall];
  /** The gap of a closed hem is 0.05 mm. */
  const fold = 0.025;
  const round = (4 * ((fold + t) ** 3 - fold ** 3)) / (3 * Math.PI * ((fold + t) ** 2 - fold ** 2));
  const bore = 1.5 * t;
  const bent = d - 2 * out + allowance + wall;

  // biome-ignore format: a table
  return {
    Flange: {
      command: 'flange', part: 'sheet', clicks: [frontEdge], set: { height, radius: r },
      takes: flange, blank: [w, d + longer],
    },
    Bend: {
      command: 'bend', part: 'sheet', line: [[-0.6 * w, line, t], [0.6 * w, line, t]],
      clicks: [[0.1 * w, line, t], [0.1 * w, 0.3 * d, t]], set: { radius: r },
      takes: [
        [0.3 * d * w * t, [0, front + 0.15 * d, t / 2]],
        ...raised(line, beyond),
      ],
      blank: [w, d],
    },
    Hem: {
      command: 'hem', part: 'sheet', clicks: [frontEdge], set: { length: 4 * t },
      takes: [
        [-(Math.PI / 2) * ((fold + t) ** 2 - fold ** 2) * w, [0, front - round, t + fold]],
        [-4 * t * t * w, [0, front + 2 * t, t + 2 * fold + t / 2]],
      ],
      blank: [w, d + 4 * t + Math.PI * (fold + K * t)],
    },
    Unfold: {
      command: 'unfold', part: 'wall', clicks: [[0, 0.2 * d, t]],
      takes: [
        [bend * w, [0, front + out - middle, out - middle]],
        [(wall - out) * t * w, [0, front + t / 2, (wall + out) / 2]],
        [-(allowance + wall - out) * t * w, [0, front + out - (allowance + wall - out) / 2, t / 2]],
      ],
      blank: [w, bent],
    },
    'Hole in a wall': {
      command: 'hole', part: 'wall', clicks: [onWall], set: { diameter: 2 * bore },
      takes: [[Math.PI * bore ** 2 * t, [onWall[0], front + t / 2, onWall[2]]]], blank: [w, bent],
    },
  };
}
