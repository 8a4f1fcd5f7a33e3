// What differs between the types of study. Each file of `kinds/` adds its own; they are found by a glob.
import type { TemplateResult } from 'lit-html';
import type { Object3D } from 'three';
import type { Row } from '../../app/browser/row';
import type { FieldOf } from '../../app/commands/types';
import { runJob } from '../../app/jobs';
import type { Job } from '../../base/job';
import { toast } from '../../ui/messages';
import { roundTo } from '../../base/numbers';
import type { StudyInput } from '../../engine/fem/study/prepare';
import type {
  SimulationStudy,
  Solved,
  StudyOptions,
  StudyResults,
  StudyType,
} from '../../engine/fem/study/types';
import type { BodyRecord } from '../../engine/kernel/types';

export interface StudyKind {
  /** Null when it was stopped. It throws a sentence for the user. */
  solve(input: StudyInput, study: SimulationStudy): Promise<Solved | null>;
  /** What scripts get to know of the results. */
  report(results: StudyResults, study: SimulationStudy): Record<string, unknown>;

  /** What it solves, where that is not the visible bodies. */
  bodies?(study: SimulationStudy): BodyRecord[];
  /** The study's one material plays no part. */
  ownMaterials?: boolean;
  /** Each body is solved as what it is made of, also where the study has a material. */
  bodyMaterials?: boolean;
  /** Completes a new study; `options` are those of a script. */
  begin?(study: SimulationStudy, options: Record<string, unknown>): void;
  /** For the pre-check, ahead of those about constraints and loads. */
  issues?(study: SimulationStudy): string[];
  /** Its group of Study Settings, where that needs the type's own tables. */
  settings?(): FieldOf<StudyOptions>[];
  /** Browser rows in place of the study's material. */
  rows?(study: SimulationStudy): Row[];

  /** Tags and points that lie over results that are not sliced. */
  marks?(results: StudyResults): Object3D[];
  /** The body of the Results Summary window. */
  summary?(results: StudyResults): TemplateResult;
  /** That window opens by itself after a solve. */
  summaryAtOnce?: boolean;
}

const STUDY_KINDS = new Map<StudyType, StudyKind>();

export function addStudyKinds(kinds: Partial<Record<StudyType, StudyKind>>): void {
  for (const [type, kind] of Object.entries(kinds)) STUDY_KINDS.set(type as StudyType, kind);
}

export const kindOf = (study: SimulationStudy | undefined): StudyKind | undefined =>
  study && STUDY_KINDS.get(study.type);

/** Runs a type's job. A stage of the work, which it tells with 0 done, is said as a message. */
export const solveBy = <In, Out>(job: Job<In, Out>, input: In, windDown?: () => void) =>
  runJob(job, input, { label: 'Solving', windDown, onProgress: (done, text) => done || toast(`${text}…`) });

/** What most reports begin with. */
export const baseReport = ({ mat, mesh, ms }: StudyResults, { name, type }: SimulationStudy) => ({
  study: name,
  type,
  material: mat.name,
  elements: mesh.nel,
  nodes: mesh.nnode,
  seconds: roundTo(ms / 1000, 2),
});

/** The same for types whose cells are no elements of one material. */
export function cellReport(results: StudyResults, of: SimulationStudy) {
  const { study, type, elements, seconds } = baseReport(results, of);
  return { study, type, cells: elements, seconds };
}
