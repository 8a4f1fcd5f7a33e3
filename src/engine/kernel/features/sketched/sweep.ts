// Areas of a sketch led along a curve of another, with a guide rail if there is one.
import { m4I } from '../../../../base/vec';
import type { ProfilePick } from '../../../sketchcore/types';
import { applyOp } from '../../bodies';
import { moved, type SweepOptions } from '../../occt';
import { chainWire, pickChain, profileOf, profilesOf, unite } from '../../profiles';
import type { BuiltSketch, FeatureRecord, KernelShape } from '../../types';
import { led, ledSheet, squareOn } from './along-path';
import { describeFeature, feature } from '../registry';
import { callByCurves } from '../side-names';
import { addSurface, sketchOf, withHoles } from './sketch-based';

declare module '../../types' {
  interface FeatureFields {
    sweep: ProfilePick & {
      sketch: string;
      path: string;
      pathEntity?: string | null;
      rail?: string;
      railEntity?: string;
      orientation?: string;
      transition?: string;
      frenet?: boolean;
      surface?: boolean;
    };
  }
}

const curveIn = (sketch: BuiltSketch, entity?: string | null) => chainWire(sketch, pickChain(sketch, entity));

/**
 * Square and parallel exclude each other, and square is taken unless the orientation is
 * 'parallel'. `frenet` is passed on only when there is no guide rail.
 */
function optionsOf(f: FeatureRecord, sketches: Record<string, BuiltSketch>): SweepOptions {
  const parallel = f.orientation === 'parallel';
  const options: SweepOptions = { parallel, square: !parallel, transition: f.transition || 'right' };
  if (!f.rail) return { ...options, frenet: !!f.frenet };
  return {
    ...options,
    rail: curveIn(sketchOf(sketches, f.rail, 'Guide rail sketch is missing'), f.railEntity),
  };
}

describeFeature('sweep', { fromAreas: true });
feature('sweep', (f, bodies, sketches) => {
  const sketch = sketchOf(sketches, f.sketch, 'Profile sketch is missing');
  const path = curveIn(sketchOf(sketches, f.path, 'Path sketch is missing'), f.pathEntity);
  const profiles = profilesOf(profileOf(sketch, f));
  const options = optionsOf(f, sketches);
  const wires = profiles.map(({ wire }) => wire);
  // A parallel sweep keeps the section as drawn, so the turn is the identity. Otherwise one turn
  // is found for the wires together, which keeps their places to one another.
  const { turn, n } = options.parallel
    ? { turn: m4I(), n: sketch.plane.n }
    : squareOn(wires, sketch.plane.n, path);
  // `callByCurves` gets the section after its turn, the same shape that was led, not the wire as
  // drawn.
  const called = (wire: KernelShape, lead: (section: KernelShape) => KernelShape) => {
    const section = moved(wire, turn);
    return callByCurves(lead(section), section);
  };
  // Sheets are led from the outlines alone, without their holes. This branch returns ahead of the
  // check for closed profiles, so an open one can still become a surface.
  if (f.surface) {
    addSurface(
      bodies,
      f,
      wires.map(wire => called(wire, section => ledSheet(section, n, path, options))),
      'lead the path farther apart, or make the profile smaller',
    );
    return;
  }
  if (profiles.some(profile => !profile.closed))
    throw new Error('The profile must be a closed shape for a solid sweep');
  const solid = (wire: KernelShape) => called(wire, section => led(section, n, path, options));
  // Holes share the turn, path and options of their outline. They are handed over as functions
  // because `withHoles` makes each in its own attempt, so a failure costs that hole and not the
  // sweep.
  const solids = profiles.map(({ wire, holes }) =>
    withHoles(
      solid(wire),
      holes.map(hole => () => solid(hole)),
    ),
  );
  applyOp(bodies, unite(solids), f.op ?? 'new', f.id);
});
