// Curves that lie on each other, as the turns of a thread do from its end. Each has points of its own, so that
// their pieces are not in line; drawn both, they would fill each other's gaps and look like a line that shows.
import type { Vec2 } from '../../base/vec';
import { crs, dist, mid, segDist, sub } from '../../base/vec2';
import { SegmentGrid } from './segment-grid';

interface Line {
  pts: Vec2[];
  visible: boolean;
  round: boolean;
}

/** The sine of the angle by which two chords of one curve may differ. */
const ALONG = 0.3;
const CELL = 6;

class Drawn extends SegmentGrid {
  constructor(private readonly width: number) {
    super(CELL * width);
  }

  private hasBeside(p: Vec2, way: Vec2, length: number): boolean {
    const centre = this.cellOf(p);
    for (const column of [-4096, 0, 4096])
      for (const row of [-1, 0, 1])
        for (const [a, b] of this.cells.get(centre + column + row) ?? [])
          if (segDist(p, a, b) < this.width && Math.abs(crs(way, sub(b, a))) < ALONG * length * dist(a, b))
            return true;
    return false;
  }

  covers(a: Vec2, b: Vec2): boolean {
    const [way, length] = [sub(b, a), dist(a, b)];
    return [mid(a, b), a, b].every(p => this.hasBeside(p, way, length));
  }
}

/** Two curves are one where they lie nearer than `width`: as much as chords may miss what they stand for. */
export function withoutDoubles(lines: readonly Line[], width: number): readonly Line[] {
  const isCurve = ({ pts }: Line) => pts.length > 2;
  const isFree = (line: Line) => !line.visible && !line.round && isCurve(line);
  const free = lines.filter(isFree);
  if (!free.length) return lines;
  const drawn = new Drawn(width);
  const others = lines.filter(line => !isFree(line));
  for (const line of others) if (isCurve(line)) drawn.add(line.pts);
  const left = free.flatMap(({ pts }) => {
    const stretches = uncovered(pts, drawn);
    for (const stretch of stretches) drawn.add(stretch);
    return stretches.map(stretch => ({ pts: stretch, visible: false, round: false }));
  });
  // Outlines come in single pieces, which must not cover each other.
  const shows = (line: Line) => line.visible || isCurve(line) || !drawn.covers(line.pts[0], line.pts[1]);
  return [...others.filter(shows), ...left];
}

function uncovered(pts: readonly Vec2[], drawn: Drawn): Vec2[][] {
  const left: Vec2[][] = [];
  for (const [i, b] of pts.entries()) {
    const a = pts[i - 1];
    if (!a || drawn.covers(a, b)) continue;
    if (left.at(-1)?.at(-1) === a) left.at(-1)!.push(b);
    else left.push([a, b]);
  }
  return left;
}
