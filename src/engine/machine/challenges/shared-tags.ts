// A right program can fail its check because another routine of the same file writes its outputs or uses its timers.
import { groupBy } from '../../../base/maps';
import { fbdTags } from '../../fbd/check';
import { tagsOf } from '../../plcst';
import { stProgram } from '../../controls/data/function-blocks';
import { hasMemory } from '../../controls/data/environment';
import { typeOf } from '../../controls/ladder/instructions';
import { machineTags } from '../../controls/lists/screens';
import { textOf } from '../../controls/lists/tag-list';
import { devicesOn, isLadder, programs } from '../../controls/project';
import type { ControlProject, ControlSheet, MachineSheet } from '../../controls/types';

/** Outputs, timers, counters and edges, as a sheet writes them. */
function writtenOn(sheet: ControlSheet): string[] {
  if (isLadder(sheet))
    return devicesOn(sheet).flatMap(({ e }) => {
      const { coil, drive, box } = typeOf(e.type);
      return e.tag && (coil || drive || box) ? e.tag : [];
    });
  if (sheet.kind === 'fbd') return fbdTags(sheet).flatMap(({ name, write }) => (write ? name : []));
  if (sheet.kind !== 'st' && sheet.kind !== 'sfc') return [];
  const program = stProgram(textOf(sheet));
  if (!program.ok || program.fb) return [];
  return tagsOf(program.ast).flatMap(use => {
    if ('call' in use) return (hasMemory(use.call) && use.first) || [];
    return use.write ? use.name : [];
  });
}

/** A sentence for each tag that a routine of this machine shares with another routine. */
export function sharedTags(project: ControlProject, machine: MachineSheet): string[] {
  const keyOf = (name: string) => name.toUpperCase();
  const outputs = new Set(
    machineTags(machine).flatMap(({ name, dir }) => (dir === 'out' ? keyOf(name) : [])),
  );
  const writers = programs(project).map(({ name, ...sheet }) => ({
    name,
    tags: new Set(writtenOn({ name, ...sheet } as ControlSheet).map(keyOf)),
  }));
  const own = writers.filter(({ tags }) => [...tags].some(tag => outputs.has(tag)));
  const uses = writers.flatMap(({ name, tags }) => [...tags].map(tag => ({ tag, name })));
  return [...groupBy(uses, ({ tag }) => tag)]
    .filter(([tag, by]) => by.length > 1 && own.some(({ tags }) => tags.has(tag)))
    .map(
      ([tag, by]) =>
        `${tag} is written by ${by.map(({ name }) => name).join(' and ')}: give each a name of its own`,
    );
}
