// The files that leave the circuit: for the board house, for the assembler and for other simulators.
import type { CommandDef } from '../../app/commands/types';
import { orSay } from '../../app/document/say';
import { exportFile } from '../../app/document/write';
import { A } from '../../app/state';
import { excellon } from '../../engine/elec/fab/drill';
import { fabPackage, objections } from '../../engine/elec/fab/gerber';
import { bomCSV, netsText, pnpCSV } from '../../engine/elec/fab/lists';
import { toast } from '../../ui/messages';
import { spiceText } from './simulation/circuit';

/** Asks where when no path is given; the path is null after Cancel. */
async function writeGerbers(given?: string | null, verdict = '') {
  const { name, files, zip } = fabPackage(A.elec, A.docName);
  const said = verdict && `Gerbers saved (${files.length} files) — ${verdict}`;
  const path = await exportFile({ name, data: zip, kind: 'Gerber ZIP', path: given || null, said });
  return { path, files, bytes: zip.length };
}

export const writeBom = (path?: string | null) =>
  exportFile({ name: 'BOM.csv', data: bomCSV(A.elec.sch), path: path || null });

/** What speaks against ordering the board; empty when nothing does. */
const doubts = (): string => {
  const against = objections(A.elec);
  return against.length ? `${against.join(' and ')}, check before ordering` : '';
};

async function elecCAM(): Promise<void> {
  await writeGerbers(null, doubts() || 'ready to upload to JLCPCB / PCBWay / OSH Park');
}

/** A script hears the same doubts as the window tells. */
export async function gerbersForScript(path?: string | null) {
  const written = await writeGerbers(path);
  if (written.path && doubts()) toast(doubts(), 'err');
  return written;
}

function saves(name: string, kind: string, text: () => string): CommandDef {
  const write = async () => exportFile({ name, data: text(), kind, said: `${name} saved` });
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
