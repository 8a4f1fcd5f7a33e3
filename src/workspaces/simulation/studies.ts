// Every change to the studies, each one step to undo. A change of a study's setup drops its results.
import { freeName, nameOrNext } from '../../base/names';
import { random36 } from '../../base/ids';
import { isPassing } from '../../app/document/rebuild';
import { documentSteps } from '../../app/document/steps';
import { A } from '../../app/state';
import { facetsOf } from '../../engine/fem/study/faces';
import { inOneWay, lacksDirection } from '../../engine/fem/study/prepare';
import {
  LOAD_NAMES,
  type LoadType,
  type SimulationStudy,
  STANDARD_GRAVITY,
  STUDY_TYPES,
  type StudyConstraint,
  type StudyFace,
  type StudyItem,
  type StudyLoad,
  type StudyResults,
  type StudyType,
} from '../../engine/fem/study/types';
import { toast } from '../../ui/messages';
import { faceTris } from './faces';
import { followStudies } from './follow';
import { kindOf } from './kind-table';
import { modelChanged } from './model';
import { dropResults, setupText, takeBack } from './results/aside';
import { stopProbing } from './results/probe';
import { simJSON, simResults, simStudy } from './state';
import { refresh, showSetup } from './view';

/**
 * Takes just the front of a name: "Study 3 - Static (copy)" gives "Study 3". A study renamed to
 * something else has no match and leaves its number free.
 */
const NUMBER = /^Study \d+/;
/** "Study 3": the type follows it in the name. */
const freeNumber = () =>
  freeName(
    'Study ',
    A.sim.studies.map(({ name }) => ({ name: NUMBER.exec(name)?.[0] })),
  );

const newId = () => `t${random36(6)}`;

/**
 * An undo step is the whole simulation state as text, not a list of edits. What runs after a
 * change then decides which results fit the state and what is shown.
 */
export const { steps: studySteps, change: changeStudies } = documentSteps(
  {
    // The selection goes in beside the saved data, so undoing a new or deleted study also brings
    // back which study was active.
    take: () => JSON.stringify({ ...simJSON(), sel: A.sim.sel }),
    restore(text) {
      // The parsed text puts new study objects in place of these, so their results have to be set
      // aside first. `settleResults` can then give them back to the studies they suit.
      for (const study of A.sim.studies) dropResults(study);
      Object.assign(A.sim, JSON.parse(text));
    },
    limit: 100,
  },
  () => {
    // `settleResults` refreshes by itself when it returns true, so the second refresh is for the
    // case where no results came or went.
    followStudies();
    if (!settleResults()) refresh();
  },
);

/**
 * Edits of constraints, loads and other inputs of the solver belong here. A change that leaves the
 * answer valid, such as a new name, goes through `changeStudies` and keeps the results.
 */
export const changeSetup = (study: SimulationStudy, edit: () => unknown): void =>
  changeStudies(() => {
    // Has to be read before the edit: afterwards the study no longer tells which setup its results
    // were solved for, and `dropResults` is given that text.
    const setup = setupText(study);
    edit();
    dropResults(study, setup);
  });

/** Results of another model go, and those of this one come back. True when that has changed what is shown. */
export function settleResults(): boolean {
  // No results are judged while `isPassing()` holds. The false makes the caller refresh as after a
  // plain change.
  if (isPassing()) return false;
  const suits = ({ model }: StudyResults) => !modelChanged(model);
  const stale = A.sim.studies.filter(({ results }) => results && !suits(results));
  // Worked out before the refresh below, which may switch `A.sim.showing` off once the results are
  // gone.
  const seen = A.sim.showing && stale.find(study => study === simStudy());
  for (const study of stale) dropResults(study);
  // The filter is run for its effect as well: `takeBack` is tried on each study, and those that
  // got results are kept for the count. It follows the dropping, so a study that has just lost
  // stale results can receive fitting ones.
  const back = A.sim.studies.filter(study => takeBack(study, suits));
  const isOther = stale.length + back.length > 0;
  if (isOther) refresh();
  if (seen && !A._scripting) toast(`The model has changed — solve ${seen.name} again`);
  return isOther;
}

/**
 * The new study becomes the active one within the same undo step. The returned object is the one
 * in the list, but restoring a step replaces it, so code that waits for long should hold the id.
 */
function append(study: SimulationStudy): SimulationStudy {
  changeStudies(() => {
    A.sim.studies.push(study);
    A.sim.sel = study.id;
  });
  return study;
}

/**
 * `given` is spread last and so wins over each default, the id and name included. Gravity starts
 * switched off, with its direction and strength filled in.
 */
export function newStudy(type: StudyType = 'static', given: Partial<SimulationStudy> = {}): SimulationStudy {
  const study: SimulationStudy = {
    id: newId(),
    name: `${freeNumber()} - ${STUDY_TYPES[type]}`,
    type,
    material: null,
    constraints: [],
    loads: [],
    gravity: { on: false, dir: '-Z', g: STANDARD_GRAVITY },
    meshRes: type === 'generative' ? 'coarse' : 'medium',
    results: null,
    ...given,
  };
  // Runs before the study is appended, so whatever it fills in belongs to the same undo step. It
  // gets a copy of the options, or an empty object when none were given.
  kindOf(study)?.begin?.(study, { ...given.opts });
  return append(study);
}

