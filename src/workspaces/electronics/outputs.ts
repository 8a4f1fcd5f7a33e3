// The files that leave the circuit: for the board house, for the assembler and for other simulators.
import type { CommandDef } from '../../app/commands/types';
import { orSay } from '../../app/document/say';
import { writeFile } from '../../app/document/write';
import { A } from '../../app/state';
import { excellon } from '../../engine/elec/fab/drill';
import { fabPackage, objections } from '../../engine/elec/fab/gerber';
import { bomCSV, netsText, pnpCSV } from '../../engine/elec/fab/lists';
import { toast } from '../../ui/messages';
import { spiceText } from './simulation/circuit';
import { elecWrite } from './write';

/** Asks where when no path is given; the path is null after Cancel. */
export async function writeGerbers(given?: string | null) {
  const { name, files, zip } = fabPackage(A.elec, A.docName);
  const path = await writeFile(name, zip, [{ name: 'Gerber ZIP', extensions: ['zip'] }], given || null);
  return { path, files, bytes: zip.length };
}

export const writeBom = (path?: string | null) =>
  writeFile('BOM.csv', bomCSV(A.elec.sch), [{ name: 'CSV', extensions: ['csv'] }], path || null);

async function elecCAM(): Promise<void> {
  const against = objections(A.elec);
  const { path, files } = await writeGerbers();
  const verdict = against.length
    ? `${against.join(' and ')}, check before ordering`
    : 'ready to upload to JLCPCB / PCBWay / OSH Park';
  if (path) toast(`Gerbers saved (${files.length} files) — ${verdict}`);
}

function saves(name: string, label: string, text: () => string): CommandDef {
  const write = async () => elecWrite(name, text(), label, name.split('.')[1]);
  return { run: () => orSay(write()) };
}

export const OUTPUTS: Record<string, CommandDef> = {
  el_cam: { run: () => orSay(elecCAM()) },
  el_drill: saves('board.drl', 'Excellon drill', () => excellon(A.elec.brd)),
  el_pnp: saves('pick-and-place.csv', 'CSV', () => pnpCSV(A.elec.brd)),
  el_bom: saves('BOM.csv', 'CSV', () => bomCSV(A.elec.sch)),
  el_netlist: saves('netlist.txt', 'Text', () => netsText(A.elec.sch)),
  el_spice: saves('circuit.cir', 'SPICE netlist', spiceText),
};
