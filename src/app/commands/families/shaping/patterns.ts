// Circular Pattern and Pattern on Path.
import { needed, Wanted } from '../../kit/needed';
import { axisRefOf, bodiesFor, pickedBody, storedBody } from '../../kit/picks';
import { COMPUTE, holeOptions, PATTERN_TYPE } from '../../kit/shared-fields';
import { angle, choice, idle, length, pickOne, plain } from '../../kit/rows';
import { axisPicks, curvePicks, originAxis } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

const OBJECTS = pickOne('body', 'Objects', 'bodies', 'a body');
const QUANTITY = { ...plain('n', 'Quantity'), zero: 1 };
const whole = (quantity: number): number => Math.max(1, Math.trunc(quantity));

const cpattern = command({
  name: 'Circular Pattern',
  tip: 'Repeats a body or a hole around an axis.',
  feature: 'cpattern',
  presel: bodiesFor('body'),
  defaults(record: Edited<'cpattern'>) {
    const total = record?.angle ?? 360;
    const isFull = record?.full !== false && Math.abs(total) >= 360;
    return {
      ptype: record?.feature ? 'features' : 'bodies',
      body: storedBody(record?.body),
      feat: record?.feature ?? '',
      axis: axisPicks(record?.axis),
      axisName: originAxis(record?.axis) ?? 'z',
      atype: isFull ? 'full' : record?.sym ? 'sym' : 'partial',
      n: record?.n ?? 6,
      angle: total,
      compute: 'optimized',
    };
  },
  fields: () => [
    PATTERN_TYPE,
    { ...OBJECTS, when: v => v.ptype !== 'features' },
    {
      ...choice('feat', 'Feature', ...holeOptions()),
      when: v => v.ptype === 'features',
    },
    pickOne('axis', 'Axis', 'axes', 'an edge or construction axis (or pick one below)'),
    {
      ...choice(
        'axisName',
        'Origin Axis',
        ['z', 'Z axis', 'axis'],
        ['x', 'X axis', 'axis'],
        ['y', 'Y axis', 'axis'],
      ),
      when: v => !v.axis.length,
    },
    choice(
      'atype',
      'Type',
      ['full', 'Full', 'cpattern'],
      ['partial', 'Angle', 'dimension'],
      ['sym', 'Symmetric', 'mirror'],
    ),
    QUANTITY,
    { ...angle('angle', 'Total Angle'), zero: 360, when: v => v.atype !== 'full' },
    COMPUTE,
  ],
  build(v) {
    const ofHole = v.ptype === 'features';
    if (ofHole && !v.feat) throw new Wanted('Pick the Hole feature to pattern (Features works with holes)');
    return made('cpattern', {
      name: 'Circular Pattern',
      feature: ofHole ? v.feat : undefined,
      body: ofHole ? undefined : pickedBody(v),
      axis: v.axis.length ? axisRefOf(v.axis[0]) : v.axisName,
      n: whole(v.n),
      full: v.atype === 'full',
      angle: v.atype === 'full' ? 360 : v.angle,
      sym: v.atype === 'sym',
    });
  },
});

const pathpattern = command({
  name: 'Pattern on Path',
  tip: 'Repeats a body along a sketch curve.',
  feature: 'pathpattern',
  presel: bodiesFor('body'),
  defaults: (record: Edited<'pathpattern'>) => ({
    ptype: 'bodies',
    body: storedBody(record?.body),
    path: curvePicks(record?.path, record?.pathEntity),
    dtype: record?.extent === 'spacing' ? 'spacing' : 'extent',
    n: record?.n ?? 4,
    distance: record?.distance ?? 0,
    orientation: record?.orientation ?? 'identical',
    compute: 'optimized',
  }),
  fields: () => [
    idle(PATTERN_TYPE),
    OBJECTS,
    pickOne('path', 'Path', 'curves', 'a sketch curve'),
    choice('dtype', 'Distance Type', ['extent', 'Extent', 'dimension'], ['spacing', 'Spacing', 'pattern']),
    QUANTITY,
    {
      ...length('distance', ''),
      label: v => (v.dtype === 'spacing' ? 'Spacing' : 'Distance (0 = whole path)'),
    },
    choice(
      'orientation',
      'Orientation',
      ['identical', 'Identical', 'pattern'],
      ['path', 'Path Direction', 'sweep'],
    ),
    COMPUTE,
  ],
  build(v) {
    const body = pickedBody(v);
    const { sketch, entity } = needed(v.path, 'Pick the path', 'curve');
    return made('pathpattern', {
      name: 'Pattern on Path',
      body,
      path: sketch,
      pathEntity: entity,
      n: whole(v.n),
      extent: v.dtype,
      distance: v.distance,
      orientation: v.orientation,
    });
  },
});

addCommands({ cpattern, pathpattern });
