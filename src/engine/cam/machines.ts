// Machine profiles, and whether a setup's toolpaths fit one.
import { roundTo } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import { isAxial } from './cycles';
import { latheOrigin, wcsOrigin } from './records';
import { heldTo, speedsFor, toolOf } from './tools';
import { TOOL_TYPES } from './tool-kinds';
import type { CamMachine, CamOperation, CamSetup, MachiningContext, Toolpath } from './types';

// biome-ignore format: a table
export const MACHINES: CamMachine[] = [
  { id: 'generic3', name: 'Generic 3-axis mill', travel: [500, 400, 300], rpm: 12000, post: 'generic' },
  { id: 'router', name: 'Generic CNC router (Grbl)', travel: [800, 800, 100], rpm: 24000, post: 'grbl' },
  { id: 'desktop', name: 'Desktop mill (small)', travel: [250, 200, 75], rpm: 10000, post: 'grbl' },
  { id: 'shapeoko', name: 'Shapeoko XXL class router', travel: [838, 838, 95], rpm: 30000, post: 'shapeoko' },
  { id: 'xcarve', name: 'X-Carve 1000 class router', travel: [750, 750, 65], rpm: 30000, post: 'xcarve' },
  { id: 'tormach770', name: 'Tormach 770 class mill', travel: [356, 191, 330], rpm: 10000, post: 'tormach' },
  { id: 'haasvf2', name: 'Haas VF-2 class VMC', travel: [762, 406, 508], rpm: 8100, post: 'haas' },
  { id: 'haasmini', name: 'Haas Mini Mill class VMC', travel: [406, 305, 254], rpm: 6000, post: 'haas' },
  { id: 'generic5', name: 'Generic 5-axis mill', travel: [600, 500, 450], rpm: 15000, post: 'fanuc', axes: 5 },
  { id: 'lathe', name: 'Generic CNC lathe', kind: 'lathe', travel: [300, 0, 500], rpm: 3500, post: 'fanuc', rapid: 10000 },
  { id: 'lathesmall', name: 'Bench CNC lathe (small)', kind: 'lathe', travel: [120, 0, 250], rpm: 3000, post: 'linuxcnc', rapid: 3000 },
  { id: 'printer', name: 'Generic FFF 3D printer, 220 × 220 × 250', kind: 'printer', travel: [220, 220, 250], rpm: 0, post: 'marlin', rapid: 9000 },
  { id: 'printer256', name: 'FFF 3D printer, 256 × 256 × 256', kind: 'printer', travel: [256, 256, 256], rpm: 0, post: 'marlin', rapid: 15000 },
  { id: 'laser', name: 'Laser cutter, 600 × 400 bed', kind: 'cutter', travel: [600, 400, 0], rpm: 0, post: 'grbl', rapid: 20000 },
  { id: 'plasma', name: 'Plasma / waterjet table, 1250 × 1250', kind: 'cutter', travel: [1250, 1250, 0], rpm: 0, post: 'linuxcnc', rapid: 15000 },
];

export const machineFor = ({ machine }: CamSetup): CamMachine =>
  MACHINES.find(({ id, name }) => id === machine?.id || name === machine?.name) ??
  (machine?.travel ? machine : MACHINES[0]);

/** A lathe has no Y, a cutting table no Z. */
export const axesOf = ({ kind }: CamMachine): number[] =>
  kind === 'lathe' ? [0, 2] : kind === 'cutter' ? [0, 1] : [0, 1, 2];

/** The speed that gives a surface speed in m/min at a radius. */
export const surfaceRpm = (css: number, radius: number): number =>
  (css * 1000) / (2 * Math.PI * Math.max(2, radius));

export interface MachineCheckReport {
  axes: { axis: string; need: number; travel: number; from: number; to: number; ok: boolean }[];
  rpm: { op: string; asked: number; max: number }[];
  kind: string[];
  minutes: number;
  moves: number;
  cut: number;
  rapid: number;
  fits: boolean;
}

