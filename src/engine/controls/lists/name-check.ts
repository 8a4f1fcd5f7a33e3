// Names that are taken for each other: by people, or by a program text that cannot write them as they are.
import { addTo } from '../../../base/maps';
import { blankComments } from '../../plcst';
import { writesItsTag } from '../ladder/editing';
import { devicesOf, sheetsOf } from '../project';
import type { TagNames } from '../tags/names';
import type { ControlProject } from '../types';
import { namesOf } from './names';
import { writtenElsewhere } from './written';

/** P-101, P 101 and P_101 look alike on paper; JOG+ and JOG- do not. */
const lookOf = (name: string) => name.toUpperCase().replace(/[\s_-]+(?=\w)/g, '_');

/** `inUse` are the tags of the project, some of them more than once. */
export function nameIssues(project: ControlProject, names: TagNames, inUse: string[]): { msg: string }[] {
  const alike = new Map<string, string[]>();
  for (const name of new Set(inUse)) addTo(alike, lookOf(name), name);
  const twins = [...alike.values()].filter(all => all.length > 1);
  const unclear = [...names.unclear].filter(([form]) => inUse.includes(form));
  const texts = sheetsOf(project, 'st').flatMap(({ name: sheet, code }) => {
    const text = blankComments(code).toUpperCase();
    const subtracted = [...new Set(inUse)].filter(
      name => /^[A-Z_]\w*-\w+$/.test(name) && new RegExp(`(?<![\\w-])${name}(?!\\w)`).test(text),
    );
    return subtracted.map(name => ({ name, sheet }));
  });
  return [
    ...twins.map(all => `${all.join(' and ')} are different tags, but look alike: rename one of them`),
    ...unclear.map(
      ([form, all]) =>
        `${form} could be ${all.join(' or ')}, and is neither: write ${all.map(name => names.formOf(name)).join(' or ')}`,
    ),
    ...texts.map(
      ({ name, sheet }) =>
        `${sheet}: ${name} is a subtraction there; the device is called ${names.formOf(name)}`,
    ),
  ].map(msg => ({ msg }));
}

/**
 * An older version never took P_101 on a diagram for the ladder's P-101. Where both were driven, the machine
 * that came of it works, and the two stay apart.
 */
export function namesApart(project: ControlProject): string[] {
  const names = namesOf(project);
  const driven = new Set(devicesOf(project).flatMap(({ e }) => (writesItsTag(e) ? names.baseOf(e.tag) : [])));
  const written = writtenElsewhere(project).map(name => name.toUpperCase().replace(/[.[].*/, ''));
  return [...new Set(written)].filter(name => names.baseOf(name) !== name && driven.has(names.baseOf(name)));
}
