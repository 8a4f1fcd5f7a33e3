import { roundTo } from '../../../base/numbers';
import { solveStudy } from '../../../engine/fem/study/solve-study.job';
import type { StudyResults } from '../../../engine/fem/study/types';
import { addStudyKinds, baseReport, solveBy, type StudyKind } from '../kind-table';

const significant = (value = 0) => Number(value.toPrecision(5));
const to = (decimals: number, value = 0) => roundTo(value, decimals);

const kind = (figures: (r: StudyResults) => Record<string, unknown>): StudyKind => ({
  solve: input => solveBy(solveStudy, input),
  report: (results, study) => ({ ...baseReport(results, study), ...figures(results) }),
});

addStudyKinds({
  static: kind(r => ({
    reactions: r.reactionsPer!.map(({ name, fx, fy, fz }) => ({
      constraint: name,
      fx: to(3, fx),
      fy: to(3, fy),
      fz: to(3, fz),
    })),
    maxEquivalentStrain: significant(r.strain?.maxEq),
    maxVonMises: to(3, r.maxVM),
    minSafetyFactor: to(3, r.minSF),
    maxDisplacement: to(5, r.maxDisp),
    mass_kg: to(5, r.mass),
    iterations: r.iterations,
  })),
  modal: kind(r => ({ frequencies_hz: r.modes!.map(({ freq }) => to(3, freq)), mass_kg: to(5, r.mass) })),
  thermal: kind(r => ({
    minTemperature: to(3, r.minT),
    maxTemperature: to(3, r.maxT),
    maxHeatFlux_W_mm2: significant(r.maxFlux),
    iterations: r.iterations,
  })),
  thermalstress: kind(r => ({
    min_temp_c: to(2, r.minT),
    max_temp_c: to(2, r.maxT),
    max_von_mises_mpa: to(2, r.maxVM),
    max_displacement_mm: to(5, r.maxDisp),
    min_safety_factor: to(3, r.minSF),
  })),
  buckling: kind(r => ({ buckling_factor: to(4, r.buckling?.lambda) })),
  nonlinear: kind(r => ({
    max_von_mises_mpa: to(2, r.maxVM),
    max_plastic_strain: r.maxPlastic,
    yielded_elements: r.yieldedElems,
    max_displacement_mm: to(5, r.maxDisp),
    converged: r.converged,
  })),
  fatigue: kind(({ fatigue, maxVM }) => ({
    min_life_cycles: fatigue?.minLife,
    fatigue_safety_factor: to(3, fatigue?.minSF),
    endurance_limit_mpa: to(1, fatigue?.Se),
    max_von_mises_mpa: to(2, maxVM),
  })),
  event: kind(({ drop, minSF }) => ({
    impact_speed_mm_s: to(1, drop?.speed),
    peak_von_mises_mpa: to(2, drop?.peak),
    min_safety_factor: to(3, minSF),
    contact_us: drop?.contact ? to(1, 1e6 * drop.contact) : null,
  })),
});
