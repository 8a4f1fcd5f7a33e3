// A stock remover of its own for proofs: what stands after each move, and what the whole tool touched.
// It shares no code with the simulation that users see.
import type { Stations } from '../turning/profile';
import type { Box, CamTool, HeightField, ToolpathMove } from './types';

const DEGREES = Math.PI / 180;

/** How far the underside of a tool lies above its tip, at a distance from the axis. */
function underside({ type, dia, cornerR, tipAngle, taperAngle }: CamTool): (far: number) => number {
  const r = dia / 2;
  if (type === 'ball') return far => r - Math.sqrt(Math.max(0, r * r - far * far));
  if (type === 'bull')
    return far => cornerR - Math.sqrt(Math.max(0, cornerR ** 2 - Math.max(0, far - r + cornerR) ** 2));
  const half =
    type === 'chamfer' ? taperAngle : ['drill', 'spot', 'center', 'csink'].includes(type) ? tipAngle / 2 : 90;
  return half < 90 ? far => far / Math.tan(half * DEGREES) : () => 0;
}

export class Remover {
  readonly nx: number;
  readonly ny: number;
  readonly h: Float64Array;

  constructor(
    readonly box: Box,
    readonly cell = 0.4,
  ) {
    [this.nx, this.ny] = [0, 1].map(i => Math.floor((box.max[i] - box.min[i]) / cell + 1e-9) + 1);
    this.h = new Float64Array(this.nx * this.ny).fill(box.max[2]);
  }

  /** The deepest bite of one move, how far the holder got into what stands, and rapids that met stock. */
  run(tool: CamTool, moves: ToolpathMove[]) {
    const said = { bite: 0, holder: 0, rapids: 0 };
    const under = underside(tool);
    const holder = Math.max(2.5 * (tool.dia / 2), 10);
    for (let i = 1; i < moves.length; i++) {
      const [a, b] = [moves[i - 1], moves[i]];
      const way = Math.hypot(b.x - a.x, b.y - a.y);
      const n = Math.max(1, Math.ceil(way / (0.6 * this.cell)));
      let hit = false;
      for (let k = way ? 0 : 1; k <= n; k++) {
        const [x, y, z] = [
          a.x + ((b.x - a.x) * k) / n,
          a.y + ((b.y - a.y) * k) / n,
          a.z + ((b.z - a.z) * k) / n,
        ];
        if (z >= this.box.max[2]) continue;
        const rapid = b.k === 'r';
        this.each(x, y, tool.dia / 2 - (rapid ? 0.06 : 0), (at, far) => {
          const bottom = Math.max(this.box.min[2], z + under(far));
          const bite = this.h[at] - bottom;
          if (bite <= 1e-6) return;
          if (rapid) hit ||= bite > 0.05;
          else {
            if (far < tool.dia / 2 - 0.1) said.bite = Math.max(said.bite, this.h[at] - z);
            this.h[at] = bottom;
          }
        });
        if (z + tool.length < this.box.max[2])
          this.each(x, y, holder, at => {
            said.holder = Math.max(said.holder, this.h[at] - z - tool.length);
          });
      }
      if (hit) said.rapids++;
    }
    return said;
  }

  private each(x: number, y: number, r: number, visit: (at: number, far: number) => void): void {
    const { box, cell, nx, ny } = this;
    const [u, v] = [x - box.min[0], y - box.min[1]];
    for (let j = Math.max(0, Math.ceil((v - r) / cell)); j <= Math.min(ny - 1, (v + r) / cell); j++)
      for (let i = Math.max(0, Math.ceil((u - r) / cell)); i <= Math.min(nx - 1, (u + r) / cell); i++) {
        const far = Math.hypot(i * cell - u, j * cell - v);
        if (far <= r) visit(j * nx + i, far);
      }
  }

  /** What was cut off all round falls out. */
  dropLoose(part: HeightField): void {
    const { nx, h } = this;
    const floor = this.box.min[2] + 1e-6;
    const model = (k: number) => part.H[Math.floor(k / nx) * part.nx + (k % nx)];
    const held = h.map((stands, k) => +(stands > floor && model(k) > floor));
    const open = [...held.keys()].filter(k => held[k]);
    for (let k = open.pop(); k !== undefined; k = open.pop())
      for (const next of [k - nx, k + nx, k % nx ? k - 1 : k, (k + 1) % nx ? k + 1 : k])
        if (h[next] > floor && !held[next]) {
          held[next] = 1;
          open.push(next);
        }
    held.forEach((is, k) => {
      if (!is) h[k] = this.box.min[2];
    });
  }

