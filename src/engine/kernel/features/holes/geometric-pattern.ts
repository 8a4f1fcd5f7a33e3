// A sketched area filled with round, hexagonal or square holes, all cut at once.
import { calledBody, evaluation, orNone, sizeOr, warn } from '../../evaluation';
import { add, scale, type Vec3 } from '../../../../base/vec';
import { polar, TAU } from '../../../../base/vec2';
import { profileRegions } from '../../../arrange';
import type { ProfilePick } from '../../../sketchcore/types';
import { applyOp, lengthThrough, restsOn } from '../../bodies';
import {
  circleWire,
  compound,
  extrude,
  flatFace,
  fuse,
  holdsPoint,
  polygonFace,
  translated,
} from '../../occt';
import { offsetPlane, toWorld } from '../../planes';
import { facesNear } from '../../picks';
import { onPlane } from '../../profiles';
import type { BodyRecord, KernelShape } from '../../types';
import { openCopper } from './copper-open';
import { cornerRadius, gridCentres, type HoleGrid, rowPitch } from './hole-grid';
import { describeFeature, feature } from '../registry';
import { sketchOf } from '../sketched/sketch-based';

declare module '../../types' {
  interface FeatureFields {
    geopattern: ProfilePick &
      HoleGrid & { sketch: string; through?: boolean; depth?: number; flip?: boolean };
  }
}

/** The holes begin this far above the sketch, so that no skin is left on them. */
const ABOVE = 0.01;

describeFeature('geopattern', { fromAreas: true });
feature('geopattern', (f, bodies, sketches) => {
  const sketch = sketchOf(sketches, f.sketch);
  const regions = profileRegions(sketch, f);
  if (!regions.length) throw new Error('Pick the closed sketch shape to fill with the pattern');
  const grid: HoleGrid = {
    ...f,
    size: Number(f.size),
    spacing: Number(f.spacing),
    margin: orNone(f.margin, 'distance from the edge'),
  };
  const centres = gridCentres(regions, grid);

  const way = f.flip ? 1 : -1;
  const places = centres.map(centre => toWorld(sketch.plane, centre));
  const depth = f.through ? lengthThrough(bodies, ...places) : Math.abs(sizeOr(f.depth, 1, 'depth'));
  const start = offsetPlane(sketch.plane, -way * ABOVE);
  const punch = extrude(
    onPlane(holeShape(grid), { ...start, o: [0, 0, 0] }),
    scale(start.n, way * (depth + ABOVE)),
  );
  const into = scale(sketch.plane.n, way);
  const punches = centres.map(centre => translated(punch, toWorld(start, centre)));
  const isHome = ({ shape }: BodyRecord) => places.some(p => !facesNear(shape, p, 1e-4).next().done);
  if (evaluation.CUR) evaluation.CUR.home = bodies.filter(isHome).map(({ key }) => key);
  const except = bodies.filter(b => restsOn(b, sketch.plane.o, into));
  const closed = f.through && coverOf(bodies, except, add(places[0], scale(into, -2 * ABOVE)));
  applyOp(bodies, rowsMeet(grid) ? fuse(punches) : compound(punches), 'cut', f.id, { except });
  if (closed && closed.body.shape !== closed.shape)
    warn(
      `Holes begin inside ${calledBody(closed.body)} and stay closed on the side of the sketch — put the sketch on its surface`,
    );
  openCopper(
    bodies,
    punches.map((tool, i) => ({ tool, p: places[i], into })),
  );
});

/** The body that goes on above the sketch, as one does whose floor has become thicker, and its shape before the cut. */
function coverOf(bodies: readonly BodyRecord[], except: readonly BodyRecord[], above: Vec3) {
  const body = bodies.find(b => !except.includes(b) && !b.shape.faceted && holdsPoint(b.shape, above));
  return body && { body, shape: body.shape };
}

/** Hexagons turn their flats to their neighbours in the row, so that a honeycomb has even walls. */
function holeShape(grid: HoleGrid): KernelShape {
  const sides = grid.shape === 'hex' ? 6 : grid.shape === 'square' ? 4 : 0;
  if (!sides) return flatFace(circleWire([0, 0], grid.size / 2));
  return polygonFace(
    Array.from({ length: sides }, (_, i) => [
      ...polar([0, 0], cornerRadius(grid), (TAU * (i + 0.5)) / sides),
      0,
    ]),
  );
}

/** Staggered squares, and hexagons in a straight grid, can reach into the next row. */
const rowsMeet = (grid: HoleGrid): boolean =>
  grid.layout === 'grid'
    ? grid.shape === 'hex' && 2 * cornerRadius(grid) > grid.spacing - 1e-6
    : grid.shape === 'square' && grid.size > rowPitch(grid) - 1e-6;
