// Small parts in their stock, and operations on them.
import type { Vec3 } from '../../base/vec';
import { boxBetween, cylinder } from '../kernel/occt';
import type { KernelShape } from '../kernel/types';
import { camBody } from './bodies';
import { makeContext } from './context';
import { generate } from './generate';
import type { OpKind } from './kinds';
import { newOp, newSetup } from './records';
import { defaultTools } from './sample-tools';
import type { CamOperation, MachiningContext } from './types';

export const block = (x: number, y: number, z: number, [a, b, c]: Vec3 = [0, 0, 0]) =>
  boxBetween([a, b, c], [a + x, b + y, c + z]);

export const post = (dia: number, x: number, y: number, from: number, to: number) =>
  cylinder(dia / 2, to - from, [x, y, from], [0, 0, 1]);

export const contextOf = (...shapes: KernelShape[]): MachiningContext =>
  makeContext(
    newSetup(),
    shapes.map((shape, i) => camBody({ key: `b${i}`, shape })),
    defaultTools(),
  );

/** Generated with the sample tool of that number. */
export const machined = (
  ctx: MachiningContext,
  kind: OpKind,
  tool: number,
  more: Partial<CamOperation> = {},
) => generate({ ...newOp(kind, 1, `tool${tool}`), ...more }, ctx);
