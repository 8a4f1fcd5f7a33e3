// Where the rims of round walls cross close to a corner, a scrap of one may stay as a line within the other wall. STEP files
// have no place for such lines, and the kernel ends when it comes to write one.
import type { KernelShape } from '../../types';
import { R } from '../runtime';
import { bordersOf, facesOf } from '../shape';

/** The shape itself, or a copy of it where its faces have such lines. */
export function withoutLinesWithin(shape: KernelShape): KernelShape {
  if (shape.faceted || !facesOf(shape).some(face => bordersOf(face).some(({ way }) => !way))) return shape;
  const text: string = shape.serialize();
  const topology = text.indexOf('\nTShapes ');
  return R.deserializeShape(text.slice(0, topology) + text.slice(topology).replace(WITHIN, ''));
}

/** In the kernel's own text: a part, by its number and place, that lies within another and bounds nothing. */
const WITHIN = /(?<=^|\s)i\d+ \d+ /gm;
