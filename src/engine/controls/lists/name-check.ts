// Names that are taken for each other: by people, or by a program text that cannot write them as they are.
import { addTo } from '../../../base/maps';
import { blankComments } from '../../plcst';
import { dataOf } from '../data/apply';
import { writesItsTag } from '../ladder/editing';
import { devicesOf, sheetsOf } from '../project';
import { hasRecord, isField, isOutput } from '../ladder/instructions';
import { ANY_NAMES, nameProblem, type TagNames } from '../tags/names';
import { BITS, isBitNumber } from '../tags/refs';
import type { ControlProject, LadderDevice } from '../types';
import { isRecordMember, namesOf, referencesIn } from './names';
import { referencesOn, sheetsUsing } from './uses';
import { writtenElsewhere } from './written';

/** P-101, P 101 and P_101 look alike on paper; JOG+ and JOG- do not. */
const lookOf = (name: string) => name.toUpperCase().replace(/[\s_-]+(?=\w)/g, '_');

/** `inUse` are the tags of the project, some of them more than once. */
export function nameIssues(project: ControlProject, names: TagNames, inUse: string[]): { msg: string }[] {
  const alike = new Map<string, string[]>();
  for (const name of new Set(inUse)) addTo(alike, lookOf(name), name);
  const twins = [...alike.values()].filter(all => all.length > 1);
  const unclear = [...names.unclear].flatMap(([form, all]) => {
    const places = sheetsUsing(project, form);
    return places.length ? [{ form, all, places }] : [];
  });
  const texts = sheetsOf(project, 'st').flatMap(({ name: sheet, code }) => {
    const text = blankComments(code).toUpperCase();
    const subtracted = [...new Set(inUse)].filter(
      name => /^[A-Z_]\w*-\w+$/.test(name) && new RegExp(`(?<![\\w-])${name}(?!\\w)`).test(text),
    );
    return subtracted.map(name => ({ name, sheet }));
  });
  // S.P1S and CLK.HOUR are values, S and CLK alone are none: what a text writes there is lost.
  const system = (['st', 'sfc'] as const).flatMap(kind =>
    sheetsOf(project, kind).flatMap(sheet => {
      const used = new Set(referencesOn(sheet).map(text => text.toUpperCase()));
      return ['S', 'CLK'].filter(name => used.has(name)).map(name => ({ name, sheet: sheet.name }));
    }),
  );
  return [
    ...system.map(
      ({ name, sheet }) => `${sheet}: ${name} is a system tag and keeps no value: pick another name`,
    ),
    ...twins.map(all => `${all.join(' and ')} are different tags, but look alike: rename one of them`),
    ...unclear.map(
      ({ form, all, places }) =>
        `${places.join(', ')}: ${form} could be ${all.join(' or ')}, and is neither: write ${all.map(name => names.formOf(name)).join(' or ')}`,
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

const SOURCES = ['a', 'b', 'low', 'high', 'pv', 'sp'] as const;

/** Contacts read any value, and a coil writes those of a structure, or OV of a counter. */
function canWriteMember(project: ControlProject, { type }: LadderDevice, base: string): boolean {
  if (isField(type) || hasRecord(type)) return false;
  if (!isOutput({ type }) || dataOf(project).vars.has(base)) return true;
  const records = devicesOf(project).flatMap(({ e }) => (hasRecord(e.type) ? e.tag : []));
  return [...records, ...writtenElsewhere(project)].includes(base);
}

/** Why a device cannot have the names that were typed for it. */
export function deviceProblem(project: ControlProject, e: LadderDevice): string | undefined {
  const names = namesOf(project);
  const ref = ANY_NAMES.refOf(e.tag);
  if (ref?.m && isRecordMember(ref.m) && !canWriteMember(project, e, ref.b))
    return `${e.tag} is a value of ${ref.b}: the device needs a name of its own`;
  if (ref && isOutput(e) && isBitNumber(ref.m) && Number(ref.m) >= BITS && dataOf(project).vars.has(ref.b))
    return `${ref.b} is a number, and has the bits 0 to ${BITS - 1}`;
  // A new name in capitals is a new number tag; with signs in it, it is more likely a formula.
  const formula = SOURCES.map(key => e[key]).find(
    text =>
      typeof text === 'string' && !names.knows(text) && ANY_NAMES.refOf(text) && /[-+*/<>()]/.test(text),
  );
  if (formula) return `There is no tag called ${formula}. A formula goes into Compute (CPT)`;
  return referencesIn(e).map(nameProblem).find(Boolean);
}
