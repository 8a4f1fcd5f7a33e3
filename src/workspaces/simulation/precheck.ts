// What keeps a study from being solved, in words that say what to do.
import { html } from 'lit-html';
import { A } from '../../app/state';
import { counted } from '../../base/words';
import { freeMotions } from '../../engine/fem/study/freedom';
import { isMechanical, movesOf } from '../../engine/fem/study/prepare';
import { active, type SimulationStudy } from '../../engine/fem/study/types';
import { liveWindow } from '../../ui/form';
import { toast } from '../../ui/messages';
import { findFace, foundFaces } from './faces';
import { kindOf } from './kind-table';
import { meshedBodies, nameOfBody, onFaces } from './model';
import { frictionlessAxes, NOT_SQUARE, undirected } from './studies';
import { bullets } from './windows';

const UNCONSTRAINED = ['thermal', 'event', 'cooling', 'molding'];

export function studyIssues(study: SimulationStudy): string[] {
  const { type, gravity } = study;
  const [constraints, loads] = [active(study.constraints), active(study.loads)];
  const issues: string[] = [];
  const need = (met: unknown, text: string) => met || issues.push(text);
  need((kindOf(study)?.bodies ? A.result.bodies : meshedBodies()).length, 'There is no body to analyse.');
  issues.push(...(kindOf(study)?.issues?.(study) ?? []));
  if (type === 'thermal' || type === 'thermalstress')
    need(
      loads.some(load => load.type === 'temp' || (load.type === 'convection' && (load.h ?? 0) > 0)),
      'Add an applied temperature or a convection load (something has to set the temperature level).',
    );
  if (type === 'cooling')
    need(
      loads.some(load => load.type === 'internal' && load.mag > 0),
      'Add at least one heat source (Loads › Internal Heat: pick a part and give its watts).',
    );
  const structural = !UNCONSTRAINED.includes(type);
  if (structural) need(constraints.length, 'Add at least one structural constraint (a fixed face).');
  if (structural && type !== 'modal' && type !== 'thermalstress')
    need(
      loads.some(isMechanical) || gravity.on || constraints.some(one => movesOf(one).some(Boolean)),
      'Add at least one load (force, pressure or gravity).',
    );
  for (const { name, faces } of [...constraints, ...loads]) {
    need(faces.length, `${name} has no faces selected.`);
    need(
      faces.every(face => findFace(face) && !face.lost),
      `${name} is on a face that the model no longer has. Edit it and pick the face again.`,
    );
  }
  for (const { name, type: kind, turns, faces } of constraints)
    need(
      !turns || kind !== 'frictionless' || !faces.every(findFace) || frictionlessAxes(faces),
      `${name} is on a face that has turned. ${NOT_SQUARE}.`,
    );
  // Cooling leaves hidden parts out together with their heat.
  if (type !== 'cooling' && !kindOf(study)?.bodies)
    for (const { name, faces } of [...constraints, ...loads])
      for (const key of new Set(foundFaces(faces).map(({ body }) => body.key)))
        need(
          !A.hidden.bodies.has(key),
          `${name} is on ${nameOfBody(key)}, which is hidden. Show it again, or pick another face.`,
        );
  for (const load of loads) {
    const why = undirected(load);
    need(!why, `${load.name} has no direction: ${why}.`);
  }
  if (!structural || issues.length) return issues;
  const { count, names } = freeMotions(onFaces(constraints));
  return count
    ? [`The model can still move without resistance (${names.join(', ')}). Add a constraint that stops it.`]
    : [];
}

export const showIssues = (issues: string[]): void => liveWindow('Pre-check', 'simwindow', bullets(issues));

export function simPrecheck(study: SimulationStudy): void {
  const issues = studyIssues(study);
  if (issues.length) showIssues(issues);
  else toast('Pre-check passed — the study is ready to solve');
}

export function simDofView(study: SimulationStudy): void {
  if (study.type === 'thermal') return void toast('Thermal studies have no structural degrees of freedom');
  const { count, names } = freeMotions(onFaces(study.constraints));
  const headline = `${counted(count, 'free degree')} of freedom.`;
  liveWindow(
    'Degrees of Freedom',
    'simwindow',
    count
      ? html`<p><b class="bad">${headline}</b>
          The model can still move without resistance, so the solve will fail (or give huge displacements). Free motions:</p>
        ${bullets(names)}
        <p>Add a constraint that stops ${count > 1 ? 'these motions' : 'this motion'} — for example a Fixed constraint on another face.</p>`
      : html`<p><b class="good">${headline}</b>
          The constraints hold the model still in every direction, so the study can be solved.</p>`,
  );
}
