// The devices that can be placed: the built-in ones, with the imported ones before the supplies.
import type { Device, Footprint } from '../types';
import { BUILT_IN } from './devices';

const rows = [...BUILT_IN];
const byId = new Map(rows.map(device => [device.id, device]));

export const DEVICES: readonly Device[] = rows;

export const deviceById = (id: string): Device | null => byId.get(id) ?? null;

/** Answers the device that has the id afterwards: an imported one is replaced, a built-in one stays. */
export function registerDevice(device: Device): Device | null {
  if (!device?.id || !Array.isArray(device.symbol?.pins)) return null;
  const old = byId.get(device.id);
  if (old && !old.imported) return old;
  if (old) rows[rows.indexOf(old)] = device;
  else rows.splice(rows.indexOf(byId.get('GND')!), 0, device);
  byId.set(device.id, device);
  return device;
}

/** A device that is imported anew, with the packages that it had: those of the same name are replaced, the others stay. */
export function withEarlierPackages(device: Device): Device {
  const old = byId.get(device.id);
  if (!old?.imported) return device;
  const fresh = new Map(device.footprints.map(footprint => [footprint.id, footprint]));
  const had = old.footprints.map(footprint => fresh.get(footprint.id) ?? footprint);
  const more = device.footprints.filter(({ id }) => !had.some(footprint => footprint.id === id));
  return { ...device, footprints: [...had, ...more], fp: device.fp ?? old.fp };
}

export function removeDevice(id: string): boolean {
  const device = byId.get(id);
  if (!device?.imported) return false;
  rows.splice(rows.indexOf(device), 1);
  return byId.delete(id);
}

/** What the import notes of a package whose slots are drilled as round holes. */
export const ROUND_SLOTS = 'Slots were turned into round holes of their width, so flat pins may not fit.';

export const importedDevices = (): Device[] => rows.filter(device => device.imported);

/** The part's package, or its device's first where the device does not offer that one. */
export function footprintOf(part: { dev: string; fp: string | null }): Footprint | null {
  const offered = deviceById(part.dev)?.footprints ?? [];
  return offered.find(footprint => footprint.id === part.fp) ?? offered[0] ?? null;
}

/** The name of the package that is built; of one that is not known here, the stored one. */
export const packageOf = (part: { dev: string; fp: string | null }): string | null =>
  footprintOf(part)?.id ?? part.fp;

/** Whether another package is built than the one that was chosen: its device was imported anew without it. */
export const hasLostPackage = (part: { dev: string; fp: string | null }): boolean =>
  !!part.fp && !!deviceById(part.dev) && footprintOf(part)?.id !== part.fp;
