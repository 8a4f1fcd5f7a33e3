// What the properties window shows of each kind of entity, and what a changed field does to it.
import { toDegrees, toRadians } from '../../base/numbers';
import { showNumber } from '../../base/units';
import type { Vec2 } from '../../base/vec';
import { len } from '../../base/vec2';
import { ang } from '../../engine/draft/curves';
import { measuredLabel } from '../../engine/draft/dimensions';
import { dimensionOf, HATCHES } from '../../engine/draft/document';
import { turnFamilies } from '../../engine/draft/hatch';
import { measure } from '../../engine/draft/measure';
import type { Draft, Hatch, Insert, Shape } from '../../engine/draft/types';
import type { Option } from './colors';

/** `set` gets the entity with the changes of the fields before it, and answers its own. */
export type Field = { label: string } & (
  | {
      type: 'number';
      value: number;
      unit?: string;
      plain?: boolean;
      /**
       * Answers false when the typed value is not acceptable, such as a radius of zero. `e`
       * already holds the changes of the fields before it.
       */
      set(value: number, e: any): object | false;
    }
  | { type: 'text'; value: string; lines?: number; options?: Option[]; set(value: string): object | false }
  | { type: 'tick'; value: boolean; set(value: boolean): object }
);

export const shown = (value: number): string => showNumber(value, 6);

/**
 * One field for X and one for Y. Each reads the point from the entity passed to `set`, not from
 * the captured `p`, so both changes survive: from 0,0, typing X 5 gives 5,0, and typing Y 7 then
 * gives 5,7. `with` copies the point and leaves the old one alone.
 */
const place = (label: string, key: string, p: Vec2): Field[] =>
  p.map((value, axis) => ({
    type: 'number',
    label: label + 'XY'[axis],
    value,
    set: (typed, e) => ({ [key]: e[key].with(axis, typed) }),
  }));
const size = (label: string, key: string, value: number): Field => {
  // Zero, negative numbers and NaN all fail the comparison and give false.
  return { type: 'number', label, value, set: typed => typed > 0 && { [key]: typed } };
};
const plain = (
  label: string,
  value: number,
  set: (value: number, e: any) => object | false,
  unit = '',
): Field => {
  return { type: 'number', label, value, unit, plain: true, set };
};
/**
 * Stored in radians but shown and typed in degrees, so a typed 180 is saved as π. A missing angle
 * shows as 0.
 */
const angle = (label: string, key: string, value = 0) =>
  plain(label, toDegrees(value), typed => ({ [key]: toRadians(typed) }), '°');
const note = (label: string, key: string, value = '', lines?: number): Field => {
  // Blank text is stored as undefined, not as an empty string. For a dimension, that brings the
  // measured value back.
  return { type: 'text', label, value, lines, set: typed => ({ [key]: typed.trim() || undefined }) };
};

/**
 * Keeps the proportion between the two scales: with 2 and 4, typing 3 gives 3 and 6. A missing
 * `sy` follows `sx`, and a stored zero is divided by as 1. Negative values are allowed, but zero
 * would flatten the block.
 */
const scale = ({ sx = 1, sy = sx }: Insert) =>
  plain('Scale', sx, typed => typed !== 0 && { sx: typed, sy: (sy * typed) / (sx || 1) });

/**
 * Unlike the other angles here, `ang` is held in degrees and needs no conversion. A hatch with
 * line families of its own matches no name in the list, so it gets an extra entry with an empty
 * value.
 */
