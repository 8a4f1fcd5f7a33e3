// New setups and operations, and where a setup's stock and origin lie.
import { random36 } from '../../base/ids';
import { add, len, sub, type Vec3 } from '../../base/vec';
import { OP_TYPES, type OpKind } from './kinds';
import type { Box, CamBody, CamOperation, CamSetup } from './types';

// biome-ignore format: a list
export const BOX_POINTS = [
  'Top center', 'Top front left', 'Top front right', 'Top back left', 'Top back right',
  'Top front center', 'Top back center', 'Top left center', 'Top right center',
  'Bottom center', 'Bottom front left', 'Bottom front right', 'Bottom back left', 'Bottom back right',
];

export const camId = (): string => `t${random36(6)}`;

export const newSetup = (n = 1, bodies: string[] = []): CamSetup => ({
  id: camId(),
  name: `Setup${n}`,
  type: 'milling',
  bodies,
  stock: { mode: 'relative', side: 1, top: 1, bottom: 0, round: 0, fixed: null },
  wcs: { point: 'Top front left', flipX: false, flipY: false },
  ops: [],
  program: { number: 1001, name: '', comment: '' },
});

export function newOp(type: OpKind, n: number, tool: string): CamOperation {
  const { name, defaults } = OP_TYPES.get(type)!;
  // biome-ignore format: in their groups
  return {
    id: camId(), type, name: `${name}${n}`, tool,
    rpm: null, feed: null, plunge: null, coolant: 'flood',
    topRef: 'stock', bottomRef: 'model', clearance: 10, retractH: 5, feedH: 2,
    tolerance: 0.01, direction: 'climb', stepover: null, multiDepth: false, stepdown: 1, stockToLeave: 0, axialStock: 0,
    faces: null, holes: null, suppressed: false, toolpath: null, error: null,
    ...defaults,
  };
}

/** Without what is made again after loading. */
export function storedOp({ toolpath, faces, lostPicks, holes, sketchCurves, basis, ...kept }: CamOperation) {
  return kept;
}

export const bareOp = (op: CamOperation): CamOperation => ({
  ...structuredClone(storedOp(op)),
  toolpath: null,
  faces: null,
  holes: null,
});

export const boxSize = ({ min, max }: Box): Vec3 => [max[0] - min[0], max[1] - min[1], max[2] - min[2]];

export function bodiesBox(bodies: readonly { box: Box }[]): Box {
  const corner = (end: 'min' | 'max') =>
    [0, 1, 2].map(i => (bodies.length ? Math[end](...bodies.map(({ box }) => box[end][i])) : 0)) as Vec3;
  return { min: corner('min'), max: corner('max') };
}

/** A fixed box goes with the part that it was laid around, but stays when only other bodies are shown. */
export function carryStock(setup: CamSetup, parts: readonly Pick<CamBody, 'key' | 'box'>[]): void {
  const { fixed, mode, around } = setup.stock;
  if (mode !== 'fixed' || !fixed || !parts.length) return;
  const { min, max } = bodiesBox(parts);
  const foot: Vec3 = [(min[0] + max[0]) / 2, (min[1] + max[1]) / 2, min[2]];
  const bodies = parts.map(({ key }) => key).join();
  const isSame = around?.bodies === bodies;
  const by: Vec3 = isSame ? sub(foot, around.foot) : [0, 0, 0];
  if (isSame && len(by) < 1e-6) return;
  const moved = { min: add(fixed.min, by), max: add(fixed.max, by) };
  // Nothing below a setup is changed in place: steps to undo share it.
  setup.stock = { ...setup.stock, fixed: moved, around: { bodies, foot } };
}

export function stockBox({ stock }: CamSetup, bodies: readonly { box: Box }[]): Box {
  if (stock.mode === 'fixed' && stock.fixed) return structuredClone(stock.fixed);
  const { min, max } = bodiesBox(bodies);
  const { side, top, bottom } = stock;
  return {
    min: [min[0] - side, min[1] - side, min[2] - bottom],
    max: [max[0] + side, max[1] + side, max[2] + top],
  };
}

export function wcsOrigin({ wcs }: CamSetup, { min, max }: Box): Vec3 {
  const point = wcs.point || 'Top front left';
  const along = (i: number, low: string, high: string) =>
    point.includes(low) ? min[i] : point.includes(high) ? max[i] : (min[i] + max[i]) / 2;
  return [along(0, 'left', 'right'), along(1, 'front', 'back'), point.startsWith('Top') ? max[2] : min[2]];
}

/** A program has one origin: where it turns, drills too count from the middle of the front face. */
export function latheOrigin(ops: CamOperation[]): Vec3 | undefined {
  const lathe = ops.find(op => !op.suppressed && op.toolpath?.lathe)?.toolpath?.lathe;
  return lathe && [lathe.cx, lathe.cy, lathe.zFront];
}

/** The way of the work X and Y axes. They turn together: one flipped alone would cut the mirror image. */
export const wcsSign = ({ wcs }: CamSetup): 1 | -1 => (wcs.flipX || wcs.flipY ? -1 : 1);