/** What the machine cannot do, to follow the operation's name. */
function unfit(path: Toolpath, { name, kind = 'mill', axes = 3 }: CamMachine, axis?: Vec3): string[] {
  if (path.print) return kind === 'printer' ? [] : [`is a 3D print, and ${name} is not a 3D printer`];
  if (kind === 'printer') return [`is a cutting operation, and ${name} is a 3D printer`];
  const texts = [
    path.lathe && kind !== 'lathe' && `is a turning operation, and ${name} is not a lathe`,
    path.beam &&
      kind !== 'cutter' &&
      `cuts with a ${TOOL_TYPES[path.beam].toLowerCase()}, and ${name} is not a cutting table`,
    !path.lathe &&
      !path.beam &&
      kind !== 'mill' &&
      !(kind === 'lathe' && isAxial(path, axis)) &&
      `is a milling operation, and ${name} is a ${kind === 'lathe' ? 'lathe' : 'cutting table'}`,
    path.multiAxis && axes < 5 && `tilts the tool, and ${name} has ${axes} axes`,
    path.rotary && axes < 4 && `turns the part on a rotary axis, and ${name} has ${axes} axes`,
  ];
  return texts.filter(text => typeof text === 'string');
}

function lengthsOf({ moves }: Toolpath): [cut: number, rapid: number] {
  const lengths: [number, number] = [0, 0];
  for (let i = 1; i < moves.length; i++) {
    const [a, b] = [moves[i - 1], moves[i]];
    lengths[b.k === 'r' ? 1 : 0] += Math.hypot(b.x - a.x, b.y - a.y, b.z - a.z);
  }
  return lengths;
}

function reachOf(paths: Toolpath[], origin: number[], machine: CamMachine): MachineCheckReport['axes'] {
  return axesOf(machine).map(i => {
    const key = (['x', 'y', 'z'] as const)[i];
    let [low, high] = [Infinity, -Infinity];
    for (const { moves } of paths)
      for (const move of moves) [low, high] = [Math.min(low, move[key]), Math.max(high, move[key])];
    const radial = machine.kind === 'lathe' && i === 0;
    const travel = machine.travel[i] / (radial ? 2 : 1);
    const [need, from, to] = [high - low, low - origin[i], high - origin[i]].map(value => roundTo(value, 2));
    return {
      axis: radial ? 'X (radius)' : key.toUpperCase(),
      need,
      travel,
      from,
      to,
      ok: high - low <= travel + 1e-6,
    };
  });
}

export function machineCheck(
  setup: CamSetup,
  ops: CamOperation[],
  { stock, tools }: Pick<MachiningContext, 'stock' | 'tools'>,
  machine: CamMachine,
): MachineCheckReport {
  const live = ops.filter(op => !op.suppressed && op.toolpath);
  const rpm: MachineCheckReport['rpm'] = [];
  let [minutes, moves, cut, rapid] = [0, 0, 0, 0];
  for (const op of live) {
    const [path, tool] = [op.toolpath!, toolOf(op, tools)];
    const { lathe } = path;
    const asked = op.rpm || tool?.rpm || 0;
    if (!lathe && !path.beam && !path.print && machine.rpm > 0 && asked > machine.rpm)
      rpm.push({ op: op.name, asked, max: machine.rpm });
    const feed = lathe
      ? lathe.feedRev * Math.min(tool?.maxRpm || 3000, surfaceRpm(lathe.css, lathe.rStock))
      : 60 * (path.print?.settings.speed ?? 0) || heldTo(machine.rpm, speedsFor(op, tool)).feed || 1000;
    const [cutting, moving] = lengthsOf(path);
    minutes += cutting / Math.max(1, feed) + moving / (machine.rapid || 5000);
    [moves, cut, rapid] = [moves + path.moves.length, cut + cutting, rapid + moving];
  }
  const axis = latheOrigin(live);
  const axes = moves
    ? reachOf(
        live.map(op => op.toolpath!),
        axis ?? wcsOrigin(setup, stock),
        machine,
      )
    : [];
  const kind = [
    ...new Set(live.flatMap(op => unfit(op.toolpath!, machine, axis).map(text => `${op.name} ${text}`))),
  ];
  const fits = moves > 0 && axes.every(({ ok }) => ok) && !kind.length;
  return {
    axes,
    rpm,
    kind,
    minutes: roundTo(minutes, 2),
    moves,
    cut: roundTo(cut, 1),
    rapid: roundTo(rapid, 1),
    fits,
  };
}
