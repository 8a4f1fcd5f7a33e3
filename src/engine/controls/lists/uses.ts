// Which sheets ask for a tag.
import { fbdTags } from '../../fbd/check';
import { tagsOf } from '../../plcst';
import { stepName } from '../../sfc/chart';
import { stProgram } from '../data/function-blocks';
import { exprOf } from '../ladder/execute';
import { devicesOn, highOverload, isLadder, secondStarter } from '../project';
import type { ControlProject, ControlSheet } from '../types';
import { namesOf, referencesIn } from './names';
import { machineTags, screenTags } from './screens';
import { textOf } from './tag-list';

const textsOf = (tree: Parameters<typeof tagsOf>[0]) =>
  tagsOf(tree).flatMap(use => ('name' in use ? use.name + (use.mem === null ? '' : `.${use.mem}`) : []));

/** The references on a sheet, as they are written there. */
export function referencesOn(sheet: ControlSheet): string[] {
  if (isLadder(sheet))
    return devicesOn(sheet).flatMap(({ e }) => {
      const formula = e.type === 'cpt' ? exprOf(e.expr ?? '') : null;
      return [...referencesIn(e), ...(formula?.ok ? textsOf(formula.ast) : [])];
    });
  if (sheet.kind === 'fbd') return fbdTags(sheet).map(({ name }) => name);
  if (sheet.kind === 'hmi') return screenTags(sheet).map(({ name }) => name);
  if (sheet.kind === 'machine') return machineTags(sheet).map(({ name }) => name);
  if (sheet.kind !== 'st' && sheet.kind !== 'sfc') return [];
  // A chart means its own step of that name, and a function block its own variable.
  const program = stProgram(textOf(sheet));
  const { vars = [], blocks = [] } = program.fb ?? {};
  const own = sheet.kind === 'sfc' ? sheet.steps.map(stepName) : [...vars.map(({ n }) => n), ...blocks];
  return program.ok ? textsOf(program.ast).filter(text => !own.includes(text.split('.')[0])) : [];
}

/** What the motors of a power sheet are switched and guarded by. */
const motorTags = (sheet: ControlSheet): string[] =>
  sheet.kind === 'power'
    ? sheet.motors.flatMap(motor => [motor.starter, secondStarter(motor), motor.ol, highOverload(motor)])
    : [];

/** `names` are those of the time when the tag still had its device. */
export function sheetsUsing(project: ControlProject, tag: string, names = namesOf(project)): string[] {
  return project.sheets
    .filter(sheet => [...referencesOn(sheet), ...motorTags(sheet)].some(text => names.baseOf(text) === tag))
    .map(({ name }) => name);
}
