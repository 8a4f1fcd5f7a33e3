// Kinds whose values name something that the design holds: it has to be there.
import type { Vec2, Vec3 } from '../../base/vec';
import { arrange, profileRegions } from '../../engine/arrange';
import { canMake, findFaceAt } from '../../engine/kernel';
import type { BuiltSketch, FeatureRecord, SketchFeature } from '../../engine/kernel/types';
import { direction, index, type Kind, listOf, type Place, refusal, several, textOr, xy, xyz } from './kinds';
import type { Kit } from '../kit';
import { idOf } from '../plain';
import { insteadOf, shown } from '../wording';

const nameOf = (f: FeatureRecord) => f.name ?? f.id;

/** A feature of a type by the object that an operation answered, its id or its name; its id is the value. */
const feature = (type: string, says: string, unknown = `Unknown ${type}`): Kind => ({
  says,
  read(value, { kit: { A } }) {
    const called = idOf(value);
    const all = A.features.filter(f => f.type === type);
    // An id wins over a name. Names may repeat, and then the last in the list counts: of two
    // sketches called "Base" with the ids s1 and s2, "Base" gives s2.
    const found = all.find(f => f.id === called) ?? all.findLast(f => f.name === called);
    if (found) return found.id;
    throw new Error(
      `${unknown} ${shown(called)} — ${insteadOf(called, all.map(nameOf), type === 'sketch' ? 'sketches' : `${type}s`)}`,
    );
  },
});

const knownSketch = feature('sketch', 'a Sketch, its id or its name', 'There is no sketch');
/** The user may still be drawing the one that is meant. */
export const sketch: Kind = {
  ...knownSketch,
  read(value, place) {
    const { A, begin, hooks } = place.kit;
    // This has to come before the lookup, which sees only the features listed by then. begin() may
    // leave sketch mode, so the mode is read again and makeRoom() is called only when it did not.
    if (A.mode === 'sketch') begin();
    if (A.mode === 'sketch') hooks.makeRoom();
    return knownSketch.read(value, place);
  },
};
export const sketches = several(sketch, 'a Sketch or a list of them');
export const component: Kind = {
  says: 'name or id of a component',
  read(value, { kit }) {
    const called = idOf(value);
    const among = (all: readonly { id: string; name?: string }[]) =>
      all.find(({ id }) => id === called) ?? all.findLast(({ name }) => name === called);
    // The records are searched first, which needs no ensure(). A name found here also wins over a
    // component of the same name in the result.
    const made = among(kit.A.features.filter(({ type }) => type === 'component' || type === 'insertcomp'));
    if (made) return made.id;
    // Copies and circuit boards have no record of their own.
    kit.ensure();
    const { list } = kit.A.result.comps;
    const found = among(list);
    if (found) return found.id;
    const names = list.map(({ name }) => name);
    throw new Error(`Unknown component ${shown(called)} — ${insteadOf(called, names, 'components')}`);
  },
};
export const joint = feature('joint', 'name or id of a joint');

export const anyFeature: Kind = {
  says: 'id of a feature, as features() shows it',
  read(value, { kit: { A } }) {
    const id = idOf(value);
    // Only an exact id passes. A name is refused, but the message gives the id of the first
    // feature that bears it.
    if (A.features.some(f => f.id === id)) return id;
    const called = A.features.find(f => f.name === id);
    const meant = called ? `the id of "${id}" is "${called.id}"` : 'features() lists them with their ids';
    throw new Error(`No feature ${shown(id)} — ${meant}`);
  },
};

/** One curve of a sketch that the call names. */
export const curve: Kind = {
  says: 'id of the one curve of the sketch that is used',
  read(value, place) {
    const { A } = place.kit;
    // The curves of all sketches in the design are pooled, and the value must equal one of their
    // ids; a name or an object will not do.
    const drawn = A.features.flatMap(f => (f.type === 'sketch' ? (f.entities as { id: string }[]) : []));
    if (drawn.some(({ id }) => id === value)) return value;
    throw refusal(place, 'the id of a curve, as features() shows it', value);
  },
};

