// New names for parts and nets, on the sheet and on the board at once.
import { syncBoard } from '../sync';
import type { ElectronicsDocument, SchematicPart } from '../types';

/** The part keeps its place on the board, and its nets their copper. */
export function renamePart({ brd }: ElectronicsDocument, part: SchematicPart, ref: string): void {
  for (const placed of brd.parts) if (placed.ref === part.ref) placed.ref = ref;
  for (const pin of brd.nets?.flatMap(net => net.pins) ?? []) if (pin[0] === part.ref) pin[0] = ref;
  for (const { home } of [...brd.traces, ...brd.vias, ...brd.zones])
    home?.forEach((pin, i) => {
      if (pin.startsWith(`${part.ref}.`)) home[i] = ref + pin.slice(part.ref.length);
    });
  part.ref = ref;
}

export function renameNet({ sch, brd }: ElectronicsDocument, old: string, name: string): void {
  // Copper follows the pins of its net where there are any: a supply symbol may keep the old name alive.
  const hasPins = brd.nets?.some(net => net.name === old && net.pins.length);
  const copper = hasPins ? [] : [...brd.traces, ...brd.vias, ...brd.zones];
  for (const item of [...sch.labels, ...copper]) if (item.net === old) item.net = name;
  syncBoard(sch, brd);
}
