// What a join takes in: a new one what it touches. An edited one keeps what it was joined to, and takes in what it newly
// reaches.
import { isReachedAnew, reaches, shareSpace } from '../../../engine/kernel';
import type {
  BodyRecord,
  FeatureNotes,
  FeatureRecord,
  KernelShape,
  MetBefore,
  RegenResult,
} from '../../../engine/kernel/types';
import { isIdentity, m4Inverse } from '../../../base/vec';
import { listInWords } from '../../../base/words';
import { moved } from '../../../engine/kernel/occt';
import { tellingBodyName } from '../../document/names';
import { A } from '../../state';
import { bodiesBefore, wayBefore } from '../kit/before';
import type { Command } from '../types';

const ALWAYS_JOINED = new Set(['emboss', 'rib', 'web']);

/** What an older record unites stays so until its operation is changed. */
export function joinsOf(cmd: Command, record: FeatureRecord, old?: FeatureRecord): FeatureRecord['joins'] {
  const isJoin = record.op === 'join' || ALWAYS_JOINED.has(record.type);
  if (isJoin && (!old || old.op !== record.op)) return cmd.chosenOp ? 'touching' : 'own';
  if (!isJoin || cmd.isAsOpened || !Array.isArray(old?.joins)) return old?.joins;
  const { touched = [] } = notesAsOpened(cmd);
  return { kept: [...new Set([...old.joins, ...touched])], ...metBefore(cmd, !old.joins.length) };
}

const notesAsOpened = ({ opened, editId }: Command): FeatureNotes => opened?.notes[editId!] ?? {};

/** `isLoose`: it was joined to nothing, and may be joined to all that it touches at its step. */
function metBefore(cmd: Command, isLoose: boolean): MetBefore {
  if (cmd.metBefore) return cmd.metBefore;
  const { touched = [], added = [] } = notesAsOpened(cmd);
  const then = bodiesBefore(cmd);
  const met = [...metBy(added, then), ...metBy(addedNow(cmd.editId!, cmd, cmd.opened!), cmd.opened!.bodies)];
  const free = isLoose ? then.map(({ key }) => key) : [];
  const keysOf = (isInside: boolean) =>
    met
      .filter(one => one.isInside === isInside && !holds(one.body, cmd.editId!))
      .flatMap(({ body: { key, took = [] } }) => [key, ...took])
      .filter(key => !free.includes(key));
  cmd.metBefore = { inside: [...touched, ...keysOf(true)], beside: keysOf(false) };
  return cmd.metBefore;
}

const metBy = (solids: KernelShape[], bodies: BodyRecord[]) =>
  bodies
    .filter(body => solids.some(solid => reaches(solid, body)))
    .map(body => ({ body, isInside: solids.some(solid => shareSpace(solid, body.shape)) }));

/** What a join adds, where that is seen: its part may have been moved since. */
function addedNow(id: string, cmd: Command, { bodies, notes }: RegenResult): KernelShape[] {
  const { added = [] } = notes[id] ?? {};
  const way = m4Inverse(wayBefore(cmd, bodies.find(body => holds(body, id))?.moves));
  return isIdentity(way) ? added : added.map(solid => moved(solid, way));
}

/** Whether it is the body that a feature has made, or was joined to. */
const holds = ({ key, took }: BodyRecord, id: string): boolean => key === id || !!took?.includes(id);

/**
 * What it touches later on is not taken in, unless it could not be built yet, or just misses the part on which it was
 * drawn: then it is joined once that is put right.
 */
export function settleJoins(record: FeatureRecord): void {
  const note = A.result.notes[record.id];
  const { joins } = record;
  if (!note || A.result.errors[record.id] || !joins || Array.isArray(joins)) return;
  const touched = note.touched ?? [];
  if (typeof joins === 'object') {
    // What it was taken away from has lost it. Alone, it waits for what it was joined to.
    const kept = touched.length ? joins.kept.filter(key => !joins.inside.includes(key)) : joins.kept;
    record.joins = [...new Set([...kept, ...touched])];
    settleLater();
  } else if (touched.length || !missedPart(record)) record.joins = touched;
}

/** What was made after an edited join and is joined to it now stays so. */
function settleLater(): void {
  for (const f of A.features) {
    const { reachedAnew = [] } = A.result.notes[f.id] ?? {};
    if (reachedAnew.length) f.joins = [...(f.joins as string[]), ...reachedAnew];
  }
}

/** The body on which its sketch was drawn, where it does not touch that. */
export function missedPart(f: FeatureRecord): string | undefined {
  const part = A.result.notes[f.sketch]?.home?.[0];
  const body = A.result.bodies.find(({ key }) => key === part);
  const { added = [] } = A.result.notes[f.id] ?? {};
  return body && added.some(solid => reaches(solid, body)) ? undefined : part;
}

// ---------- what is said of it

/** The bodies that a join has made one. Of an edited one, those that were not before. */
export function madeOne(id: string, cmd: Command | null): string[] {
  const { united = [], added } = A.result.notes[id] ?? {};
  if (cmd?.editId !== id || !cmd.opened) return united;
  const { bodies } = A.result;
  const whole = added && bodies.find(body => holds(body, id));
  const wasJoin = cmd.record?.op === 'join';
  const gone = cmd.opened.bodies.filter(
    ({ key }) =>
      whole?.took?.includes(key) && !bodies.some(body => body.key === key) && (wasJoin || key !== id),
  );
  return whole && gone.length ? [whole, ...gone].map(tellingBodyName) : [];
}

/** What it reaches and is not joined to, since that belongs to another component or is made later. */
export function leftApart(f: FeatureRecord, cmd: Command): string {
  const own = A.result.bodies.find(body => holds(body, f.id));
  // What is put on a face is joined to that body alone: a hook reaches into the other half of its housing.
  const isForAll = f.op === 'join' && A.result.notes[f.id]?.touched;
  if (!isForAll || !own || A.dragging) return '';
  const before = cmd.isAsOpened ? undefined : cmd.metBefore;
  const isAlone = own.key === f.id && !own.took;
  if (!isAlone && !before) return '';
  const solids = addedNow(f.id, cmd, A.result);
  const isApart = (body: BodyRecord) =>
    (isAlone && body.comp !== own.comp) ||
    (!!before && solids.some(solid => isReachedAnew(before, body.key, solid, body.shape)));
  const others = A.result.bodies.filter(
    body =>
      body !== own &&
      !body.fastener &&
      !body.shape.faceted &&
      solids.some(solid => reaches(solid, body)) &&
      isApart(body),
  );
  if (!others.length) return '';
  const are = others.length > 1 ? 'are' : 'is';
  const isElsewhere = others.some(({ comp }) => comp !== own.comp);
  const why = isElsewhere ? 'not part of the same component' : 'made after it';
  return `It stays apart from ${listInWords(others.map(tellingBodyName))}, which ${are} ${why} — Combine makes them one`;
}