export function cloneStudy(study: SimulationStudy): void {
  // The number is replaced, not added to: with "Study 3" free, "Study 1 - Static" becomes "Study 3
  // - Static (copy)". A study called "Bracket" has no number to replace and becomes "Bracket
  // (copy)".
  const name = nameOrNext(`${study.name.replace(NUMBER, freeNumber())} (copy)`, A.sim.studies);
  // The deep copy keeps later edits of the clone's loads and constraints away from the original.
  // These items keep their ids, which is no clash because they are looked up within one study.
  append(structuredClone({ ...study, id: newId(), name, results: null }));
  toast(`Cloned to ${name} — change loads or material and solve to compare`);
}

/**
 * The study is found by identity, so it must be the object now in the list. Showing is switched
 * off first, so the refresh after the change leads to a setup and not to the results of a
 * neighbour.
 */
export function deleteStudy(study: SimulationStudy): void {
  dropResults(study);
  A.sim.showing = false;
  changeStudies(() => {
    A.sim.studies = A.sim.studies.filter(other => other !== study);
    // Asked after the list has shrunk, so the answer cannot be the deleted study; null when no
    // study is found.
    A.sim.sel = simStudy()?.id ?? null;
  });
}

/**
 * Selecting is no undo step. When results are on show and this study has none, the view falls back
 * to the setup and says why.
 */
export function simActivate({ id, name }: SimulationStudy): void {
  A.sim.sel = id;
  stopProbing();
  if (!A.sim.showing || simResults()) refresh();
  else {
    showSetup();
    toast(`${name} isn't solved yet — showing its setup`);
  }
}

type Unnamed<Item> = Omit<Item, 'id' | 'name'>;

/**
 * Replaces the item with the same id in its place, or appends it. In a list of two, an unknown id
 * gives -1 and the item lands at index 2. `list` must be the study's own array, since it is
 * changed directly.
 */
function put<Item extends StudyItem>(study: SimulationStudy, list: Item[], item: Item): Item {
  const at = list.findIndex(({ id }) => id === item.id);
  changeSetup(study, () => {
    list[at < 0 ? list.length : at] = item;
  });
  return item;
}

/**
 * Without an id this adds a constraint; with the id of an existing one it edits that. `old` is
 * spread after the fresh name, so an edited constraint keeps its name even if its type changes,
 * along with what `fields` leaves out, such as being suppressed.
 */
export function putConstraint(study: SimulationStudy, fields: Unnamed<StudyConstraint>, id = newId()) {
  const old = study.constraints.find(one => one.id === id);
  const kind =
    fields.type === 'prescribed' ? 'Displacement' : fields.type === 'frictionless' ? 'Frictionless' : 'Fixed';
  return put(study, study.constraints, {
    id,
    name: freeName(kind, study.constraints),
    ...old,
    ...fields,
  });
}

/**
 * Unlike a constraint, a load is renamed when its type changes: the old name stays only if it
 * starts with the caption of the new type. Numbering looks at the other loads of that type alone.
 */
export function putLoad(study: SimulationStudy, fields: Unnamed<StudyLoad>, id = newId()) {
  const old = study.loads.find(one => one.id === id);
  const kind = LOAD_NAMES[fields.type];
  const others = study.loads.filter(load => load !== old && load.type === fields.type);
  const name = old?.name.startsWith(kind) ? old.name : freeName(kind, others);
  return put(study, study.loads, { ...old, ...fields, id, name });
}

const USUAL_LOADS: Partial<Record<StudyType, LoadType>> = {
  thermal: 'temp',
  cooling: 'internal',
  molding: 'gate',
};
export const usualLoad = (type: StudyType = 'static'): LoadType => USUAL_LOADS[type] ?? 'force';

/** Why a load pushes nowhere. */
export function undirected(
  load: Parameters<typeof lacksDirection>[0] & { faces: Parameters<typeof faceTris>[0] },
): string | null {
  // The components are tested first, without the faces. The second test needs triangles: a load
  // with no faces yet gets null and no complaint.
  if (lacksDirection(load)) return 'X, Y and Z are all 0';
  const tris = faceTris(load.faces);
  return tris.length && lacksDirection(inOneWay({ ...load, tris }))
    ? 'its faces look to all sides — choose Vectors, or Pressure to press on each of them'
    : null;
}

/** The first of X, Y and Z that all these faces are square to, as the components that are held. */
export function frictionlessAxes(faces: StudyFace[]) {
  const facets = facetsOf(faceTris(faces)).filter(({ area }) => area > 1e-9);
  // 0.98 is the cosine of about 11 degrees, the tilt still taken as square. The sign is ignored,
  // so opposite sides of a block pass together. Without the length test, an empty list would count
  // as square to X.
  const axis = [0, 1, 2].find(
    q => facets.length && facets.every(({ normal }) => Math.abs(normal[q]) >= 0.98),
  );
  // Faces square to Z give `uz` true and the other two false, so the part can still slide along
  // them. Undefined means that no axis fits.
  return axis === undefined ? undefined : { ux: axis === 0, uy: axis === 1, uz: axis === 2 };
}
export const NOT_SQUARE = 'Frictionless works on flat faces square to X, Y or Z (all the same way)';