const bodyAfter = (bringUp: (kit: Kit) => void): Kind => ({
  says: 'name, key or number of a body; none means the newest',
  none: true,
  read(value, place) {
    const { kit } = place;
    bringUp(kit);
    // A record passes only with a key or an id. Null gets through this test and goes on to
    // bodyNow().
    if (Array.isArray(value) || (value && typeof value === 'object' && !value.key && !value.id))
      throw refusal(place, 'the name, key or number of a body', value);
    // The answer is not used: the value goes on in the form that was given, so whoever takes it
    // has to look the body up again.
    kit.bodyNow(value);
    return value;
  },
});
export const body = bodyAfter(kit => kit.ensure());
/** Where only its key is asked for. */
export const bodyByName = bodyAfter(kit => kit.ensureBodies());
export const bodies = (least = 1, one = body): Kind => {
  const list = several(one, 'a body or a list of them', least);
  return {
    ...list,
    none: true,
    read(value, place) {
      const named = list.read(value, place) as unknown[];
      const keys = named.map(place.kit.bodyKey);
      // The first place whose key has stood earlier: for the keys k1, k2, k1 that is 2, and the
      // message shows the third item as it was written. Comparing keys also catches a body given
      // once by name and once by number.
      const at = keys.findIndex((key, i) => keys.indexOf(key) < i);
      // Bodies may share a name, which then always means the first of them.
      if (at >= 0)
        throw new Error(
          `${place.operation}: ${shown(named[at])} is there twice; bodies of one name go by their keys`,
        );
      return named;
    },
  };
};

const PLANE = '{"origin": point, "normal": direction}';

function planeRecord(value: any, place: Place) {
  const [normal, origin] = [value.normal ?? value.n, value.origin ?? value.o];
  const known = ['o', 'x', 'n', 'ref', 'offset', 'origin', 'normal', 'id', 'name', 'face'];
  const stranger = Object.keys(value).find(key => !known.includes(key));
  // One of the two parts is enough, but an unknown entry is refused even beside valid ones:
  // {"normal": [0, 0, 1], "orgin": [0, 0, 5]} fails instead of quietly losing its origin.
  if (stranger !== undefined || (!normal && !origin))
    throw refusal(place, `the name of a plane or ${PLANE}`, value);
  // Read for the check alone. The longer parameter name lets a refusal point at the part that is
  // wrong.
  if (normal) direction.read(normal, { ...place, parameter: `${place.parameter}.normal` });
  if (origin) xyz.read(origin, { ...place, parameter: `${place.parameter}.origin` });
}

export const plane: Kind = {
  says: `name of a plane, "top", "bottom" or ${PLANE}`,
  read(value, place) {
    if (typeof value === 'string') place.kit.planeArg(value);
    else if (!value || typeof value !== 'object' || Array.isArray(value))
      throw refusal(place, `the name of a plane or ${PLANE}`, value);
    else planeRecord(value, place);
    return value;
  },
};

export const axis: Kind = {
  says: '"x", "y", "z", the name of an axis, two points or a direction (x, y, z)',
  read(value, place) {
    const wanted = 'the name of an axis, two points or a direction';
    if (typeof value === 'string') place.kit.axisArg(value);
    else if (Array.isArray(value) && Array.isArray(value[0])) {
      if (value.length !== 2) throw refusal(place, wanted, value);
      const [a, b] = listOf(xyz, wanted).read(value, place) as number[][];
      // The difference of the points meets the same test as a direction given outright. (0, 0, 2)
      // and (0, 0, 12) give (0, 0, 10); the same point twice gives (0, 0, 0).
      direction.read(
        a.map((at, i) => b[i] - at),
        place,
      );
    } else if (Array.isArray(value)) return { direction: direction.read(value, place) };
    else if (value?.direction) direction.read(value.direction, place);
    else throw refusal(place, wanted, value);
    // Names, pairs of points and records leave as they came; only a bare direction is wrapped in a
    // record above.
    return value;
  },
};

/** What cuts a body or a face. */
export const cutter = (bodiesToo: boolean): Kind => ({
  says: `a plane${bodiesToo ? ', another body' : ''} or {"sketch": sketch}`,
  read(value, place) {
    const { kit } = place;
    if (value?.sketch) return { ...value, sketch: sketch.read(value.sketch, place) };
    // A string is a body only if it names no plane, so a plane wins over a body of the same name.
    // Where bodies are not allowed, a number goes to plane, which refuses it.
    const isBody =
      bodiesToo && (typeof value === 'number' || (typeof value === 'string' && !kit.planeName(value)));
    return (isBody || value?.key ? body : plane).read(value, place);
  },
});

/** A sketch, or one curve of it as {"sketch": sketch, "entity": curve}. */
export const path: Kind = {
  says: sketch.says,
  read(value, place) {
    if (!value?.sketch) return sketch.read(value, place);
    // Users of the value meet two shapes: a bare sketch gives its id, while {"sketch": "s1"} gives
    // the record { sketch: "s1", entity: null }.
    const { entity = null } = value;
    return { sketch: sketch.read(value.sketch, place), entity: entity && curve.read(entity, place) };
  },
};

