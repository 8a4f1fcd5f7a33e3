// The second half of an Injection Molding study: the filling from known gates, as the study's results.
import { job } from '../../../base/job';
import type { Solved, StudyOptions } from '../study/types';
import type { Cavity } from './cavity';
import { type MouldingFigures, solveMolding } from './fill';
import type { MouldingPlastic } from './plastics';

declare module '../study/types' {
  interface Solved {
    molding?: MouldingFigures & { autoGate: boolean; picked: number };
  }
}

export interface Filling {
  cavity: Cavity;
  plastic: MouldingPlastic;
  sources: number[];
  /** How many spots the user chose. */
  picked: number;
  opts: StudyOptions;
}

/** A smaller share is crumbs that meshing broke off. */
export const SHORT_SHOT = 0.002;

export const fillCavity = job(
  'fill-cavity',
  ({ cavity, plastic, sources, picked, opts }: Filling): Solved => {
    const autoGate = !picked;
    const { figures, fields } = solveMolding(cavity, plastic, sources, {
      ...{ fillTime: opts.fillTime, maxPressure: opts.maxP },
      pull: { X: 0, Y: 1 }[opts.pull.toUpperCase()] ?? 2,
    });
    const [time, pressure] = [figures.fillTime.toFixed(2), figures.pressure.toFixed(0)];
    const failed = figures.shortShot > SHORT_SHOT;
    const message = [
      `Filled in {s} s · fill time ${time} s · pressure ${pressure} MPa`,
      failed && `SHORT SHOT: about ${(100 * figures.shortShot).toFixed(0)} % of the part will not fill`,
      autoGate && 'injection location chosen automatically',
    ];
    return {
      ...{
        ...fields,
        mesh: cavity.mesh,
        mat: { name: plastic.name },
        molding: { ...figures, autoGate, picked },
      },
      ...{ field: 'fill', comp: 'total', scale: 'none', label: `fills in ${time} s at ${pressure} MPa` },
      ...{ failed, message: message.filter(Boolean).join(' · ') },
    };
  },
);
