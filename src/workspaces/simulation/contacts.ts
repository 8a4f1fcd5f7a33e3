// Which bodies touch. They share the mesh where they meet whatever this list says; it tells the contact
// pressure where to look.
import { type BufferGeometry, Matrix4 } from 'three';
import { MeshBVH } from 'three-mesh-bvh';
import { displayedBody } from '../../app/display/displayed-body';
import { A } from '../../app/state';
import { counted } from '../../base/words';
import type { Soup } from '../../engine/fem/mesh/near';
import { contactPressure } from '../../engine/fem/study/contact-pressure';
import type { SimulationStudy, StudyContact, StudyResults } from '../../engine/fem/study/types';
import { toast } from '../../ui/messages';
import { byCorner } from './faces';
import { nameOfBody } from './model';
import { changeStudies } from './studies';

/** Faces that lie on each other differ by rounding, in mm. */
const TOUCH = 0.002;

function touch(one: BufferGeometry, other: BufferGeometry): boolean {
  const [tree] = [one, other].map(geometry => {
    geometry.computeBoundingBox();
    return (geometry.boundsTree ??= new MeshBVH(geometry, { indirect: true })) as MeshBVH;
  });
  if (!one.boundingBox!.clone().expandByScalar(0.05).intersectsBox(other.boundingBox!)) return false;
  const nearest = tree.closestPointToGeometry(other, new Matrix4(), undefined, undefined, TOUCH, 0.05);
  return !!nearest && nearest.distance <= TOUCH;
}

const known = new WeakMap<BufferGeometry, WeakMap<BufferGeometry, boolean>>();

function stillTouch({ a, b }: StudyContact): boolean {
  const [one, other] = [a, b].map(key => displayedBody(key)?.mesh.geometry);
  if (!one || !other) return false;
  if (!known.has(one)) known.set(one, new WeakMap());
  const found = known.get(one)!;
  if (!found.has(other)) found.set(other, touch(one, other));
  return found.get(other)!;
}

/** The contacts as they are now: a change of the model may have parted them. */
export const contactsNow = ({ contacts = [] }: SimulationStudy) =>
  contacts.map(contact => {
    const [one, other] = [[contact.a, contact.na] as const, [contact.b, contact.nb] as const].map(
      ([key, then]) => (displayedBody(key) ? nameOfBody(key) : then),
    );
    return { one, other, apart: !stillTouch(contact) };
  });

/** Where the load was to go through a contact, the result is another one. */
export const partedContacts = (study: SimulationStudy): string[] =>
  contactsNow(study).flatMap(({ one, other, apart }) =>
    apart ? [`${one} and ${other} were in contact and no longer touch`] : [],
  );

function touchingBodies(): StudyContact[] {
  const bodies = A.viewer.bodies.filter(({ visible }) => visible);
  return bodies.flatMap(({ key: a, mesh }, i) =>
    bodies
      .slice(i + 1)
      .filter(other => touch(mesh.geometry, other.mesh.geometry))
      .map(({ key: b }): StudyContact => ({ a, b, na: nameOfBody(a), nb: nameOfBody(b), type: 'bonded' })),
  );
}

export function simAutoContacts(study: SimulationStudy, contacts = touchingBodies()): void {
  changeStudies(() => (study.contacts = contacts));
  toast(
    contacts.length
      ? `Found ${counted(contacts.length, 'contact')} — touching bodies are bonded`
      : 'No touching bodies found',
  );
}

/** Undefined for results without stresses. */
export function simContactPressure(results: StudyResults, study: SimulationStudy) {
  if (!results.p3) return undefined;
  // A change of the model may have brought bodies together, or cut one in two.
  const now = touchingBodies();
  const isListed = (one: StudyContact) => study.contacts?.some(({ a, b }) => a === one.a && b === one.b);
  if (!study.contacts?.length || !now.every(isListed)) simAutoContacts(study, now);
  const pairs = study.contacts!.flatMap(({ a, b }) => {
    const skins = [a, b].flatMap(key => displayedBody(key)?.mesh.geometry ?? []);
    return skins.length === 2 ? [skins.map(skin => byCorner(skin, 'position')) as [Soup, Soup]] : [];
  });
  return Object.assign(results, contactPressure(results.mesh, results.p3, pairs)).contactInfo;
}
