// Tells the hollows of a triangle mesh from its other pieces.
import type { Triangles } from './triangles';

type Mesh = { [K in keyof Triangles]: ArrayLike<number> };
/** The triangles of a piece that hangs together. */
type Piece = readonly number[];

/** The pieces that are no hollows, each with the hollows inside it. These face inwards. */
export function sortHollows(mesh: Mesh, pieces: readonly Piece[]): { piece: Piece; hollows: Piece[] }[] {
  const sized = pieces.map(piece => ({ piece, volume: volumeOf(mesh, piece), hollows: [] as Piece[] }));
  const solid = sized.filter(p => p.volume > 0).sort((p, q) => p.volume - q.volume);
  return sized.filter(({ piece, volume }) => {
    const around =
      volume < 0 && solid.find(p => p.volume > -volume && isWithin(mesh, corner(mesh, piece[0], 0), p.piece));
    if (around) around.hollows.push(piece);
    return !around;
  });
}

const corner = ({ pos, idx }: Mesh, t: number, k: number): number[] =>
  [0, 1, 2].map(i => pos[3 * idx[3 * t + k] + i]);

/** Negative for a piece that faces inwards. */
function volumeOf(mesh: Mesh, piece: Piece): number {
  const [ox, oy, oz] = corner(mesh, piece[0], 0);
  let six = 0;
  for (const t of piece) {
    const [a, b, c] = [0, 1, 2].map(k => {
      const [x, y, z] = corner(mesh, t, k);
      return [x - ox, y - oy, z - oz];
    });
    six +=
      a[0] * (b[1] * c[2] - b[2] * c[1]) +
      a[1] * (b[2] * c[0] - b[0] * c[2]) +
      a[2] * (b[0] * c[1] - b[1] * c[0]);
  }
  return six / 6;
}

/** Counts how often a ray from the point goes through the piece. */
function isWithin(mesh: Mesh, point: number[], piece: Piece): boolean {
  // The ray leans, so that it does not run along the walls of upright parts.
  const seen = ([x, y, z]: number[]) => [x - 0.1234567 * z, y - 0.0765432 * z, z];
  const [u, v, w] = seen(point);
  let inside = false;
  for (const t of piece) {
    const corners = [0, 1, 2].map(k => seen(corner(mesh, t, k)));
    const heights: number[] = [];
    corners.forEach(([ax, ay, az], k) => {
      const [bx, by, bz] = corners[(k + 1) % 3];
      if (ay > v === by > v) return;
      const f = (v - ay) / (by - ay);
      heights.push(ax + f * (bx - ax) - u, az + f * (bz - az) - w);
    });
    if (!heights.length) continue;
    // The triangle is cut at the ray's level from one side to the other.
    const [x0, z0, x1, z1] = heights;
    if (x0 > 0 !== x1 > 0 && z0 - (x0 * (z1 - z0)) / (x1 - x0) > 0) inside = !inside;
  }
  return inside;
}
