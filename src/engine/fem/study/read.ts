// Studies as they come from a file.
import { having, isNumber, isPoint, isRecord, isText, listOf, maybe, oneOf } from '../../../base/checks';
import { Sieve } from '../../../base/sieve';
import { isFingerprint } from '../../kernel/picks/noted/check';
import { LOAD_NAMES, MESH_SIZES, type SimulationStudy, STANDARD_GRAVITY, STUDY_TYPES } from './types';

const isFace = having({
  body: maybe(isText),
  point: isPoint(3),
  normal: maybe(isPoint(3)),
  mark: maybe(having({ at: isPoint(3), normal: isPoint(3), index: isNumber, of: isNumber })),
  ref: maybe(isFingerprint),
  seat: maybe(isFingerprint),
});
const numbers = (...keys: string[]) => Object.fromEntries(keys.map(key => [key, maybe(isNumber)]));
const ITEM = { id: isText, name: isText, faces: listOf(isFace) };

export const isConstraint = having({ ...ITEM, type: isText, ...numbers('dx', 'dy', 'dz') });
export const isLoad = having({
  ...ITEM,
  type: oneOf(...Object.keys(LOAD_NAMES)),
  mag: isNumber,
  ...numbers('vx', 'vy', 'vz', 'h', 'tamb', 'tmax'),
});
const isContact = having({ a: isText, b: isText, na: isText, nb: isText });
const isGravity = having({ dir: isText, g: isNumber });
const isStudy = having({ id: isText, name: isText, type: oneOf(...Object.keys(STUDY_TYPES)) });

/** The sound studies without results, and how many records had to be left out. */
export function readStudies(found: unknown): { studies: SimulationStudy[]; dropped: number } {
  const sieve = new Sieve();
  const studies = sieve.keep(found as SimulationStudy[], isStudy).map(study => ({
    ...study,
    material: isText(study.material) ? study.material : null,
    constraints: sieve.keep(study.constraints, isConstraint),
    loads: sieve.keep(study.loads, isLoad),
    gravity: isGravity(study.gravity) ? study.gravity : { on: false, dir: '-Z', g: STANDARD_GRAVITY },
    meshRes: MESH_SIZES.includes(study.meshRes) ? study.meshRes : 'medium',
    ...('contacts' in study && { contacts: sieve.keep(study.contacts, isContact) }),
    ...('opts' in study && !isRecord(study.opts) && { opts: {} }),
    results: null,
  }));
  return { studies, dropped: sieve.dropped };
}
