// The design's circuit, and its way into and out of the design file.
import { tellLoss } from '../../app/document/design-file/losses';
import { A } from '../../app/state';
import { lostWords } from '../../base/sieve';
import { newDocument } from '../../engine/elec/document';
import { importedDevices, registerDevice } from '../../engine/elec/library/registry';
import { soundDocument } from '../../engine/elec/normalise';
import { identifyParts } from '../../engine/elec/solid';
import { syncBoard } from '../../engine/elec/sync';
import type { ElectronicsDocument } from '../../engine/elec/types';

declare module '../../app/state' {
  interface AppState {
    elec: ElectronicsDocument;
  }
}

export type ElecTab = 'SCHEMATIC' | '2D PCB' | '3D PCB';

export const elecTab = (): ElecTab => (A.tabs.electronics as ElecTab | undefined) ?? 'SCHEMATIC';

/** The schematic or the flat board is in the window. */
export const sheetShown = (): boolean => A.workspace === 'electronics' && elecTab() !== '3D PCB';

export function elecLoad(value: unknown): void {
  const { doc, dropped } = value ? soundDocument(value) : { doc: newDocument(), dropped: 0 };
  for (const device of doc.lib ?? []) registerDevice(device);
  syncBoard(doc.sch, doc.brd);
  A.elec = doc;
  for (const f of A.features) if (f.type === 'pcb3d' && f.data) identifyParts(doc.sch, f.data);
  tellLoss(lostWords(dropped, 'circuit'));
}

/** Imported devices travel with the design that uses them. */
export function elecForSave(): ElectronicsDocument {
  const used = new Set(A.elec.sch.parts.map(part => part.dev));
  const lib = importedDevices().filter(device => used.has(device.id));
  if (lib.length) A.elec.lib = lib;
  else delete A.elec.lib;
  return A.elec;
}
