// The round holes along Z, as the hole table lists them.
import { camBody } from '../cam/bodies';
import { makeContext } from '../cam/context';
import { newSetup } from '../cam/records';
import type { RecognizedHole } from '../cam/types';
import type { KernelShape } from '../kernel/types';

type Body = { key: string; shape: KernelShape };

const known = new WeakMap<KernelShape, RecognizedHole[]>();

export function holesOf(body: Body): RecognizedHole[] {
  if (!known.has(body.shape)) known.set(body.shape, makeContext(newSetup(), [camBody(body)], []).holes());
  return known.get(body.shape)!;
}
