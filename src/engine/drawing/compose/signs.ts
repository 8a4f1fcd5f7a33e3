// The signs of geometric tolerances as strokes: few fonts have them, and no file can count on one that does.
import { inSteps, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { polar } from '../../../base/vec2';

// biome-ignore format: a table
export const GDT_SYMBOLS: [sign: string, name: string][] = [
  ['⏤', 'Straightness'], ['⏥', 'Flatness'], ['○', 'Circularity'], ['⌭', 'Cylindricity'],
  ['⌒', 'Profile of a line'], ['⌓', 'Profile of a surface'], ['∠', 'Angularity'], ['⟂', 'Perpendicularity'],
  ['∥', 'Parallelism'], ['⌖', 'Position'], ['◎', 'Concentricity'], ['⌯', 'Symmetry'],
  ['↗', 'Circular runout'], ['⌰', 'Total runout'],
];
/** Tolerances of form take no datums. */
export const GDT_FORM = new Set(GDT_SYMBOLS.slice(0, 4).map(([sign]) => sign));

/** In font sizes. */
export const SIGN_WIDTH = 1.2;

const path = (...xy: number[]): Vec2[] => xy.flatMap((x, i): Vec2[] => (i % 2 ? [] : [[x, xy[i + 1]]]));
const arc = (r: number, degrees = 360, y = 0) =>
  inSteps(24).map(t => polar([0, y], r, toRadians(t * degrees)));
const arrow = (x: number) => [
  path(x - 0.25, -0.45, x + 0.25, 0.45),
  path(x + 0.17, 0.1, x + 0.25, 0.45, x - 0.01, 0.2, x + 0.17, 0.1),
];

/** In font sizes, about the middle of a capital. */
export const SIGNS = new Map<string, Vec2[][]>([
  ['⏤', [path(-0.5, 0, 0.5, 0)]],
  ['⏥', [path(-0.55, -0.28, 0.25, -0.28, 0.55, 0.28, -0.25, 0.28, -0.55, -0.28)]],
  ['○', [arc(0.42)]],
  ['⌭', [arc(0.28), path(-0.58, -0.45, -0.06, 0.45), path(0.06, -0.45, 0.58, 0.45)]],
  ['⌒', [arc(0.5, 180, -0.25)]],
  ['⌓', [arc(0.5, 180, -0.25), path(-0.5, -0.25, 0.5, -0.25)]],
  ['∠', [path(0.5, 0.3, -0.5, -0.3, 0.5, -0.3)]],
  ['⟂', [path(-0.5, -0.42, 0.5, -0.42), path(0, -0.42, 0, 0.42)]],
  ['∥', [path(-0.45, -0.42, 0.05, 0.42), path(-0.05, -0.42, 0.45, 0.42)]],
  ['⌖', [arc(0.32), path(-0.55, 0, 0.55, 0), path(0, -0.55, 0, 0.55)]],
  ['◎', [arc(0.45), arc(0.27)]],
  ['⌯', [path(-0.55, 0, 0.55, 0), path(-0.3, 0.25, 0.3, 0.25), path(-0.3, -0.25, 0.3, -0.25)]],
  ['↗', arrow(0)],
  ['⌰', [...arrow(-0.28), ...arrow(0.28), path(-0.53, -0.45, 0.03, -0.45)]],
  ['Ⓜ', [arc(0.52), path(-0.24, -0.27, -0.24, 0.27, 0, -0.12, 0.24, 0.27, 0.24, -0.27)]],
  ['Ⓛ', [arc(0.52), path(-0.15, 0.29, -0.15, -0.26, 0.21, -0.26)]],
]);
