// Cages made from what the design has already: the curves of sketches, or a body.
import { Box3, Raycaster, Vector3 } from 'three';
import { choice, info, length, plain } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { CommandDef, Option } from '../../../app/commands/types';
import { displayedBody } from '../../../app/display/displayed-body';
import { bodyName } from '../../../app/document/names';
import { A } from '../../../app/state';
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { type Axis, axisIndex, type FormCage } from '../../../engine/form/cage';
import {
  type Curve,
  evenSteps,
  loftRings,
  pointsAlong,
  stepCount,
  sweepRings,
} from '../../../engine/form/curves';
import { primBox, primPipe, primRevolve, ringsToCage } from '../../../engine/form/primitives';
import { chainPoints, sketchChains } from '../../../engine/kernel/profiles/chains';
import { toast } from '../../../ui/messages';
import type { DisplayedBody } from '../../../viewer/types';
import { MOST_FACES, TOO_MANY } from '../form-ui';
import { formUI, inForm } from '../mode';

/**
 * Each command gathers a curve or a body by its id, samples it into points and builds a cage from
 * them when OK is pressed. `adding` holds the shared ending: a cage goes through inForm to
 * formUI.addPrimitive, while a string is shown as the reason for refusing. The curve commands
 * estimate their face count first, so an oversized cage is not built. Nothing here previews the
 * result.
 */
const sketchIds = (): string[] => Object.keys(A.result.sketches);
/**
 * With a single sketch both ids are the same, which the loft and the sweep then refuse until
 * another is picked.
 */
const firstTwo = (): [string, string] => [sketchIds()[0] ?? '', sketchIds()[1] ?? sketchIds()[0] ?? ''];
const newest = (): string => sketchIds().at(-1) ?? '';

const sketchRow = <K extends string>(key: K, label: string) =>
  choice(
    key,
    label,
    ...sketchIds().map((id): Option => [id, A.result.sketches[id].feature.name || 'Sketch']),
  );
/**
 * Lets an emptied field stand for 0, which the makers below replace with their own default through
 * `||`.
 */
const orDefault = { otherwise: 0 };
const SIDES = { ...plain('sides', 'Faces Around', 2), ...orDefault };
const SEGMENT = { ...length('seg', 'Segment Length'), ...orDefault };

/** The chain of the sketch with the most points, in the world. */
function curveOf(id: string): Curve | null {
  // An id without a sketch leads to an empty list, so `chain` is undefined and the answer is null.
  const sketch = A.result.sketches[id];
  // Most points wins, not greatest length: a small arc sampled at 20 points comes before a long
  // straight line of 2.
  const [chain] = sketch ? sketchChains(sketch).sort((a, b) => b.pts.length - a.pts.length) : [];
  // A missing chain compares as undefined > 1, which is false, so it ends in null just like a
  // chain of one point.
  return chain?.pts.length > 1 ? { pts: chainPoints(sketch, chain), closed: chain.closed } : null;
}

/**
 * Rounds a typed count and holds it at the least that works. With default 8 and least 3, 0 gives
 * 8, 5.6 gives 6 and -4 gives 3.
 */
const whole = (typed: number, otherwise: number, least: number): number =>
  Math.max(least, Math.round(typed || otherwise));

/** `make` answers the cage, or why there is none; the dialog then stays open. */
const adding = <V>(done: string, def: CommandDef<V>, make: (values: V) => FormCage | string) =>
  command<V>({
    ...def,
    form: true,
    // The answer is told apart by its type, and the same test decides three things: whether a cage
    // is added, which text is shown and whether the dialog may close.
    onOk({ values }) {
      const cage = make(values);
      if (typeof cage !== 'string') formUI.addPrimitive(inForm(cage));
      toast(typeof cage === 'string' ? cage : done);
      return typeof cage !== 'string';
    },
  });

/**
 * `make` is a function so that the cost of building comes after the check. A count equal to
 * MOST_FACES is still allowed.
 */
const unlessTooMany = (faces: number, make: () => FormCage) => (faces > MOST_FACES ? TOO_MANY : make());

