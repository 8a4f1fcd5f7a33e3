// Free forms: a cage of points whose smooth surface becomes bodies.
import { type Hook, hook } from '../../../base/hook';
import { applyOp } from '../bodies';
import { nextBodyName, warn } from '../evaluation';
import { attempt, isKind, thickenShell } from '../occt';
import type { KernelShape } from '../types';
import { feature } from './registry';

export interface FormCage {
  verts: [number, number, number][];
  faces: number[][];
  creases: string[];
  frozen: number[];
}

/** The smooth surface of a cage as solids or, where it is open, sheets. Free-form modelling fills this hook. */
export const cageToBRep: Hook<(cage: FormCage, options: { levels: number }) => { shapes: KernelShape[] }> =
  hook(() => {
    throw new Error('Free-form modelling is not loaded');
  });

feature('form', (f, bodies) => {
  if (!f.cage?.faces?.length) return;
  const wall = Number(f.thicken) || 0;
  cageToBRep(f.cage, { levels: f.levels ?? 3 }).shapes.forEach((shape, i) => {
    const key = i ? `${f.id}:${i}` : f.id;
    const body = wall > 0 ? thickened(shape, wall) : shape;
    if (isKind(body, 'solid')) applyOp(bodies, body, i ? 'new' : (f.op ?? 'new'), key);
    else bodies.push({ key, name: nextBodyName(), shape: body, surface: true });
  });
});

function thickened(shape: KernelShape, wall: number): KernelShape {
  if (isKind(shape, 'solid')) return shape;
  const solid = attempt(() => thickenShell(shape, wall));
  if (!solid) warn('The form could not be thickened — it stays a surface');
  return solid ?? shape;
}
