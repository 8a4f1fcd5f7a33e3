// What a solid touches, and which of that a join takes in.
import { evaluation } from '../evaluation';
import { attempt, bboxOverlap, common, distance, facesOf, solidsOf, volOf } from '../occt';
import type { BodyRecord, EditedJoin, FeatureRecord, KernelShape, MetBefore } from '../types';
import { boardUnder } from './find';

const editOf = (joins: FeatureRecord['joins']): EditedJoin | undefined =>
  typeof joins === 'object' && !Array.isArray(joins) ? joins : undefined;

/** What a join holds to, where that is known. */
export const keptBy = (joins: FeatureRecord['joins']): string[] | undefined =>
  Array.isArray(joins) ? joins : editOf(joins)?.kept;

/** Bought parts and copper are not joined to the model just because they stand near what is added. */
export const staysApart = (body: BodyRecord): boolean => !!body.fastener || boardUnder(body) !== undefined;

/** A cap drawn on a switch is no part of it, unless somebody says so. */
const isOnBoard = ({ comp }: BodyRecord): boolean =>
  !!comp && evaluation.features.some(({ id, type }) => id === comp && type === 'pcb3d');

/** The bodies that a solid really meets, of those that it may be joined to. Boxes alone would weld a post to the case around it. */
export function touching(bodies: BodyRecord[], shape: KernelShape): BodyRecord[] {
  const { joins, CUR, component } = evaluation;
  const kept = keptBy(joins);
  const isOffered = (body: BodyRecord) =>
    !staysApart(body) && (joins === 'touching' || (component ? body.comp === component : !isOnBoard(body)));
  const mayJoin = (body: BodyRecord) =>
    kept?.includes(body.key) ? !body.fastener : isOffered(body) && (!kept || isReachedNow(body, shape));
  let found = bodies.filter(body => mayJoin(body) && reaches(shape, body));
  if (CUR && Array.isArray(joins)) CUR.reachedAnew = keysOf(found).filter(key => !joins.includes(key));
  if (!found.length && kept) {
    const keys = withWholes(kept);
    found = bodies.filter(body => standsFor(body, keys, bodies) && reaches(shape, body));
  }
  if (CUR) CUR.touched = [...new Set([...(CUR.touched ?? []), ...keysOf(found)])];
  return found;
}

const keysOf = (bodies: readonly BodyRecord[]): string[] => bodies.map(({ key }) => key);

/** Whether the edit of this join has taken it to a body, or that of an earlier one in the body has taken that here. */
function isReachedNow({ key, shape, reaching }: BodyRecord, solid: KernelShape): boolean {
  const { joins, CUR } = evaluation;
  const edit = editOf(joins);
  if (edit) return isReachedAnew(edit, key, solid, shape);
  return (
    !!CUR &&
    !!reaching?.solids.some(
      one => bboxOverlap(one, solid) && meet(one, solid) && isReachedAnew(reaching, CUR.f.id, one, solid),
    )
  );
}

/** Of shapes that meet: whether they did not before, or only touched and now go into each other. */
export const isReachedAnew = (
  before: MetBefore,
  key: string,
  one: KernelShape,
  other: KernelShape,
): boolean => !before.inside.includes(key) && (!before.beside.includes(key) || shareSpace(one, other));

/** Boxes that only touch hold nothing in common. With a mesh it would take too long to tell. */
export const shareSpace = (one: KernelShape, other: KernelShape): boolean =>
  !one.faceted &&
  !other.faceted &&
  bboxOverlap(one, other, -1e-6) &&
  (attempt(() => solidsOf(common(one, [other])).some(solid => volOf(solid) > 1e-6)) ?? true);

/** For joins that were made later. */
export function noteReaching(bodies: readonly BodyRecord[], key: string): void {
  const edit = editOf(evaluation.joins);
  const solids = evaluation.CUR?.added;
  if (!edit || !solids) return;
  for (const body of bodies)
    if (body.key === key || body.took?.includes(key)) body.reaching = { ...edit, solids };
}

/** Of a mesh the box has to do. */
export const reaches = (solid: KernelShape, { shape }: BodyRecord): boolean =>
  bboxOverlap(shape, solid) && (!!shape.faceted || meet(shape, solid));

/** As a rule a face near the solid tells, which takes a fraction of the time that the whole body does. */
function meet(body: KernelShape, solid: KernelShape): boolean {
  const gapTo = (one: KernelShape) => attempt(() => distance(one, solid));
  const isNear = (face: KernelShape) => bboxOverlap(face, solid) && (gapTo(face) ?? 1) < 1e-4;
  return facesOf(body).some(isNear) || (gapTo(body) ?? 0) < 1e-4;
}

/** These, and what pieces among them are a part of while their split is suppressed. */
function withWholes(keys: readonly string[]): string[] {
  const all = [...keys];
  for (const { id, suppressed, pieceNames, body } of evaluation.features.toReversed())
    if (suppressed && pieceNames && typeof body === 'string' && all.some(key => key.startsWith(`${id}:`)))
      all.push(body);
  return all;
}

/** Whether a body is one of these, has taken one in since they were picked, or was split off one of them. */
function standsFor(body: BodyRecord, keys: readonly string[], bodies: readonly BodyRecord[]): boolean {
  if (body.fastener) return false;
  if (keys.includes(body.key) || body.took?.some(key => keys.includes(key))) return true;
  if (!body.piece || !body.from) return false;
  const whole = bodies.find(({ key }) => key === body.from);
  return keys.includes(body.from) || (!!whole && standsFor(whole, keys, bodies));
}
