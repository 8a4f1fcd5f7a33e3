// The round holes along Z, as the hole table lists them.
import type { Mat4 } from '../../base/vec';
import { camBody } from '../cam/bodies';
import { makeContext } from '../cam/context';
import { newSetup } from '../cam/records';
import type { RecognizedHole } from '../cam/types';
import { moved } from '../kernel/occt';
import type { KernelShape } from '../kernel/types';

type Body = { key: string; shape: KernelShape };

const known = new WeakMap<KernelShape, RecognizedHole[]>();

const turned = new WeakMap<KernelShape, { pose: string; shape: KernelShape }>();

/** The body as a view draws it, the same one each time. */
export function asDrawn<B extends Body>(body: B, pose?: Mat4): B {
  if (!pose) return body;
  let found = turned.get(body.shape);
  if (found?.pose !== `${pose}`)
    turned.set(body.shape, (found = { pose: `${pose}`, shape: moved(body.shape, pose) }));
  return { ...body, shape: found.shape };
}

export function holesOf(body: Body): RecognizedHole[] {
  if (!known.has(body.shape)) known.set(body.shape, makeContext(newSetup(), [camBody(body)], []).holes());
  return known.get(body.shape)!;
}
