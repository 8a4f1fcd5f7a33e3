// Revolve: areas or an open curve of a sketch, turned about an axis.
import { Wanted } from '../../kit/needed';
import { mid } from '../../../../base/vec';
import type { FeatureOf } from '../../../../engine/kernel/types';
import type { SelectionItem } from '../../../selection/types';
import { looseEndsOf } from '../../../display/loose-ends';
import { axisRefOf, curveOf, storedEdge } from '../../kit/picks';
import { profSel } from '../../kit/profiles';
import { firstOp, opOf, OPS } from '../../kit/shared-fields';
import {
  firstSketch,
  hideSketch,
  openOutline,
  profileWanted,
  showSketch,
  sketchField,
  type SketchPicks,
  storedSketch,
} from '../../kit/sketch-based';
import { addCommands, command, made } from '../../table';
import type { FieldOf } from '../../types';

type Axis = NonNullable<FeatureOf<'revolve'>['axis']>;

interface AxisValues {
  axis: 'x' | 'y';
  axisPick: SelectionItem[];
  stored?: { item: SelectionItem; axis: Axis };
}
interface Values extends SketchPicks, AxisValues {
  type: 'solid' | 'surface';
  project: boolean;
  extent: 'full' | 'angle';
  angle: number;
  op: string;
}

function defaults(record: FeatureOf<'revolve'> | null): Values {
  if (!record) {
    return {
      type: 'solid',
      ...firstSketch(),
      axisPick: [],
      axis: 'y',
      project: true,
      extent: 'full',
      angle: 360,
      op: firstOp(),
    };
  }
  const angle = record.angle ?? 360;
  return {
    ...storedSketch(record),
    ...storedAxis(record.axis ?? 'y'),
    type: record.surface ? 'surface' : 'solid',
    project: true,
    extent: angle >= 360 && !record.exprs?.angle ? 'full' : 'angle',
    angle,
    op: record.op ?? 'new',
  };
}

/** An axis that is none of the sketch's own shows as a pick and goes back as it was. */
function storedAxis(axis: Axis): AxisValues {
  if (axis === 'x' || axis === 'y') return { axis, axisPick: [] };
  const named = typeof axis === 'string' ? { ref: axis } : axis;
  const item: SelectionItem =
    'line' in named
      ? { kind: 'curve', sketch: named.sketch, entity: named.line }
      : 'a' in named
        ? storedEdge(named.r ? named.a : mid(named.a, named.b))
        : { kind: 'axis', id: named.ref };
  return { axis: 'y', axisPick: [item], stored: { item, axis } };
}

const surface = (v: Values) => v.type === 'surface';

const fields = (): FieldOf<Values>[] => [
  {
    key: 'type', type: 'icons', label: 'Type',
    options: [['solid', 'revolve', 'Solid'], ['surface', 'revolvesurf', 'Surface']],
  },
  { key: 'profiles', type: 'sel', filter: 'profiles', label: 'Profile', hint: 'profile' },
  {
    key: 'curve', type: 'sel', filter: 'curves', single: true, label: 'Open Curve',
    hint: 'an open sketch curve (surface only)', when: surface,
  },
  openOutline(v => !surface(v)),
  sketchField(),
  {
    key: 'axisPick', type: 'sel', filter: 'axes', single: true, label: 'Axis',
    hint: 'a sketch line, an edge or a construction axis (or pick a sketch axis below)', sketchLines: true,
  },
  {
    key: 'axis', type: 'select', label: 'Sketch Axis', when: v => !v.axisPick.length,
    options: [['y', 'Sketch Y axis', 'axis'], ['x', 'Sketch X axis', 'axis']],
  },
  { key: 'project', type: 'check', label: 'Project Axis', idle: true },
  {
    key: 'extent', type: 'select', label: 'Type',
    options: [['full', 'Full', 'revolve'], ['angle', 'Angle', 'dimension']],
  },
  { key: 'angle', type: 'number', label: 'Angle', unit: 'deg', when: v => v.extent === 'angle' },
  { key: 'op', type: 'select', label: 'Operation', options: OPS, idle: surface },
]; // biome-ignore format: a table

const axisOf = (picked: SelectionItem): Axis =>
  picked.kind === 'curve' ? { sketch: picked.sketch, line: picked.entity } : (axisRefOf(picked) as Axis);

function build(v: Values) {
  const [picked] = v.axisPick;
  const axis = !picked ? v.axis : picked === v.stored?.item ? v.stored.axis : axisOf(picked);
  const turn = { name: 'Revolve', axis, angle: v.extent === 'full' ? 360 : v.angle };
  const curve = surface(v) ? curveOf(v.curve) : null;
  if (curve)
    return made('revolve', { ...turn, surface: true, sketch: curve.sketch, profileChain: curve.entity });
  if (surface(v) && !(v.sketch && v.profiles.length)) throw new Wanted('Pick a profile or an open curve');
  if (!v.sketch) throw new Wanted('Pick a sketch');
  const profiles = profSel(v.sketch, v.profiles);
  if (!profiles && !v.profiles.length && looseEndsOf(v.sketch).length) throw profileWanted(v.sketch);
  return made('revolve', {
    ...turn,
    sketch: v.sketch,
    profiles,
    ...(surface(v) ? { surface: true } : { op: opOf(v.op) }),
  });
}

addCommands({
  revolve: command<Values, 'revolve'>({
    name: 'Revolve',
    tip: 'Turns a closed shape or an open curve of a sketch about an axis.',
    icon: 'revolve',
    feature: 'revolve',
    defaults,
    fields,
    build,
    onOpen: showSketch,
    after: hideSketch,
  }),
});