/** Where a face lies now: what only begins or ends there would go by the point alone. */
export const face: Kind = {
  says: 'a point on the face',
  read(value, place) {
    const point = xyz.read(value, place) as Vec3;
    // The faces searched belong to the computed result, so that is brought up to date first; a
    // face the script has just made could be missed otherwise.
    place.kit.ensure();
    if (findFaceAt(place.kit.A.result.bodies, point)) return point;
    throw new Error(`${place.operation}: ${place.parameter} lies on no face: ${shown(point)}`);
  },
};

/** Areas of the sketch that the call has named before. */
export const areas: Kind = {
  says: 'numbers of areas of the sketch, or a point in each; none means all, with what lies within them as holes',
  read(value, place) {
    const { A } = place.kit;
    // Whichever of these arguments the operation has must be settled before this one and hold an
    // id, as the next line compares ids alone.
    const { sketch: id = place.given.profile ?? place.given.edgeOrSketch } = place.given;
    const feature = A.features.find(f => f.id === id) as SketchFeature | undefined;
    const arr = arrange(feature?.entities ?? []);
    const there = arr.regions.length;
    // One list within the list is enough for the whole to be read as points: [0, 2] are numbers of
    // areas, [[5, 5], [20, 5]] are two points.
    if (Array.isArray(value) && value.some(Array.isArray)) {
      const points = listOf(xy, 'a point (x, y) in each area').read(value, place) as Vec2[];
      const built = { feature, arr, regions: arr.regions } as BuiltSketch;
      // Each point is tried alone, so that the message can show the one that misses. Without a
      // sketch no point is tried.
      const outside =
        feature &&
        points.find(point => !profileRegions(built, { profiles: null, profilePts: [point] }).length);
      if (outside)
        throw new Error(`${place.operation}: the point ${shown(outside)} lies in no area of the sketch`);
      return points;
    }
    // Three areas allow 2 as the highest number. If no sketch was found, there is no count to go
    // by and no limit is passed.
    const most = feature ? there - 1 : undefined;
    return several(
      index(most),
      `numbers of the ${there} areas of the sketch from 0, or a list of points in them`,
    ).read(value, place);
  },
};

const CAGE = 'a cage, such as form_box() gives: {"verts": points, "faces": lists of their numbers}';

export const cage: Kind = {
  says: 'a cage, such as form_box() gives',
  read(value, place) {
    const { verts, faces } = value ?? {};
    // Without a list of corners this is 0, and then every face fails the test below.
    const corners = Array.isArray(verts) ? verts.length : 0;
    // A face needs three corners or more, each a whole number that points into verts: with 8
    // corners, 7 passes and 8 does not.
    const isFace = (face: unknown) =>
      Array.isArray(face) && face.length > 2 && face.every(i => Number.isInteger(i) && i >= 0 && i < corners);
    if (!Array.isArray(faces) || !faces.length || !faces.every(isFace)) throw refusal(place, CAGE, value);
    listOf(xyz, CAGE).read(verts, place);
    return value;
  },
};

/** Another design: what a file or features() holds. */
export const design: Kind = {
  says: 'another design, or a list of features such as features() gives',
  read(value, place) {
    const features = Array.isArray(value) ? value : value?.features;
    const known = (f: any) => typeof f?.type === 'string' && (f.type === 'sketch' || canMake(f.type));
    if (!Array.isArray(features) || !features.length)
      throw new Error('insertComponent needs a design object ({ features: [...] }) or a feature list');
    const stranger = features.find(f => !known(f));
    if (stranger) throw refusal(place, 'a list of features, each with its type', stranger);
    return value;
  },
};

/** Faces or corners of the cage before it, by their numbers. */
export const cageParts = (part: 'faces' | 'verts'): Kind => ({
  says: `numbers of ${part === 'faces' ? 'faces' : 'corners'} of the cage`,
  read(value, place) {
    // The cage has to be settled before this argument, since its count sets the limit: six faces
    // make 5 the highest number.
    const there = place.given.cage?.[part]?.length ?? 0;
    // Because of `this`, read has to be called as a method of its kind, not taken off it.
    return several(index(there - 1), this.says).read(value, place);
  },
});

export const sketchOrPoints = textOr(
  sketch,
  {
    ...several(xyz, ''),
    // Where idOf() changes nothing, the value is no object that stands for a sketch, and it is
    // read as points.
    read: (value, place) =>
      idOf(value) === value
        ? several(xyz, 'a sketch or points').read(value, place)
        : sketch.read(value, place),
  },
  'a Sketch, or a list of points',
);
