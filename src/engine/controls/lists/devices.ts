// The device list, and the controller's inputs and outputs.
import { isField, PHYS_OUT, typeOf } from '../ladder/instructions';
import { cellKey, devicesOf } from '../project';
import { naturalOrder } from '../tags/refs';
import { entryOf } from '../tags/state';
import type { ControlProject } from '../types';
import { namesOf } from './names';
import { ascending } from './tag-list';

export interface DeviceEntry {
  tag: string;
  type: string;
  desc: string;
  addr: string;
  lines: number[];
}

export function deviceList(project: ControlProject): DeviceEntry[] {
  const [entries, names] = [new Map<string, DeviceEntry>(), namesOf(project)];
  for (const { e, r, c, line } of devicesOf(project)) {
    const T = typeOf(e.type);
    if (T.box && T.box !== 'timer' && T.box !== 'counter') continue;
    const tag = names.deviceOf(e.tag);
    const entry = entryOf(entries, tag || `${T.short} ${cellKey(r, c)}`, () => ({
      tag,
      type: T.name,
      desc: '',
      addr: '',
      lines: [],
    }));
    // The device that writes a tag names it.
    const writes = T.coil || T.drive;
    if (writes) entry.type = T.name;
    if (e.desc && (writes || !entry.desc)) entry.desc = e.desc;
    if (e.addr) entry.addr = e.addr;
    entry.lines.push(line);
  }
  return [...entries.values()]
    .map(entry => ({ ...entry, lines: ascending(entry.lines) }))
    .sort((a, b) => naturalOrder(a.tag, b.tag));
}

/** Points are counted from 0. */
export interface IoScheme {
  name: string;
  inp(i: number): string;
  out(i: number): string;
  maxIn: number;
  maxOut: number;
}

export const IO_SCHEMES: Readonly<Record<string, IoScheme>> = Object.assign(Object.create(null), {
  logix: {
    name: 'CompactLogix / ControlLogix (Local:1:I.Data.0)',
    inp: i => `Local:1:I.Data.${i}`,
    out: i => `Local:2:O.Data.${i}`,
    maxIn: 32,
    maxOut: 32,
  },
  slc: {
    name: 'SLC 500 / MicroLogix (I:1/0, O:2/0)',
    inp: i => `I:1/${i}`,
    out: i => `O:2/${i}`,
    maxIn: 32,
    maxOut: 32,
  },
  easy: {
    name: 'Eaton easyE4 base unit (I1…I8, Q1…Q4)',
    inp: i => `I${i + 1}`,
    out: i => `Q${i + 1}`,
    maxIn: 8,
    maxOut: 4,
  },
} satisfies Record<string, IoScheme>);

export interface IoAssignment {
  inputs: number;
  outputs: number;
  overIn: number;
  overOut: number;
  /** The devices that had another address before. */
  moved: { tag: string; from: string; to: string }[];
}

/** Writes the addresses into the ladder devices; what does not fit gets the empty address. */
export function autoAssignIO(project: ControlProject, scheme = 'logix'): IoAssignment {
  const { inp, out, maxIn, maxOut } = IO_SCHEMES[scheme] ?? IO_SCHEMES.logix;
  const wired = devicesOf(project)
    .map(({ e }) => e)
    .filter(e => e.tag && (isField(e.type) || PHYS_OUT.has(e.type)));
  const tags = (fits: (type: string) => boolean) => [
    ...new Set(wired.filter(e => fits(e.type)).map(e => e.tag)),
  ];
  const [inputs, outputs] = [
    tags(type => isField(type) && type !== 'fuse'),
    tags(type => PHYS_OUT.has(type)),
  ];
  const addresses = new Map([
    ...inputs.map((tag, i) => [tag, i < maxIn ? inp(i) : ''] as const),
    ...outputs.map((tag, i) => [tag, i < maxOut ? out(i) : ''] as const),
  ]);
  const before = new Map(wired.flatMap(({ tag, addr }) => (addr ? [[tag, addr]] : [])));
  const moved = [...before].flatMap(([tag, from]) => {
    const to = addresses.get(tag);
    return to === undefined || to === from ? [] : [{ tag, from, to }];
  });
  for (const e of wired) if (addresses.has(e.tag)) e.addr = addresses.get(e.tag);
  project.ioScheme = scheme;
  return {
    inputs: inputs.length,
    outputs: outputs.length,
    overIn: Math.max(0, inputs.length - maxIn),
    overOut: Math.max(0, outputs.length - maxOut),
    moved,
  };
}

export interface IoPoint {
  addr: string;
  tag: string;
  desc: string;
  dir: 'IN' | 'OUT';
  line: number;
}

export function ioList(project: ControlProject): IoPoint[] {
  const points = new Map<string, IoPoint>();
  for (const {
    e: { addr, tag, desc, type },
    line,
  } of devicesOf(project)) {
    if (addr && tag && !points.has(tag))
      points.set(tag, { addr, tag, desc: desc ?? '', dir: isField(type) ? 'IN' : 'OUT', line });
  }
  return [...points.values()].sort((a, b) => naturalOrder(a.dir, b.dir) || naturalOrder(a.addr, b.addr));
}
