// The lists that go with a board: what to buy, where to put it, and what is joined to what.
import { csvCell } from '../../../base/csv';
import { groupBy } from '../../../base/maps';
import { round3 } from '../geometry';
import { deviceById, packageOf } from '../library/registry';
import { extractNets, pinKey } from '../nets';
import type { Board, Schematic } from '../types';

const ended = (lines: string[]): string => lines.map(line => `${line}\r\n`).join('');
const table = (header: string, rows: unknown[][]): string =>
  ended([header, ...rows.map(row => row.map(csvCell).join(','))]);

export const boughtParts = (sch: Schematic) =>
  sch.parts.filter(part => {
    const device = deviceById(part.dev);
    return device && !device.supply && !device.virtual;
  });

export function bomCSV(sch: Schematic): string {
  const kinds = groupBy(boughtParts(sch), part => JSON.stringify([part.dev, part.value, packageOf(part)]));
  const rows = [...kinds.values()].map(parts => {
    const [first] = parts;
    const [{ dev, value }, footprint] = [first, packageOf(first)];
    return [parts.length, value, deviceById(dev)!.name, footprint, parts.map(part => part.ref).join(' ')];
  });
  return table('Qty,Value,Device,Footprint,References', rows);
}

export const pnpCSV = (brd: Board): string =>
  table(
    'Ref,Value,Footprint,X(mm),Y(mm),Rotation,Side',
    brd.parts.map(part => {
      const { ref, value, x, y, rot, side } = part;
      return [ref, value, packageOf(part), round3(x), round3(y), rot, side];
    }),
  );

export const netlist = (sch: Schematic): { name: string; pins: string[] }[] =>
  extractNets(sch).nets.map(({ name, pins }) => ({ name, pins: pins.map(pinKey) }));

export const netsText = (sch: Schematic): string =>
  ended(netlist(sch).map(({ name, pins }) => `${name}: ${pins.join(' ')}`));
