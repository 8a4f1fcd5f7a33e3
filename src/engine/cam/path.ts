// The builder of milling toolpaths: it owns the rules for approaching, retracting and timing.
import type { Vec2, Vec3 } from '../../base/vec';
import { add, mul, perp, sub, unit } from '../../base/vec2';
import { startNear } from './geometry/regions';
import type {
  CamOperation,
  CamTool,
  Loop,
  MachiningContext,
  MoveKind,
  Toolpath,
  ToolpathMove,
} from './types';

/** Absolute Z. */
export interface Heights {
  clearance: number;
  retract: number;
  feed: number;
  top: number;
  bottom: number;
}

const RAPID = 5000;
const MOST_MOVES = 5e6;
export const TOO_FINE = 'The steps are too small for this part. Use a larger stepover, stepdown or pitch.';

/** A size that has to be above zero. */
export const positive = (value: number | null | undefined, otherwise: number): number =>
  value && value > 0 ? value : otherwise;

/** An absolute height that was never entered is the usual one. */
export function heights(
  op: CamOperation,
  { stock, modelBox }: Pick<MachiningContext, 'stock' | 'modelBox'>,
): Heights {
  const stockTop = stock.max[2];
  const top =
    op.topRef === 'model' ? modelBox.max[2] : op.topRef === 'value' ? (op.top ?? stockTop) : stockTop;
  const floor = modelBox.min[2];
  return {
    clearance: stockTop + (op.clearance ?? 10),
    retract: stockTop + (op.retractH ?? 5),
    feed: top + (op.feedH ?? 2),
    top,
    bottom: op.bottomRef === 'stock' ? stock.min[2] : op.bottomRef === 'value' ? (op.bottom ?? floor) : floor,
  };
}

/** The heights of a mesh are rounded: less than this is no pass or layer of its own. */
export const THINNEST = 1e-4;

/** The top is never a level, and the last one is the bottom. */
export function zLevels(top: number, bottom: number, step: number): number[] {
  if (!(step > 0) || bottom >= top - THINNEST) return [bottom];
  const length = Math.ceil((top - bottom - THINNEST) / step);
  if (length > 1e5) throw new Error(TOO_FINE);
  return Array.from({ length }, (_, i) => (i === length - 1 ? bottom : top - (i + 1) * step));
}

export class Path3 {
  readonly moves: ToolpathMove[] = [];
  rapidLength = 0;
  cutLength = 0;

  constructor(
    readonly op: CamOperation,
    readonly tool: CamTool,
    readonly heights: Heights,
  ) {}

  /** Where the tool stands; nowhere before the first move. */
  get at(): ToolpathMove | undefined {
    return this.moves[this.moves.length - 1];
  }

  get xy(): Vec2 | undefined {
    return this.at && [this.at.x, this.at.y];
  }

  /** Answers the move, so that more can be written on it; nothing where the tool stands there already. */
  add(k: MoveKind, x: number, y: number, z: number): ToolpathMove | undefined {
    const { at } = this;
    if (!Number.isFinite(x + y + z)) throw new Error('A setting of this operation is no number');
    if (this.moves.length > MOST_MOVES) throw new Error(TOO_FINE);
    if (at) {
      const [dx, dy, dz] = [x - at.x, y - at.y, z - at.z];
      if (Math.max(Math.abs(dx), Math.abs(dy), Math.abs(dz)) <= 1e-7) return undefined;
      this[k === 'r' ? 'rapidLength' : 'cutLength'] += Math.sqrt(dx * dx + dy * dy + dz * dz);
    }
    this.moves.push({ k, x, y, z });
    return this.at;
  }

  cut(x: number, y: number, z: number) {
    return this.add('c', x, y, z);
  }

  link(x: number, y: number, z: number) {
    return this.add('l', x, y, z);
  }

  retract(): void {
    const { at, heights } = this;
    if (at && at.z < heights.retract) this.add('r', at.x, at.y, heights.retract);
  }

  rapidTo(x: number, y: number): void {
    this.retract();
    this.add('r', x, y, this.at?.z ?? this.heights.clearance);
  }

  plungeTo(x: number, y: number, z: number, feedHeight = this.heights.feed) {
    const { at } = this;
    if (!at || Math.hypot(at.x - x, at.y - y) > 1e-6 || at.z < z) this.rapidTo(x, y);
    const from = Math.max(z, feedHeight);
    if (this.at!.z > from) this.add('r', x, y, from);
    return this.add('p', x, y, z);
  }

  finish(): Toolpath {
    const { at } = this;
    if (at) this.add('r', at.x, at.y, this.heights.clearance);
    const feed = this.op.feed || this.tool.feed || 1000;
    const { moves, cutLength, rapidLength } = this;
    return { moves, length: cutLength + rapidLength, time: cutLength / feed + rapidLength / RAPID };
  }
}

/** To the right of the first side; to its left where `lead` is negative. */
export function leadPoint([first, second]: Loop, lead: number): Vec2 {
  const along: Vec2 = second ? unit(sub(second, first)) : [1, 0];
  return add(first, mul(perp(along), -lead));
}

/** Once round, from the first point, where the tool stands. */
export function goRound(path: Path3, loop: Loop, z: number): void {
  for (let i = 1; i <= loop.length; i++) path.cut(...loop[i % loop.length], z);
}

export function cutLoop(path: Path3, loop: Loop, z: number, near?: Vec2, lead = 0): void {
  if (near) loop = startNear(loop, near);
  path.plungeTo(...leadPoint(loop, lead), z);
  path.link(...loop[0], z);
  goRound(path, loop, z);
}

export function cutRun(path: Path3, run: Vec3[]): void {
  path.plungeTo(...run[0]);
  for (const point of run) path.cut(...point);
}

/** Each at one height, with a retract after it. */
export function cutRuns(path: Path3, runs: Vec2[][], z: number): void {
  for (const run of runs) {
    cutRun(
      path,
      run.map(([x, y]): Vec3 => [x, y, z]),
    );
    path.retract();
  }
}
