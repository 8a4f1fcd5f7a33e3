// What asks for a device by name goes with it when it is renamed: contacts, operands, motors, diagrams, screens and
// machines. Program texts and formulas stay as they were typed; `sheetsUsing` finds them.
import { namesTag } from '../../fbd/blocks';
import { fieldsOf, PARTS2 } from '../../machine/parts';
import { writesItsTag } from '../ladder/editing';
import { isHardware } from '../ladder/instructions';
import { devicesOf, devicesOn, isLadder } from '../project';
import type { ControlProject, ControlSheet, LadderDevice } from '../types';
import { namesOf, REFERENCES } from './names';
import { sheetsUsing } from './uses';

/** These work on what another instruction has. */
const COMPANIONS = new Set(['otu', 'ctd', 'ffu', 'lfu']);

const ownsItsTag = (e: LadderDevice): boolean =>
  (writesItsTag(e) || isHardware(e)) && !COMPANIONS.has(e.type);

/** The records of a sheet, each with its fields that hold a tag. */
function taggedRecords(sheet: ControlSheet): [record: object, fields: readonly string[]][] {
  if (isLadder(sheet)) return devicesOn(sheet).map(({ e }) => [e, REFERENCES]);
  if (sheet.kind === 'power') return sheet.motors.map(motor => [motor, ['starter', 'starter2', 'ol']]);
  if (sheet.kind === 'fbd') return sheet.blocks.filter(namesTag).map(block => [block, ['tag']]);
  if (sheet.kind === 'machine')
    return sheet.parts.map(part => [fieldsOf(part), PARTS2[part.type].tags.map(([field]) => field)]);
  if (sheet.kind === 'hmi') return sheet.widgets.map(widget => [widget, ['tag', 'fault', 'items', 'tags']]);
  return [];
}

/** The tags in fields that hold several: an alarm list has a line "TAG = words" for each. */
const LISTS: Record<string, RegExp> = { items: /^[^=\n]+(?==)/gm, tags: /[^,]+/g };

/**
 * Before a device is stored under its new name. Answers the sheets that go along. None does where another device
 * has the old name or something asks for the new one: then it is the connection that changes.
 */
export function followRename(project: ControlProject, device: LadderDevice, after: string): string[] {
  const [before, names] = [device.tag, namesOf(project)];
  const isShared = devicesOf(project).some(({ e }) => e !== device && e.tag === before && ownsItsTag(e));
  if (!before || !after || before === after || !ownsItsTag(device) || isShared) return [];
  if (sheetsUsing(project, after, names).length) return [];

  const renamed = (text: string) =>
    text.replace(/\S(?:.*\S)?/, word => {
      const isMeant = names.baseOf(word.toUpperCase()) === before && word.toUpperCase().startsWith(before);
      return isMeant ? after + word.slice(before.length) : word;
    });
  project.trend = project.trend?.map(renamed);
  const followed = new Set<string>();
  for (const sheet of project.sheets)
    for (const [record, fields] of taggedRecords(sheet)) {
      const values = record as Record<string, unknown>;
      for (const field of fields) {
        const text = values[field];
        if (typeof text !== 'string') continue;
        const now = LISTS[field] ? text.replace(LISTS[field], renamed) : renamed(text);
        if (now !== text && record !== device) followed.add(sheet.name);
        values[field] = now;
      }
    }
  return [...followed];
}
