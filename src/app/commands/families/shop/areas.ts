// Geometric Pattern and Rest: a sketched area filled with holes, or made a flat seat.
import { profileRegions } from '../../../../engine/arrange';
import { gridCentres, type HoleGrid } from '../../../../engine/kernel/features/holes/hole-grid';
import { A } from '../../../state';
import { neededAreas } from '../../kit/needed';
import { check, choice, info, length, pickMany } from '../../kit/rows';
import { areasOf, hideSketch, showSketch } from '../../kit/sketch-based';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

/** From this many holes on, cutting them takes long enough to be told of. */
const MANY_HOLES = 100;

function holeCount(v: HoleGrid & { sketch: string | null; profiles: number[] }): number {
  const sketch = v.sketch && v.profiles.length ? A.result.sketches[v.sketch] : null;
  if (!sketch) return 0;
  try {
    return gridCentres(profileRegions(sketch, { profiles: v.profiles, profileV: 2 }), v).length;
  } catch {
    return 0; // the preview says why
  }
}

const geopattern = command({
  name: 'Geometric Pattern',
  icon: 'pattern',
  tip: 'Fills a sketched area with holes.',
  feature: 'geopattern',
  defaults: (record: Edited<'geopattern'>) => ({
    ...areasOf(record),
    shape: record?.shape ?? 'circle',
    size: record?.size ?? 3,
    spacing: record?.spacing ?? 5,
    layout: record?.layout ?? 'stagger',
    margin: record?.margin ?? 1,
    through: record ? !!record.through : true,
    depth: record?.depth ?? 2,
    flip: !!record?.flip,
  }),
  fields: () => [
    pickMany('profiles', 'Area', 'profiles', 'the closed sketch shape to fill with holes'),
    choice('shape', 'Hole Shape', ['circle', 'Round'], ['hex', 'Hexagon'], ['square', 'Square']),
    {
      ...length('size', '', 0.5),
      label: v => (v.shape === 'circle' ? 'Hole Diameter' : 'Hole Size (across flats)'),
    },
    length('spacing', 'Spacing (centre to centre)', 0.5),
    choice('layout', 'Layout', ['stagger', 'Staggered rows (honeycomb)'], ['grid', 'Straight grid']),
    length('margin', 'Keep Back from the Edge', 0.5),
    check('through', 'Through the Whole Part'),
    { ...length('depth', 'Depth'), when: v => !v.through },
    check('flip', 'Cut the Other Way'),
    info(
      'Fills the sketched area with a grid of holes: vents, speaker grilles, drain holes. Only whole holes that fit inside the shape are made.',
    ),
  ],
  build: v =>
    made('geopattern', {
      name: 'Geometric Pattern',
      ...v,
      ...neededAreas(v, 'Pick the closed sketch shape to fill'),
    }),
  status({ values }) {
    const holes = holeCount(values);
    return holes < MANY_HOLES ? '' : `Cutting ${holes} holes…`;
  },
  onOpen: showSketch,
  after: hideSketch,
});

const rest = command({
  name: 'Rest',
  icon: 'boss',
  tip: 'Makes a flat seat on a sloped or curved surface.',
  feature: 'rest',
  defaults: (record: Edited<'rest'>) => ({
    ...areasOf(record),
    depth: record?.depth ?? 10,
    flip: !!record?.flip,
  }),
  fields: () => [
    pickMany('profiles', 'Shape', 'profiles', 'the closed sketch shape of the rest'),
    length('depth', 'Fill Down By', 1),
    check('flip', 'Flip (the part is on the other side)'),
    info(
      'Makes a flat seat on a sloped or curved surface. Sketch its outline on a plane where the seat should be: inside that shape everything above the plane is cleared, and below it the part is filled in down to the depth you give.',
    ),
  ],
  build: v =>
    made('rest', { name: 'Rest', ...v, ...neededAreas(v, 'Pick the closed sketch shape of the rest') }),
  onOpen: showSketch,
  after: hideSketch,
});

addCommands({ geopattern, rest });