function hatchFields({ pat = 'SOLID', sc, ang = 0, fam }: Hatch): Field[] {
  const options = Object.keys(HATCHES).map((name): Option => [name, name]);
  if (fam) options.push(['', '(from the file)']);
  // The families are already scaled and turned, so they take only the difference: from scale 2 to
  // 3 is a factor of 1.5, and from 30° to 45° is a turn of 15°. A hatch without families gives
  // undefined.
  const turned = (e: Hatch, degrees: number, k: number) => e.fam && turnFamilies(e.fam, degrees, k);
  return [
    {
      type: 'text',
      label: 'Pattern',
      value: fam ? '' : pat.toUpperCase(),
      options,
      // A named pattern replaces the families. The scale and angle fields after it then find none
      // to turn.
      set: name => ({ pat: name, fam: undefined }),
    },
    plain(
      'Pattern scale',
      sc || 1,
      (typed, e) => typed > 0 && { sc: typed, fam: turned(e, 0, typed / (sc || 1)) },
    ),
    plain('Pattern angle', ang, (typed, e) => ({ ang: typed, fam: turned(e, typed - ang, 1) }), '°'),
  ];
}

export function fieldsOf(e: Shape): Field[] {
  switch (e.t) {
    case 'line':
      return [...place('Start ', 'a', e.a), ...place('End ', 'b', e.b)];
    case 'circle':
      return [...place('Center ', 'c', e.c), size('Radius', 'r', e.r)];
    case 'arc':
      return [
        ...fieldsOf({ ...e, t: 'circle' }),
        angle('Start angle', 'a0', e.a0),
        angle('End angle', 'a1', e.a1),
      ];
    case 'pline':
      return [
        { type: 'tick', label: 'Closed', value: !!e.closed, set: closed => ({ closed }) },
        {
          type: 'number',
          label: 'Line width',
          value: e.w ?? 0,
          // Zero is stored as no width at all, and a negative width is refused.
          set: w => w >= 0 && { w: w || undefined },
        },
      ];
    case 'text':
    case 'mtext':
      return [
        {
          type: 'text',
          label: 'Text',
          value: e.s,
          lines: e.t === 'mtext' ? 4 : 0,
          // Text of nothing but blanks is refused. Otherwise it is stored as typed, with its outer
          // spaces.
          set: s => !!s.trim() && { s },
        },
        size('Height', 'h', e.h),
        angle('Rotation', 'rot', e.rot),
      ];
    case 'dim':
      return [note('Text (empty = measured)', 'txt', e.txt)];
    case 'leader':
      return [note('Note', 's', e.s, 3)];
    case 'insert': {
      // An insert can stand for a dimension, and then offers that dimension's field instead of
      // position, scale and rotation.
      const dim = dimensionOf(e);
      return dim ? fieldsOf(dim) : [...place('', 'p', e.p), scale(e), angle('Rotation', 'rot', e.rot)];
    }
    case 'hatch':
      return hatchFields(e);
    case 'ellipse':
      return place('Center ', 'c', e.c);
    case 'point':
      return place('', 'p', e.p);
    case 'spline':
      return [];
  }
}

export function infoOf(e: Shape, D: Draft): string {
  const measured = measure(e, D);
  const [length, area] = [shown(measured.length), shown(measured.area ?? 0)];
  if (e.t === 'line') return `Length ${length} · angle ${shown(toDegrees(ang(e.a, e.b)))}°`;
  if (e.t === 'circle') return `Around ${length} · area ${area}`;
  if (e.t === 'arc') return `Length ${length}`;
  if (e.t === 'pline') return `${e.pts.length} points · length ${length}${e.closed ? ` · area ${area}` : ''}`;
  // Has to come before the test for inserts, or a dimension held as an insert would be described
  // as a block.
  const dim = dimensionOf(e);
  if (dim) return `Measures ${measuredLabel(dim, D)}`;
  if (e.t === 'insert') return `Block ${e.name}`;
  if (e.t === 'hatch') return `Area ${area}`;
  // `mx` is half of the long axis as a vector: with 3,4 and a ratio of 0.5, the axes are 10 × 5.
  if (e.t === 'ellipse') return `Axes ${shown(2 * len(e.mx))} × ${shown(2 * len(e.mx) * e.ratio)}`;
  return e.t === 'spline' ? `Spline · length ${length}` : '';
}
