// A batch of KiCad files becomes devices: each symbol with the footprints that came with it.
import { groupBy } from '../../base/maps';
import { listInWords } from '../../base/words';
import { withEarlierPackages } from '../elec/library/registry';
import { soundDevices } from '../elec/normalise';
import type { Device, Footprint } from '../elec/types';
import type { ImportedSymbol } from './body';
import { readFootprint } from './footprints';
import { readLegacySymbols } from './legacy';
import { readSymbols } from './symbols';

export interface LibraryFile {
  name: string;
  text: string;
}

export interface KicadImportResult {
  devices: Device[];
  /** About the batch as a whole. */
  notes: string[];
  /** The names of the files of other kinds. */
  unused: string[];
}

const NUMBERS_NAMED = 8;
const NO_FOOTPRINT =
  'No footprint came with this part, so it can be drawn in a schematic but not placed on a board yet.';

/** Of a part that was there before: its packages stay, unless the files hold new ones of the same name. */
function besideEarlier(device: Device): Device {
  const now = withEarlierPackages(device);
  if (device.footprints.length || !now.footprints.length) return now;
  return { ...now, notes: now.notes?.filter(note => note !== NO_FOOTPRINT) };
}

const plain = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, '');
const padNumbers = ({ pads }: Footprint) => new Set(pads.map(pad => pad.n).filter(Boolean));
const pinNumbers = ({ symbol }: ImportedSymbol) => new Set(symbol.pins.map(pin => pin.n));
const missingFrom = (numbers: Set<string>, others: Set<string>) => [...numbers].filter(n => !others.has(n));

/**
 * A footprint that lacks pads for some pins is for another part, unless this one names it or both were chosen as a
 * pair.
 */
function footprintsFor(symbol: ImportedSymbol, all: Footprint[], isOnlySymbol: boolean): Footprint[] {
  const hint = plain(symbol.footprintHint);
  // By the whole name: the id may have been cut short.
  const named = hint ? all.filter(footprint => plain(footprint.name) === hint) : [];
  if (named.length) return named;
  if (isOnlySymbol && all.length === 1) return all;
  const pins = pinNumbers(symbol);
  return all.filter(footprint => {
    const pads = padNumbers(footprint);
    return (
      !missingFrom(pins, pads).length && (isOnlySymbol || (pads.size && !missingFrom(pads, pins).length))
    );
  });
}

function mismatches(symbol: ImportedSymbol, footprint: Footprint): string[] {
  const [pins, pads] = [pinNumbers(symbol), padNumbers(footprint)];
  const note = (numbers: string[], what: string, one: string, many: string) => {
    const named = numbers.slice(0, NUMBERS_NAMED).join(', ');
    const sentence = numbers.length > 1 ? `${what}s ${named} ${many}` : `${what} ${named} ${one}`;
    return numbers.length ? [`Footprint ${footprint.id}: ${sentence}.`] : [];
  };
  return [
    ...note(missingFrom(pins, pads), 'pin', 'has no pad', 'have no pad'),
    ...note(missingFrom(pads, pins), 'pad', 'is not connected to any pin', 'are not connected to any pin'),
  ];
}

function deviceOf(symbol: ImportedSymbol, all: Footprint[], isOnlySymbol: boolean): Device {
  const footprints = footprintsFor(symbol, all, isOnlySymbol);
  const refused = isOnlySymbol ? all.filter(footprint => !footprints.includes(footprint)) : [];
  const { footprintHint, ...fields } = symbol;
  const notes = footprints.length
    ? footprints.flatMap(footprint => [...mismatches(symbol, footprint), ...(footprint.notes ?? [])])
    : [NO_FOOTPRINT];
  for (const footprint of refused)
    notes.push(
      `Footprint ${footprint.id} was left out: it is not named by the part and lacks pads for its pins.`,
    );
  return {
    ...fields,
    footprints: footprints.map(({ notes, ...footprint }) => footprint),
    fp: footprints[0]?.id ?? null,
    imported: true,
    notes: [...new Set([...symbol.notes, ...notes])],
  };
}

/** A file that cannot be read costs only itself. Throws when nothing at all could be read. */
export function importFiles(files: LibraryFile[]): KicadImportResult {
  let symbols: ImportedSymbol[] = [];
  const footprints: Footprint[] = [];
  const [notes, unused]: string[][] = [[], []];
  for (const { name, text } of files)
    try {
      if (/\.kicad_sym$/i.test(name)) symbols = symbols.concat(readSymbols(text));
      else if (/\.kicad_mod$/i.test(name)) footprints.push(readFootprint(text));
      else if (/\.lib$/i.test(name) && /EESchema-LIBRARY/i.test(text.slice(0, 200)))
        symbols = symbols.concat(readLegacySymbols(text));
      else unused.push(name);
    } catch (error) {
      notes.push(`${name}: ${(error as Error).message}`);
    }
  if (!symbols.length && !footprints.length)
    throw new Error(
      notes[0] ??
        'No KiCad symbol (.kicad_sym) or footprint (.kicad_mod) was found. On the site, pick the KiCad format and download again.',
    );
  if (!symbols.length) {
    const ids = footprints.map(footprint => footprint.id).join(', ');
    notes.push(`Only a footprint came down (${ids}). Download the symbol too: a part needs both.`);
  }
  const devices = soundDevices(symbols.map(symbol => deviceOf(symbol, footprints, symbols.length === 1)));
  const byId = groupBy(devices, device => device.id);
  for (const [id, alike] of byId) {
    const names = [...new Set(alike.map(({ name }) => name))];
    if (names.length > 1)
      notes.push(`${listInWords(names)} have one name here (${id}): only the last was added.`);
  }
  return { devices: [...byId.values()].map(alike => besideEarlier(alike.at(-1)!)), notes, unused };
}