/** A box around the body, each vertex drawn towards its centre until it meets the body. */
function wrapAround({ key, mesh }: DisplayedBody, n: number): FormCage {
  // Measured in world space, so the cage lands where the body is shown.
  const box = new Box3().setFromObject(mesh);
  const [size, centre] = [box.getSize(new Vector3()), box.getCenter(new Vector3())];
  // The position is the middle of the box in X and Y but its bottom in Z, which is where primBox
  // builds upwards from.
  const cage = primBox(size.x, size.y, size.z, n, n, n, [centre.x, centre.y, box.min.z]);
  cage.verts = cage.verts.map(p => {
    const inwards = centre.clone().sub(new Vector3(...p));
    const reach = inwards.length();
    // A vertex at the centre has no direction to be drawn in, and normalizing a zero vector gives
    // no usable ray.
    if (reach < 1e-9) return p;
    // From a hair outside, or a vertex that lies on the body would slip through.
    const from = new Vector3(...p).addScaledVector(inwards, -1e-4);
    // `normalize` changes `inwards` in place, so `reach` and `from` have to be worked out before
    // this line. The start is offset by a ten-thousandth of the distance: 0.005 for a vertex 50
    // from the centre. `reach` as the far limit stops the ray near the centre, so the opposite
    // wall isn't hit instead.
    const [hit] = new Raycaster(from, inwards.normalize(), 0, reach).intersectObject(mesh, false);
    // A ray that meets nothing, as through a hole in the body, leaves its vertex on the box.
    return hit?.point.toArray() ?? p;
  });
  // Records which body the cage stands for, by its key.
  return { ...cage, wraps: [key] };
}

