// Insert Fastener: a screw, nut, pin, bearing or gear from the library, in the size of the picked hole.
import { FASTENER_TYPES, fmtL, hasLength } from '../../../../engine/fasteners/names';
import { isInch, sizesFor } from '../../../../engine/fasteners/sizes';
import { moduleOf, teethOf } from '../../../../engine/fasteners/teeth';
import { fitOnce } from '../../kit/fitting';
import { needed } from '../../kit/needed';
import { angle, check, choice, length, pickOne, plain } from '../../kit/rows';
import { fixLen, sizeForEdge, stockLengths } from '../../kit/sizes';
import { edgePicks, pointPicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited, Option } from '../../types';

const defaults = (record: Edited<'fastener'>) => ({
  edge: edgePicks(record?.edge, record?.body),
  pt: pointPicks(record?.p),
  ftype: record?.ftype ?? 'shcs',
  size: String(record?.size ?? 'M3'),
  length: String(record?.length ?? 10),
  teeth: record?.teeth ?? 20,
  width: record?.width ?? 10,
  bore: record ? (record.bore ?? 0) : 8,
  angle: record?.angle ?? 0,
  flip: !!record?.flip,
  offset: record?.offset ?? 0,
  rides: !record || !!record.rides,
  _sizedFor: '',
});
type Values = ReturnType<typeof defaults>;

const isGear = (v: Values): boolean => v.ftype === 'gear';
const hasTeeth = (v: Values): boolean => isGear(v) || v.ftype === 'rack';

function changeType(v: Values): void {
  const sizes = sizesFor(v.ftype);
  if (!sizes.includes(v.size))
    v.size = (v.edge[0] && sizeForEdge(v.edge[0], v.ftype)) || (sizes[4] ?? sizes.at(-1));
  fixLen(v);
}

/** A length from a script need not be one that is stocked; it is shown all the same. */
const lengthOptions = (v: Values): Option[] =>
  [...new Set([...stockLengths(v.ftype, v.size), Number(v.length)])]
    .sort((a, b) => a - b)
    .map(mm => [String(mm), isInch(v.size) ? fmtL(v.size, mm) : `${mm} mm`]);

function gearText(v: Values): string {
  const [pitch, outside] = [0, 2].map(more => (moduleOf(v.size) * (teethOf(v.teeth) + more)).toFixed(2));
  return `Pitch diameter ${pitch} mm, outside ${outside} mm. Two gears mesh when their centres are (z1 + z2) × module ÷ 2 apart.`;
}

/** Where the part is seated. A hole that is picked anew gives its size too. */
function seatOf(v: Values) {
  const [edge] = v.edge;
  if (edge?.kind !== 'edge')
    return { p: needed(v.pt, 'Pick the round edge of a hole (or a point on a face)', 'point').point };
  fitOnce(v, edge.mid.map(x => x.toFixed(3)).join(), () => {
    const size = sizeForEdge(edge, v.ftype);
    if (!size || size === v.size) return;
    v.size = size;
    fixLen(v);
  });
  return { edge: edge.mid, body: edge.body ?? undefined };
}

const insfast = command<Values, 'fastener'>({
  name: 'Insert Fastener',
  title: 'Toolbox',
  tip: 'Puts a standard screw, nut, washer, pin, bearing or gear into a hole.',
  feature: 'fastener',
  defaults,
  fields: () => [
    pickOne('edge', 'Hole Edge', 'edges', 'the round edge of a hole (or shaft)'),
    { ...pickOne('pt', 'Or Point', 'points', 'a point on a face'), when: v => !v.edge.length },
    {
      ...choice('ftype', 'Type', ...FASTENER_TYPES.map(([type, label]): Option => [type, label, 'insfast'])),
      onChange: (_, cmd) => changeType(cmd.values),
    },
    {
      key: 'size',
      type: 'select',
      label: v => (hasTeeth(v) ? 'Module' : 'Size'),
      options: ({ values }) => sizesFor(values.ftype).map(size => [size, size]),
      onChange: (_, cmd) => fixLen(cmd.values),
    },
    {
      ...choice('length', 'Length'),
      options: cmd => lengthOptions(cmd.values),
      when: v => hasLength(v.ftype),
    },
    { ...plain('teeth', 'Teeth', 1), zero: 20, when: isGear },
    { ...length('width', 'Face Width'), zero: 10, when: hasTeeth },
    { ...length('bore', 'Bore Diameter'), otherwise: 0, when: isGear },
    { key: 'gearinfo', type: 'info', text: cmd => gearText(cmd.values), when: isGear },
    angle('angle', 'Rotate', 15),
    check('flip', 'Flip'),
    length('offset', 'Offset'),
  ],
  build(v) {
    const seat = seatOf(v);
    return made('fastener', {
      name: 'Fastener',
      ftype: v.ftype,
      size: v.size,
      length: Number(v.length ?? 10),
      ...seat,
      flip: v.flip,
      offset: v.offset,
      angle: v.angle,
      rides: v.rides || undefined,
      ...(hasTeeth(v) && { width: v.width }),
      ...(isGear(v) && { teeth: v.teeth, bore: v.bore }),
    });
  },
});

addCommands({ insfast });
