// Kinds that only one or two operations have.
import { unitNamed } from '../../base/quantities';
import { any, direction, flag, type Kind, record, refusal, xyz } from './kinds';
import { isRecord } from '../../base/checks';

/**
 * The part behind the colon counts as 1 when it is left out, so "2" is read as 2 / 1. An empty or
 * non-numeric part becomes NaN, which fails both comparisons, and "1:0" gives Infinity and is
 * refused too. The ratio only serves the check: "1:2" gives 0.5, yet the answer is the text "1:2".
 */
export const scale = (says: string): Kind => ({
  says,
  read(value, place) {
    const [sheet, model = 1, ...rest] = String(value)
      .split(':')
      .map(part => (part.trim() ? Number(part) : Number.NaN));
    if (!rest.length && sheet / model > 0 && sheet / model < Infinity) return String(value);
    throw refusal(place, 'a scale such as "1:2"', value);
  },
});

export const paramName: Kind = {
  says: 'a word of letters, digits and _',
  read(value, place) {
    if (typeof value === 'string' && /^[A-Za-z_]\w*$/.test(value)) return value;
    throw refusal(place, 'one word of letters, digits and _, which no digit begins', value);
  },
};

/**
 * No field is required, and `amin` is not compared with `amax` here.
 */
export const limits = record(
  { angle: flag, amin: any, amax: any, dist: flag, dmin: any, dmax: any },
  '{"angle": true, "amin": -90, "amax": 90} and the same with dist, dmin and dmax',
);

/** A value for each of some parts of the schematic, by reference. */
export const byPart = (kind: Kind, says: string): Kind => ({
  says,
  // The references are collected at each read, so the fields follow the schematic as it stands at
  // the call.
  read(value, place) {
    const refs = place.kit.A.elec.sch.parts.map(({ ref }) => ref);
    // `record` only warns of unknown keys when a known one stands beside them, so this check comes
    // first to make one wrong reference refuse the whole value. What is no record passes by here
    // and is refused by `record` below.
    const stranger = isRecord(value) && Object.keys(value).find(ref => !refs.includes(ref));
    if (stranger)
      throw new Error(`${place.operation}: there is no part ${stranger} — there are ${refs.join(', ')}`);
    return record(Object.fromEntries(refs.map(ref => [ref, kind])), says).read(value, place);
  },
});

export const unit: Kind = {
  says: 'unit of a number that has none of its own, such as "mm", "in" or "deg"',
  read(value, place) {
    if (value === '' || (typeof value === 'string' && unitNamed(value))) return value;
    throw refusal(place, 'a unit such as "mm", "in" or "deg"', value);
  },
};

const TARGETS = 'a list of points, or of {"point": point, "normal": direction}';
const target = record({ point: xyz, normal: direction }, TARGETS, ['point']);
export const targets: Kind = {
  says: TARGETS,
  read(value, place) {
    if (!Array.isArray(value) || !value.length) throw refusal(place, TARGETS, value);
    // The two forms may be mixed, and they stay apart in the answer: a bare point comes back as an
    // array, the other as a record whose `normal` may be absent. A single point such as [1, 2, 3]
    // is refused, since its first item 1 is neither.
    return value.map(one => (Array.isArray(one) ? xyz : target).read(one, place));
  },
};

export const variants: Kind = {
  says: 'the values of each variant by name, such as {"Small": {"width": 20, "Fillet1": "Suppressed"}}',
  read(value, place) {
    const rows = isRecord(value) ? Object.values(value) : [];
    if (rows.length && rows.every(isRecord)) return value;
    // The wording comes from `this`, so `read` has to be called as a method of its kind; a copy
    // made by `as` then refuses with its own wording.
    throw refusal(place, this.says, value);
  },
};
