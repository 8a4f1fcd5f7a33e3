// What a study takes from the design: bodies, materials, and a signature by which old results are known.
import { visibleBodies } from '../../app/document/visible';
import type { BufferGeometry } from 'three';
import { displayedBody } from '../../app/display/displayed-body';
import { bodyName } from '../../app/document/names';
import { A } from '../../app/state';
import { knownMaterial, materialFor, type StructuralMaterial } from '../../engine/fem/materials';
import { inOneWay, type OnFaces, type StudyInput } from '../../engine/fem/study/prepare';
import { active, optionsOf, type SimulationStudy, type StudyItem } from '../../engine/fem/study/types';
import { closedMesh } from '../../engine/kernel/occt';
import type { BodyRecord } from '../../engine/kernel/types';
import { faceTris } from './faces';
import { kindOf } from './kind-table';

/** Sheets enclose nothing. */
export const meshedBodies = (): BodyRecord[] => visibleBodies().filter(({ surface }) => !surface);

export function leftOut(): string[] {
  const shown = visibleBodies();
  const hidden = A.result.bodies.filter(body => !body.surface && !shown.includes(body));
  return hidden.length ? [`Left out, since they are hidden now: ${hidden.map(bodyName).join(', ')}`] : [];
}

export function nameOfBody(key: string): string {
  const body = A.result.bodies.find(one => one.key === key);
  return body ? bodyName(body) : key;
}

const physical = (key: string | undefined): string | undefined => A.looks[key ?? '']?.material;
export const askedMaterial = (study: SimulationStudy) => study.material || physical(meshedBodies()[0]?.key);

/** One material serves all bodies: the study's own, else that of the first body that is meshed. */
export const studyMaterial = (study: SimulationStudy): StructuralMaterial =>
  materialFor(askedMaterial(study));

export const askedOfBody = (study: SimulationStudy, key: string) => physical(key) || study.material;
export const simBodyMaterial = (study: SimulationStudy, key: string): StructuralMaterial =>
  materialFor(askedOfBody(study, key));

export function materialWarnings(study: SimulationStudy): string[] {
  const [asked, { name }] = [askedMaterial(study), studyMaterial(study)];
  if (asked && !knownMaterial(asked))
    return [`There are no strength figures for ${asked}, so it was solved as ${name}`];
  const differ =
    !study.material && meshedBodies().some(({ key }) => materialFor(physical(key)).name !== name);
  return differ ? [`The bodies have different materials; all were solved as ${name}`] : [];
}

export const onFaces = <Item extends StudyItem>(items: Item[]): OnFaces<Item>[] =>
  active(items).map(item => ({ ...item, tris: faceTris(item.faces) }));

export function studyInput(study: SimulationStudy, solved: BodyRecord[]): StudyInput {
  const { type, meshRes, gravity, modes } = study;
  const bodies = solved.map(({ key, shape }) => {
    const { pos, idx } = closedMesh(shape);
    return { key, name: nameOfBody(key), pos, idx };
  });
  return {
    ...{ type, meshRes, gravity, modes, bodies, mat: studyMaterial(study), opts: optionsOf(study) },
    ...{ constraints: onFaces(study.constraints), loads: onFaces(study.loads).map(inOneWay) },
  };
}

const hashes = new WeakMap<BufferGeometry, number>();

function shapeOf(key: string): string {
  const geometry = displayedBody(key)?.mesh.geometry;
  if (!geometry) return '';
  if (!hashes.has(geometry)) {
    let hash = 0;
    for (const value of geometry.getAttribute('position').array)
      hash = Math.imul(hash ^ Math.round(1e4 * value), 16777619) + 1;
    hashes.set(geometry, hash);
  }
  return `${hashes.get(geometry)}`;
}

const signatureOf = (key: string): string => `${shapeOf(key)} ${physical(key)}`;

/** With the bodies' materials, unless the study has one that takes their place. */
export function modelSignature(study: SimulationStudy): Map<string, string> {
  const sign = study.material && !kindOf(study)?.bodyMaterials ? shapeOf : signatureOf;
  return new Map(A.result.bodies.map(({ key }) => [key, sign(key)]));
}

/** A new mesh body does not count: that is how results themselves come into the design. */
export const modelChanged = (model: Map<string, string>): boolean =>
  [...model].some(([key, signature]) => signature !== shapeOf(key) && signature !== signatureOf(key)) ||
  A.result.bodies.some(({ key, shape }) => !model.has(key) && !shape?.faceted);
