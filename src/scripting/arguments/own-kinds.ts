// Kinds that only one or two operations have.
import { unitNamed } from '../../base/quantities';
import { any, flag, type Kind, notZero, record, refusal, size, upFrom0, xyz, direction } from './kinds';
import { isRecord } from '../../base/checks';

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

/** A number that is not 0, unless something else says how far. */
export const howFar: Kind = {
  says: notZero.says,
  read: (value, place) => (place.options.all || place.options.toFace ? any : notZero).read(value, place),
};

/** Copies that all lie in one place are none. */
export const step = (times: string): Kind => ({
  says: 'a number; the distance from one to the next',
  read: (value, place) => (place.given[times] > 1 ? notZero : any).read(value, place),
});

export const paramName: Kind = {
  says: 'a word of letters, digits and _',
  read(value, place) {
    if (typeof value === 'string' && /^[A-Za-z_]\w*$/.test(value)) return value;
    throw refusal(place, 'one word of letters, digits and _, which no digit begins', value);
  },
};

export const limits = record(
  { angle: flag, amin: any, amax: any, dist: flag, dmin: any, dmax: any },
  '{"angle": true, "amin": -90, "amax": 90} and the same with dist, dmin and dmax',
);

/** A value for each of some parts of the schematic, by reference. */
export const byPart = (kind: Kind, says: string): Kind => ({
  says,
  read(value, place) {
    const refs = place.kit.A.elec.sch.parts.map(({ ref }) => [ref, kind]);
    return record(Object.fromEntries(refs), says).read(value, place);
  },
});

export const unit: Kind = {
  says: 'unit of a number that has none of its own, such as "mm", "in" or "deg"',
  read(value, place) {
    if (value === '' || (typeof value === 'string' && unitNamed(value))) return value;
    throw refusal(place, 'a unit such as "mm", "in" or "deg"', value);
  },
};

/** The mouth of a hole is wider than the hole. */
export const mouth: Kind = {
  says: 'diameter of a wider mouth',
  read(value, place) {
    const diameter = size.read(value, place) as number;
    if (diameter > place.given.diameter) return diameter;
    throw refusal(place, `more than the diameter of ${place.given.diameter}`, value);
  },
};

export const mouthDepth: Kind = {
  says: 'depth of the wider mouth',
  read(value, place) {
    if (place.options.cbore_d) return upFrom0.read(value, place);
    throw new Error(`${place.operation}: cbore_depth needs cbore_d, the diameter of the mouth`);
  },
};

const TARGETS = 'a list of points, or of {"point": point, "normal": direction}';
const target = record({ point: xyz, normal: direction }, TARGETS, ['point']);
export const targets: Kind = {
  says: TARGETS,
  read(value, place) {
    if (!Array.isArray(value) || !value.length) throw refusal(place, TARGETS, value);
    return value.map(one => (Array.isArray(one) ? xyz : target).read(one, place));
  },
};

export const variants: Kind = {
  says: 'the values of each variant by name, such as {"Small": {"width": 20, "Fillet1": "Suppressed"}}',
  read(value, place) {
    const rows = isRecord(value) ? Object.values(value) : [];
    if (rows.length && rows.every(isRecord)) return value;
    throw refusal(place, this.says, value);
  },
};