  /** What stands above all that a flat mill of this size could reach, and how deep the part was cut into. */
  against(part: HeightField, dia: number) {
    const { nx, ny, cell, h } = this;
    const [r, floor] = [Math.floor(dia / 2 / cell), this.box.min[2]];
    const disc: [number, number][] = [];
    for (let j = -r; j <= r; j++)
      for (let i = -r; i <= r; i++) if (Math.hypot(i, j) * cell <= dia / 2) disc.push([i, j]);
    const model = (i: number, j: number) =>
      i < 0 || j < 0 || i >= nx || j >= ny ? floor : Math.max(floor, part.H[j * part.nx + i]);
    // How deep the mill gets at each place, also beside the stock.
    const wide = nx + 2 * r;
    const depth = Float64Array.from({ length: wide * (ny + 2 * r) }, (_, k) => {
      const [x, y] = [(k % wide) - r, Math.floor(k / wide) - r];
      return disc.reduce((most, [i, j]) => Math.max(most, model(x + i, y + j)), floor);
    });
    const result = { left: 0, at: [0, 0], gouge: 0 };
    const least = h.map((_, k) => {
      const [x, y] = [k % nx, Math.floor(k / nx)];
      return disc.reduce((low, [i, j]) => Math.min(low, depth[(y + r + j) * wide + x + r + i]), Infinity);
    });
    const beside = [0, -1, 1, -nx, nx, -nx - 1, -nx + 1, nx - 1, nx + 1];
    h.forEach((stands, k) => {
      const [x, y] = [k % nx, Math.floor(k / nx)];
      // Right at a wall, a point of the grid may miss the cut by a hair.
      const left = stands - Math.max(...beside.map(step => least[k + step] ?? floor));
      if (left > result.left)
        Object.assign(result, { left, at: [this.box.min[0] + x * cell, this.box.min[1] + y * cell] });
      const part = Math.min(...[-1, 0, 1].flatMap(i => [-1, 0, 1].map(j => model(x + i, y + j))));
      result.gouge = Math.max(result.gouge, part - stands);
    });
    return result;
  }
}

/** The length of a cutting edge on a lathe. */
const EDGE = 8;

/** A turning bar in the half-plane of radius and Z; tools cut with two edges square to each other. */
export class BarRemover {
  private readonly solid: boolean[][];

  constructor(
    readonly radius: number,
    readonly back: number,
    readonly front: number,
    readonly cell = 0.2,
  ) {
    const [n, m] = [radius, front - back].map(size => Math.floor(size / cell));
    this.solid = Array.from({ length: n }, () => new Array(m).fill(true));
  }

  /** Rapids that met the bar. The moves are about the spindle's axis, at `cx`. */
  run(tool: CamTool, moves: ToolpathMove[], cx: number): number {
    let rapids = 0;
    const drill = tool.type === 'drill';
    const [dx, dz] = [
      tool.type === 'turnboring' ? -Math.min(EDGE, tool.dia / 2) : EDGE,
      tool.type === 'turngroove' ? -tool.dia : EDGE,
    ];
    for (let i = 1; i < moves.length; i++) {
      const [a, b] = [moves[i - 1], moves[i]];
      const n = Math.ceil(Math.hypot(b.x - a.x, b.z - a.z) / (0.6 * this.cell));
      let hit = 0;
      for (let k = 1; k <= n; k++) {
        const [x, z] = [a.x + ((b.x - a.x) * k) / n - cx, a.z + ((b.z - a.z) * k) / n];
        const under = drill ? tool.dia / 2 / Math.tan((tool.tipAngle / 2) * DEGREES) : 0;
        const box = drill
          ? [0, tool.dia / 2, z + under, Infinity]
          : [Math.min(x, x + dx), Math.max(x, x + dx), Math.min(z, z + dz), Math.max(z, z + dz)];
        hit += this.clear(box, b.k === 'r');
      }
      // A rapid off the wall that was just cut brushes it.
      if (b.k === 'r' && hit > 3) rapids++;
    }
    return rapids;
  }

  private clear([r0, r1, z0, z1]: number[], only: boolean): number {
    let met = 0;
    const { cell, back, solid } = this;
    for (let i = Math.max(0, Math.ceil(r0 / cell - 0.5)); i < solid.length && (i + 0.5) * cell < r1; i++)
      for (
        let j = Math.max(0, Math.ceil((z0 - back) / cell - 0.5));
        j < solid[i].length && back + (j + 0.5) * cell < z1;
        j++
      )
        if (solid[i][j]) {
          met++;
          if (!only) solid[i][j] = false;
        }
    return met;
  }

  /** In mm² of the half-plane: what is left beside the part, and what is gone of it. */
  against(P: Stations) {
    const result = { left: 0, gouge: 0 };
    this.solid.forEach((column, i) => {
      const r = (i + 0.5) * this.cell;
      column.forEach((stands, j) => {
        const z = this.back + (j + 0.5) * this.cell;
        const k = P.findIndex(station => station[0] > z);
        const [, outer, bore] =
          k > 0
            ? P[k - 1].map(
                (from, c) => from + ((P[k][c] - from) * (z - P[k - 1][0])) / (P[k][0] - P[k - 1][0]),
              )
            : [0, 0, 0];
        const part = r < outer && r > bore;
        if (stands && !part) result.left += this.cell ** 2;
        if (part && !stands) result.gouge += this.cell ** 2;
      });
    });
    return result;
  }
}
