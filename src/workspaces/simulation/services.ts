// What scripts do with studies.
import { closeCommand } from '../../app/commands/dialog/open';
import { faceItemAtPoint } from '../../app/selection/items';
import { scriptChanges } from '../../app/script-services';
import { showWorkspace } from '../../app/workspace/switch';
import type { Vec3 } from '../../base/vec';
import { isConstraint, isLoad } from '../../engine/fem/study/read';
import {
  DIRECTIONS,
  LOAD_NAMES,
  MESH_SIZES,
  type MeshSize,
  type SimulationStudy,
  STANDARD_GRAVITY,
  STUDY_TYPES,
  type StudyConstraint,
  type StudyFace,
  type StudyLoad,
  type StudyOptions,
  type StudyType,
} from '../../engine/fem/study/types';
import { storedFace } from './faces';
import { kindOf } from './kind-table';
import { studyMaterial } from './model';
import { studyIssues } from './precheck';
import { solveStudyNow } from './solve';
import { stage } from './stage';
import { simStudy } from './state';
import {
  changeSetup,
  settleResults,
  frictionlessAxes,
  NOT_SQUARE,
  newStudy,
  putConstraint,
  putLoad,
  usualLoad,
} from './studies';
import { NO_STUDY } from './windows';

declare module '../../app/script-services' {
  interface ScriptServices {
    sim: typeof sim;
  }
}

function insist<T>(value: T, refusal: string): NonNullable<T> {
  if (!value) throw new Error(refusal);
  return value;
}

const NO_STUDY_YET = `${NO_STUDY} (simStudy())`;

const facesAt = (points: Vec3[]): StudyFace[] =>
  points.map(point => storedFace({ ...insist(faceItemAtPoint(point), `No face at ${point}`), point }));

interface NewStudy {
  type?: StudyType;
  options?: Partial<StudyOptions>;
  modes?: number;
  name?: string;
  material?: string;
  mesh?: MeshSize;
}

export const sim = {
  study({ type = 'static', options, modes, name, material, mesh }: NewStudy = {}) {
    const types = Object.keys(STUDY_TYPES);
    insist(types.includes(type), `Study type must be one of ${types.join(', ')}`);
    scriptChanges();
    if (!stage.open) showWorkspace('simulation');
    closeCommand(false);
    const given: Partial<SimulationStudy> = {
      ...(options && { opts: JSON.parse(JSON.stringify(options)) }),
      ...(modes != null && { modes: Number(modes) || 0 }),
      ...(name && { name: String(name) }),
      ...(material && { material: String(material) }),
      ...(mesh && { meshRes: MESH_SIZES.includes(mesh) ? mesh : 'medium' }),
    };
    const study = newStudy(type, given);
    return { id: study.id, name: study.name, material: studyMaterial(study).name };
  },
  constraint(
    points: Vec3[],
    { type = 'fixed', dx = 0, dy = 0, dz = 0, ux, uy, uz }: Partial<StudyConstraint> = {},
  ) {
    const study = insist(simStudy(), NO_STUDY_YET);
    const faces = facesAt(points);
    const held = { ux: ux !== false, uy: uy !== false, uz: uz !== false };
    insist(held.ux || held.uy || held.uz, 'A constraint has to hold one of ux, uy and uz');
    const slides = type === 'frictionless' && held.ux && held.uy && held.uz;
    const fields = {
      type,
      dx,
      dy,
      dz,
      faces,
      ...(slides ? insist(frictionlessAxes(faces), NOT_SQUARE) : held),
    };
    insist(isConstraint({ ...fields, id: '', name: '' }), 'A constraint needs numbers for its displacements');
    scriptChanges();
    const { id, name } = putConstraint(study, fields);
    return { id, name, faces: faces.length };
  },
  load(points: Vec3[], magnitude: number, options: Partial<StudyLoad> & { direction?: Vec3 } = {}) {
    const study = insist(simStudy(), NO_STUDY_YET);
    const faces = facesAt(points);
    const { direction, flip, h = 0, tamb = 20, tmax = 0 } = options;
    const type = options.type ?? usualLoad(study.type);
    insist(
      Object.hasOwn(LOAD_NAMES, type),
      'Load type must be force, pressure, temp, heat, convection, internal (cooling) or gate (molding)',
    );
    const [vx, vy, vz] = direction ?? [0, 0, -1];
    const dirMode = direction ? 'vector' : 'normal';
    const fields = {
      type,
      faces,
      dirMode,
      vx,
      vy,
      vz,
      mag: Number(magnitude) || 0,
      flip: !!flip,
      h,
      tamb,
      tmax,
    } as const;
    insist(isLoad({ ...fields, id: '', name: '' }), 'A load needs numbers for its direction and its figures');
    scriptChanges();
    const { id, name } = putLoad(study, fields);
    return { id, name, faces: faces.length };
  },
  gravity(on: boolean, { dir = '-Z', g }: { dir?: string; g?: number } = {}) {
    const study = insist(simStudy(), NO_STUDY);
    insist(DIRECTIONS.includes(dir), `The direction must be one of ${DIRECTIONS.join(', ')}`);
    scriptChanges();
    changeSetup(study, () => (study.gravity = { on: !!on, dir, g: Number(g) || STANDARD_GRAVITY }));
    return { ...study.gravity };
  },
  async solve() {
    const study = insist(simStudy(), NO_STUDY);
    const results = await solveStudyNow(study);
    if (!results) {
      const issues = studyIssues(study);
      throw new Error(
        issues.length
          ? `Solve failed — check the pre-check messages: ${issues.join(' ')}`
          : `${study.name} was stopped before it was solved`,
      );
    }
    scriptChanges();
    return kindOf(study)!.report(results, study);
  },
  /** Why the figures of the last solve are less than they seem. */
  warnings: () => simStudy()?.results?.warnings ?? [],
  results() {
    settleResults();
    const study = simStudy();
    return study?.results ? kindOf(study)!.report(study.results, study) : null;
  },
};
