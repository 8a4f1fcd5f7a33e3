// Project, Intersect and Include 3D Geometry: edges and sections of a body, laid flat on the sketch.
import { wayBefore } from '../../../app/commands/kit/before';
import { dist as dist3, isIdentity, m4I, m4Pt, type Mat4, near3 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { edgeMid, regenerate } from '../../../engine/kernel';
import { type CurveSource, isPlace, movedSources } from '../../../engine/kernel/features/projected';
import { asBefore } from '../../../engine/kernel/features/projected-edges';
import {
  attempt,
  edgesOf,
  facesOf,
  hashOf,
  piercings,
  planeSection,
  wiresOfFace,
} from '../../../engine/kernel/occt';
import type { BodyRecord, KernelShape } from '../../../engine/kernel/types';
import { polylinesOf, type SketchEntity } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import type { PickFlags, PickHit } from '../../../viewer/types';
import type { EditedSketch, SketchEditor } from '../sketch-editor';
import { addTool } from '../tools/table';
import { addCurves, flatCurves } from './flatten';
import { bodyOf, edgesOfHit, faceOfHit } from './under-click';

addTool('project', {
  click(s, { x, y }) {
    const hit = pickEarlier(s, x, y, { faces: true, edges: true });
    if (!hit) return toast('Click an edge or face of a body');
    const shown = faceOfHit(hit);
    const face = shown && (faceThen(s, hit.body, shown) ?? shown);
    addCopies(s, flatCurves(face ? outlines(face) : edgesThen(s, hit), s.plane!, { body: hit.body }));
  },
});

function outlines(face: KernelShape): KernelShape[] {
  const { outer, holes } = wiresOfFace(face);
  return [outer, ...holes].flatMap(edgesOf);
}

addTool('intersect', {
  click(s, { x, y }) {
    const hit = pickEarlier(s, x, y, { faces: true, edges: true });
    if (!hit) return toast('Click a body');
    const shape = movedSince(s, hit.body)?.shape ?? bodyOf(s, hit)?.shape;
    if (!shape) return;
    const edges = attempt(() => planeSection(shape, s.plane!));
    if (edges?.length) addCopies(s, flatCurves(edges, s.plane!, { body: hit.body, cut: true }));
    else toast('The body does not cross the sketch plane');
  },
});

addTool('include', {
  click(s, { x, y }) {
    const hit = pickEarlier(s, x, y, { edges: true });
    if (!hit) return toast('Click an edge of a body');
    addCopies(s, flatCurves(edgesThen(s, hit), s.plane!, { body: hit.body }, { include: true }));
  },
});

const LATER =
  'That is made after this sketch, which cannot tell when it changes — roll the timeline back to the sketch to reach what was there before';

type Within = EditedSketch & Pick<SketchEditor, 'A' | 'editF'>;

/** The bodies that are there when an edited sketch is built; null for a new one, which comes last. */
function bodiesThen({ A, editF }: Pick<Within, 'A' | 'editF'>): BodyRecord[] | null {
  const at = editF ? A.features.findIndex(f => f.id === editF.id) : -1;
  return at < 0 ? null : regenerate(A.features, at, { smRules: A.smRules, smActive: A.smActive }).bodies;
}

/** The body as the edited sketch meets it, and the way back there, when it has been moved since. */
function movedSince(s: Pick<Within, 'A' | 'editF'>, key: string): { shape: KernelShape; way: Mat4 } | null {
  const way = wayBefore(
    { editId: s.editF?.id ?? null, newId: null },
    s.A.result.bodies.find(body => body.key === key)?.moves,
  );
  const shape = isIdentity(way) ? undefined : bodiesThen(s)?.find(body => body.key === key)?.shape;
  return shape ? { shape, way } : null;
}

function edgesThen(s: SketchEditor, hit: PickHit): KernelShape[] {
  const then = movedSince(s, hit.body);
  return edgesOfHit(s, hit).map(edge => {
    const place = then && m4Pt(then.way, edgeMid(edge));
    return (place && edgesOf(then.shape).find(one => near3(edgeMid(one), place, 0.001))) ?? edge;
  });
}

/** A cover that was made from the sketch hides the housing below it: that is meant. */
function pickEarlier(s: SketchEditor, x: number, y: number, wanted: PickFlags): PickHit | null {
  const then = bodiesThen(s);
  const later = s.v.bodies.flatMap(({ key }) => (then && !then.some(body => body.key === key) ? [key] : []));
  const earlier = later.length ? s.v.pick(x, y, { ...wanted, skip: new Set(later) }) : null;
  return earlier ?? s.v.pick(x, y, wanted);
}

/** Where a later feature has joined something onto a body, the face that was under the pointer before. */
function faceThen(s: SketchEditor, key: string, shown: KernelShape): KernelShape | undefined {
  const shape = bodiesThen(s)?.find(body => body.key === key)?.shape;
  if (!shape || shape.faceted) return undefined;
  const faces = facesOf(shape);
  if (faces.some(face => hashOf(face) === hashOf(shown))) return undefined;
  const { origin, direction } = s.v.raycaster.ray;
  const way = movedSince(s, key)?.way ?? m4I();
  const [from, to] = [origin, origin.clone().addScaledVector(direction, 2 * s.v.camera.far)].map(p =>
    m4Pt(way, p.toArray()),
  );
  const met = faces.flatMap(face =>
    (attempt(() => piercings(face, from, to)) ?? []).map(p => ({ face, far: dist3(p, from) })),
  );
  return met.sort((a, b) => a.far - b.far)[0]?.face;
}

/** An edge that was clicked before, alone or with its face, is not laid over itself. */
function addCopies(s: Within, curves: SketchEntity[]): void {
  const held = s.ents.flatMap(e => (e.proj && e.source ? [e.source as CurveSource] : []));
  const isHeld = ({ source }: SketchEntity) =>
    held.some(({ body, at }) => body === source.body && isPlace(at, source.at));
  const fresh = curves.filter(curve => !isHeld(curve));
  if (curves.length && !fresh.length) toast('That is in the sketch already');
  addCurves(s, inTheTimeline(s, fresh));
}

/** Of a curve that was trimmed a part is wanted, not the whole edge. */
function isWhole(e: SketchEntity): boolean {
  const [line] = polylinesOf(e);
  const { at } = e.source as CurveSource;
  return (
    e.t === 'circle' || [at[0], at[2]].every(p => [line[0], line.at(-1)!].some(end => dist(end, p) < 0.01))
  );
}

/**
 * What only comes after the sketch in the timeline is never there when the sketch is built. Edges that were projected
 * before give the curves that they gave then.
 */
function inTheTimeline({ A, editF, plane, ents }: Within, curves: SketchEntity[]): SketchEntity[] {
  const bodies = bodiesThen({ A, editF });
  if (!bodies) return curves;
  const later = new Set(movedSources(curves.map(curve => curve.source), plane!, bodies)); // biome-ignore format: one step
  if (later.size) toast(LATER);
  for (const curve of curves) if (later.has(curve.source)) delete curve.source;
  const moved = new Set(movedSources(ents.flatMap(e => (e.proj && e.source) || []), plane!, bodies)); // biome-ignore format: one step
  const isFree = (id: string) => {
    const e = ents.find(one => one.id === id);
    return !e || (moved.has(e.source) && isWhole(e));
  };
  return asBefore(curves, A.features.find(f => f.id === editF!.id)!.refs ?? {}, plane!, bodies, isFree);
}
