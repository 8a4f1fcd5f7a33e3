// Names on screens, machines and in texts that nothing has, as a rename leaves them behind.
import { someInWords } from '../../../base/words';
import { addTo } from '../../../base/maps';
import { stepName } from '../../sfc/chart';
import { dataOf, membersOf } from '../data/apply';
import { hasRecord, typeOf } from '../ladder/instructions';
import { devicesOf, isLadder, sheetsOf } from '../project';
import type { TagNames } from '../tags/names';
import { isBitNumber, isSystem } from '../tags/refs';
import type { ControlProject } from '../types';
import { isRecordMember, namesOf } from './names';
import { isBitKind, tagList } from './tag-list';
import { referencesOn } from './uses';
import { writtenElsewhere } from './written';

/** A member that nobody declared reads off and is never written, wherever it is asked for. */
export function looseMembers(
  project: ControlProject,
  sheets = project.sheets,
  names = namesOf(project),
): string[] {
  const data = dataOf(project);
  // Steps, timers and PID loops have their members without it.
  const records = new Set([
    ...sheetsOf(project, 'sfc').flatMap(chart => chart.steps.map(stepName)),
    ...devicesOf(project).flatMap(({ e }) => (hasRecord(e.type) ? names.baseOf(e.tag) : [])),
  ]);
  const loose = new Map<string, string[]>();
  for (const text of sheets.flatMap(referencesOn)) {
    const ref = names.refOf(text);
    if (!ref?.m || ref.idx !== null || isBitNumber(ref.m) || isRecordMember(ref.m)) continue;
    const isKnown = membersOf(data, ref.b)?.some(({ n }) => n === ref.m!.toUpperCase());
    if (!isKnown && !isSystem(ref.b) && !records.has(ref.b)) addTo(loose, ref.b, ref.m.toUpperCase());
  }
  return [...loose].map(([name, used]) =>
    data.vars.has(name)
      ? `${name} has no ${someInWords([...new Set(used)])}: see Data Types & Variables`
      : `${name} is a structure (${[...new Set(used)].join(', ')}): its members stay off until you declare it in Data Types & Variables.`,
  );
}

/**
 * As long as the ladder is empty, inputs have no device that could carry their names; and a number may come from
 * an analog input, which never has one.
 */
export function lostNames(project: ControlProject, names: TagNames): { msg: string }[] {
  const devices = devicesOf(project).map(({ e }) => e);
  const known = new Set([
    ...dataOf(project).vars.keys(),
    ...names.unclear.keys(),
    ...devices.filter(({ type }) => !typeOf(type).contact).map(({ tag }) => names.baseOf(tag)),
    ...writtenElsewhere(project).map(name => names.baseOf(name)),
  ]);
  const judged = new Set(
    tagList(project).flatMap(({ name, kind }) =>
      isBitKind(kind) || kind === 'timer' || kind === 'counter' ? [name] : [],
    ),
  );
  return (devices.length ? project.sheets : []).flatMap(sheet => {
    if (isLadder(sheet)) return [];
    // A text that asks for TR1.DN does not bring TR1 into the tag list.
    const isJudged = (text: string) =>
      judged.has(names.baseOf(text)) || isRecordMember(names.refOf(text)?.m ?? '');
    const asked = new Set(referencesOn(sheet).flatMap(text => (isJudged(text) ? names.baseOf(text) : [])));
    const lost = [...asked].filter(name => !known.has(name) && !isSystem(name));
    if (!lost.length) return [];
    // Whoever practises on a machine has not programmed all of it yet.
    const words =
      sheet.kind === 'machine'
        ? `has ${someInWords(lost)}, and no device, screen or program turns ${lost.length > 1 ? 'them' : 'it'} on`
        : `asks for ${someInWords(lost)}: no device, screen or program has that name`;
    return [{ msg: `${sheet.name} ${words}` }];
  });
}
