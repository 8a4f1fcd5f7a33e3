// Round, square and triangular sections led along a curve: coils along a screw line, pipes along a sketch.
import type { Vec3 } from '../../../../base/vec';
import { applyOp } from '../../bodies';
import { lengthOr, warn } from '../../evaluation';
import {
  circleWire,
  edgesOf,
  helix,
  moved,
  pointOnEdge,
  polylineWire,
  type SweepOptions,
  tangentAt,
} from '../../occt';
import { planeFromNormal } from '../../planes';
import { chainWire, onPlane, pickChain } from '../../profiles';
import type { KernelShape } from '../../types';
import { led, squareOn } from './along-path';
import { feature } from '../registry';
import { sketchOf, withHoles } from './sketch-based';

declare module '../../types' {
  interface FeatureFields {
    /** `section` is the width of the wire. */
    coil: {
      at?: Vec3;
      radius?: number;
      pitch?: number;
      height?: number;
      section?: number;
      sectionType?: string;
      lefthand?: boolean;
      /** What was typed in place of the pitch or the height, and beside which of them. */
      turns?: number;
      turnsWith?: 'height' | 'pitch';
    };
    pipe: {
      path: string;
      pathEntity?: string | null;
      diameter?: number;
      sectionType?: string;
      hollow?: boolean;
      thickness?: number;
    };
  }
}

interface Section {
  /** A circle has none. */
  corners: number;
  /** How far it reaches from its middle, for a width of 1. */
  radius: number;
}
const ROUND: Section = { corners: 0, radius: 0.5 };
const SECTIONS: Record<string, Section> = {
  square: { corners: 4, radius: Math.SQRT1_2 },
  triangle: { corners: 3, radius: 0.5 },
};

feature('coil', (f, bodies) => {
  const pitch = lengthOr(f.pitch, 4, 'pitch');
  const height = lengthOr(f.height, 20, 'height');
  const width = lengthOr(f.section, 2, 'section');
  const radius = lengthOr(f.radius, 10, 'radius');
  const path = helix(pitch, height, radius, f.at ?? [0, 0, 0], [0, 0, 1], !!f.lefthand);
  const coil = ledSection(SECTIONS[f.sectionType ?? ''] ?? ROUND, width, path, { frenet: true });
  // Steep turns come nearer to each other than their pitch.
  const lean = Math.cos(Math.atan(pitch / (2 * Math.PI * radius)));
  if (height > pitch * lean ** 2 && width >= pitch * lean) warn('The turns of the coil run into each other');
  applyOp(bodies, coil, f.op ?? 'new', f.id);
});

feature('pipe', (f, bodies, sketches) => {
  const sketch = sketchOf(sketches, f.path, 'Path sketch is missing');
  const path = chainWire(sketch, pickChain(sketch, f.pathEntity));
  const section = f.sectionType === 'square' ? SECTIONS.square : ROUND;
  const pipe = (width: number) => ledSection(section, width, path, { square: true, transition: 'round' });
  const diameter = lengthOr(f.diameter, 6, 'diameter');
  const wall = f.hollow ? Number(f.thickness) || 0 : 0;
  const bore = diameter - 2 * wall;
  if (wall > 0 && !(bore > 0)) warn('The wall is so thick that it fills the pipe — it is solid');
  else if (f.hollow && !(wall > 0))
    warn('The wall of the hollow pipe has no thickness, so the pipe is solid');
  const solid = withHoles(pipe(diameter), wall > 0 && bore > 0 ? [() => pipe(bore)] : []);
  applyOp(bodies, solid, f.op ?? 'new', f.id);
});

/** A section set square to the start of a path and led along it. */
function ledSection({ corners, radius }: Section, width: number, path: KernelShape, options: SweepOptions) {
  const reach = radius * width;
  const [first] = edgesOf(path);
  const plane = planeFromNormal(pointOnEdge(first, 0), tangentAt(first, 0));
  const corner = (i: number): Vec3 => {
    const a = (2 * Math.PI * (i + 0.5)) / corners;
    return [reach * Math.cos(a), reach * Math.sin(a), 0];
  };
  const outline = corners
    ? polylineWire(Array.from({ length: corners + 1 }, (_, i) => corner(i)))
    : circleWire([0, 0], reach);
  const section = onPlane(outline, plane);
  if (!options.square) return led(section, plane.n, path, options);
  const { turn, n } = squareOn([section], plane.n, path);
  return led(moved(section, turn), n, path, options);
}

/** A round bar along a path, its corners rounded. */
export const roundPipe = (diameter: number, path: KernelShape): KernelShape =>
  ledSection(ROUND, diameter, path, { square: true, transition: 'round' });
