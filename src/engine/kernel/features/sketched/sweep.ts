// Areas of a sketch led along a curve of another, with a guide rail if there is one.
import type { ProfilePick } from '../../../sketchcore/types';
import { applyOp } from '../../bodies';
import type { SweepOptions } from '../../occt';
import { chainWire, pickChain, profileOf, profilesOf, unite } from '../../profiles';
import type { BuiltSketch, FeatureRecord } from '../../types';
import { led, ledSheet } from './along-path';
import { describeFeature, feature } from '../registry';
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
  if (f.surface) {
    addSurface(
      bodies,
      f,
      profiles.map(({ wire }) => ledSheet(wire, sketch.plane.n, path, options)),
      'lead the path farther apart, or make the profile smaller',
    );
    return;
  }
  if (profiles.some(profile => !profile.closed))
    throw new Error('The profile must be a closed shape for a solid sweep');
  const solids = profiles.map(({ wire, holes }) =>
    withHoles(
      led(wire, sketch.plane.n, path, options),
      holes.map(hole => () => led(hole, sketch.plane.n, path, options)),
    ),
  );
  applyOp(bodies, unite(solids), f.op ?? 'new', f.id);
});
