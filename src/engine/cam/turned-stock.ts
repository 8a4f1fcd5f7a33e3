// The stock from above while a part turns about X: a tool that comes in from the side cuts under what still stands.
import { toRadians } from '../../base/numbers';
import { toolRadius } from './tools';
import type { Box, CamTool, Toolpath, ToolpathMove } from './types';

type Axis = NonNullable<Toolpath['rotary']>;

/** The heights of the stock. */
interface Grid {
  stock: Box;
  cell: number;
  nx: number;
  ny: number;
  h: Float32Array;
}

/** Where the tool's middle is, and which way it points. */
interface Pose {
  x: number;
  y: number;
  z: number;
  cos: number;
  sin: number;
}

export class TurnedStock {
  /** Of each point of the grid the highest hollow under its top: from and to. */
  readonly hollows: Float32Array;

  constructor(private readonly grid: Grid) {
    this.hollows = new Float32Array(2 * grid.h.length).fill(-Infinity);
  }

  /** Its rapids pass outside the stock. */
  cut(a: ToolpathMove, b: ToolpathMove, tool: CamTool, { cy, cz }: Axis): void {
    if (b.a === undefined || b.ry === undefined) return;
    const [from, ry] = [a.a ?? b.a, a.ry ?? b.ry];
    const way = Math.hypot(toRadians(b.a - from) * b.ry, b.ry - ry);
    const n = Math.ceil(way / Math.max(this.grid.cell, tool.dia / 12)) || 1;
    for (let i = 1; i <= n; i++) {
      const angle = toRadians(from + ((b.a - from) * i) / n);
      const far = ry + ((b.ry - ry) * i) / n;
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      this.stamp({ x: b.x, y: cy + far * cos, z: cz + far * sin, cos, sin }, tool);
    }
  }

  private stamp(pose: Pose, tool: CamTool): void {
    const { stock, cell, nx, ny, h } = this.grid;
    const r = toolRadius(tool);
    const [x0, y0] = stock.min;
    const last = Math.min(nx - 1, Math.floor((pose.x + r - x0) / cell));
    // It reaches out of the stock on the side to which it points.
    const first = pose.cos > 0 ? Math.max(0, Math.ceil((pose.y - 1.5 * r - y0) / cell)) : 0;
    const end = pose.cos < 0 ? Math.min(ny - 1, Math.floor((pose.y + 1.5 * r - y0) / cell)) : ny - 1;
    // Most of the stock round the part is soon gone.
    const least = Math.max(stock.min[2], pose.sin > 0 ? pose.z - 1.5 * r : -Infinity);
    for (let i = Math.max(0, Math.ceil((pose.x - r - x0) / cell)); i <= last; i++) {
      const half = Math.sqrt(Math.max(0, r * r - (x0 + i * cell - pose.x) ** 2));
      for (let j = first; j <= end; j++) {
        if (h[j * nx + i] <= least) continue;
        const [low, high] = heightsIn(pose, y0 + j * cell - pose.y, half, tool.type === 'ball' ? 0 : r);
        if (low < high) this.clear(j * nx + i, pose.z + low, pose.z + high);
      }
    }
  }

  private clear(k: number, low: number, high: number): void {
    const { hollows, grid } = this;
    const [from, to] = [hollows[2 * k], hollows[2 * k + 1]];
    const meets = low <= to && high >= from;
    if (meets) [low, high] = [Math.min(low, from), Math.max(high, to)];
    if (high >= grid.h[k]) {
      grid.h[k] = Math.max(grid.stock.min[2], Math.min(low, grid.h[k]));
      if (meets) hollows[2 * k] = hollows[2 * k + 1] = -Infinity;
    } else if (meets || low > to) [hollows[2 * k], hollows[2 * k + 1]] = [low, high];
  }
}

/**
 * What a tool covers of the upright line at `aside`, as heights from its middle. Across X it is a strip, `half` to
 * each side, which begins `below` its middle, or there with the round end of a ball.
 */
function heightsIn({ cos, sin }: Pose, aside: number, half: number, below: number): [number, number] {
  const [over, lean] = [1 / (cos || 1e-12), half / Math.abs(cos || 1e-12)];
  let low = aside * sin * over - lean;
  let high = aside * sin * over + lean;
  const end = (-below - aside * cos) / (sin || 1e-12);
  if (sin < 0) high = Math.min(high, end);
  else low = Math.max(low, end);
  if (below || Math.abs(aside) > half) return [low, high];
  const round = Math.sqrt(half * half - aside * aside);
  return low < high ? [Math.min(low, -round), Math.max(high, round)] : [-round, round];
}