addCommands({
  fm_revolve: adding<{ sketch: string; axis: Axis; sides: number; seg: number }>(
    'Revolved form added',
    {
      defaults: () => ({ sketch: newest(), axis: 'z', sides: 8, seg: 8 }),
      fields: () => [
        sketchRow('sketch', 'Profile Sketch'),
        choice('axis', 'Axis', ['x', 'X axis'], ['y', 'Y axis'], ['z', 'Z axis']),
        SIDES,
        SEGMENT,
        info(
          'Spins the longest curve of the sketch about an origin axis into a smooth subdivision form (a vase, a knob, a bottle). Draw the half-profile on the XZ plane.',
        ),
      ],
    },
    v => {
      // Asked before curveOf, because that answers null both for a missing sketch and for one
      // without a usable curve, and the two get different messages.
      if (!A.result.sketches[v.sketch]) return 'Pick a sketch with a profile curve';
      const curve = curveOf(v.sketch);
      if (!curve) return 'That sketch has no curve to revolve';
      const [profile, sides] = [evenSteps(curve, v.seg || 8), whole(v.sides, 8, 3)];
      // Makes a unit vector from the axis letter: 'y' has index 1, so the result is [0, 1, 0].
      const axis = [0, 1, 2].map(k => Number(k === axisIndex(v.axis))) as Vec3;
      // One face per side for each profile point: 12 points and 8 sides count as 96.
      return unlessTooMany(sides * profile.length, () =>
        primRevolve(profile, [0, 0, 0], axis, sides, curve.closed),
      );
    },
  ),

  fm_loft: adding<{ s1: string; s2: string; sides: number; spans: number }>(
    'Loft form added',
    {
      defaults: () => ({ s1: firstTwo()[0], s2: firstTwo()[1], sides: 8, spans: 4 }),
      fields: () => [
        sketchRow('s1', 'First Profile'),
        sketchRow('s2', 'Second Profile'),
        SIDES,
        { ...plain('spans', 'Faces Along'), ...orDefault },
        info(
          'Blends between the closed curves of two sketches (on parallel planes) with a smooth subdivision form.',
        ),
      ],
    },
    v => {
      const [from, to] = [v.s1, v.s2].map(curveOf);
      // Picking the same sketch twice would leave no distance to blend over, so it is refused
      // together with a missing curve.
      if (!from || !to || v.s1 === v.s2) return 'Pick two different sketches with closed curves';
      const [sides, spans] = [whole(v.sides, 8, 3), whole(v.spans, 4, 1)];
      return unlessTooMany(sides * spans, () => {
        // Both curves are resampled to the same number of points, so that point k of one ring has
        // a partner k in the other.
        const rings = loftRings(pointsAlong(from, sides), { ...to, pts: pointsAlong(to, sides) }, spans);
        // One open curve is enough to leave the rings open, since closing them would add a wall
        // that the open profile doesn't have.
        return ringsToCage(rings, from.closed && to.closed);
      });
    },
  ),

  fm_sweep: adding<{ prof: string; path: string; sides: number; seg: number }>(
    'Sweep form added',
    {
      defaults: () => ({ prof: firstTwo()[0], path: firstTwo()[1], sides: 8, seg: 10 }),
      fields: () => [
        sketchRow('prof', 'Profile Sketch'),
        sketchRow('path', 'Path Sketch'),
        SIDES,
        SEGMENT,
        info(
          "Carries the profile curve along the path curve (the profile should sit at the path's start, across it) as a smooth subdivision form.",
        ),
      ],
    },
    v => {
      const [profile, path] = [v.prof, v.path].map(curveOf);
      if (!profile || !path || v.prof === v.path) return 'Pick a profile sketch and a different path sketch';
      // A path cut into 5 steps has 6 points including both ends, hence the added 1.
      const [sides, stops] = [whole(v.sides, 8, 3), stepCount(path, v.seg || 10) + 1];
      return unlessTooMany(sides * stops, () =>
        ringsToCage(sweepRings(pointsAlong(profile, sides), pointsAlong(path, stops)), profile.closed),
      );
    },
  ),

  fm_pipe: adding<{ sketch: string; dia: number; sides: number; seg: number }>(
    'Pipe added — edit it like any form',
    {
      defaults: () => ({ sketch: newest(), dia: 10, sides: 6, seg: 10 }),
      fields: () => [
        sketchRow('sketch', 'Path Sketch'),
        { ...length('dia', 'Diameter'), ...orDefault },
        SIDES,
        SEGMENT,
        info(
          'Builds a subdivision tube along the longest curve in the sketch (draw the path in a sketch first). Edit it like any form afterwards.',
        ),
      ],
    },
    v => {
      if (!A.result.sketches[v.sketch]) return 'Pick a sketch with a path curve';
      const curve = curveOf(v.sketch);
      if (!curve) return 'That sketch has no curve to follow';
      const [path, sides] = [evenSteps(curve, v.seg || 10), whole(v.sides, 6, 3)];
      // An emptied diameter becomes 10, while a negative one is raised to 0.1, so the tube keeps
      // some thickness.
      return unlessTooMany(sides * path.length, () =>
        primPipe(path, Math.max(0.1, v.dia || 10), sides, curve.closed),
      );
    },
  ),

  fm_convert: adding<{ body: string; res: number }>(
    'Converted — push and pull the cage to reshape it',
    {
      defaults: () => ({ body: A.result.bodies[0]?.key ?? '', res: 3 }),
      fields: () => [
        choice('body', 'Body', ...A.result.bodies.map((body): Option => [body.key, bodyName(body)])),
        { ...plain('res', 'Faces per Side', 1), ...orDefault },
        info(
          'Wraps a subdivision cage around the body (each cage point is shrink-wrapped onto its surface) so you can reshape it freely. Best for rounded, blobby parts; the original body is hidden, not deleted.',
        ),
      ],
      // Hides the body once the cage has taken its place. A refused conversion keeps the dialog
      // open and a cancelled one has `ok` false, so in both cases the body stays visible.
      onClose({ values }, ok) {
        if (ok) A.hidden.bodies.add(values.body);
      },
    },
    v => {
      const body = displayedBody(v.body);
      // At least 1 and at most 8 faces per side: 3 gives 6 × 3 × 3 = 54 faces and 8 gives 384. The
      // limit also bounds the number of rays, as each vertex casts one.
      return body ? wrapAround(body, clamp(Math.round(v.res || 3), 1, 8)) : 'Pick a body';
    },
  ),
});
