// What is mounted on the back panel, as the power and ladder sheets ask for it.
import {
  type ControlProject,
  devicesOf,
  highOverload,
  type Motor,
  programOf,
  secondStarter,
  sheetsOf,
} from '../../controls';
import { CONTROL_FUSE, powerSupplyOf } from '../feed';
import { fuseText } from '../motors/motor';
import { PLC_TAG } from '../wiring/devices';
import { terminalPlan } from '../wiring/wire-list';
import { partFor } from './catalog';

/** Width and height on the DIN rail, in millimetres. */
export const FP = {
  disc: [90, 110],
  fuse3: [54, 85],
  cb3: [54, 85],
  fuse1: [18, 85],
  cont: [45, 85],
  ol: [45, 70],
  vfd: [100, 220],
  cr: [16, 90],
  tr: [22.5, 90],
  plc: [107, 90],
  ps: [45, 90],
  xfmr: [100, 100],
  tb: [6.2, 48],
  ground: [40, 40],
} as const;
export type PartKind = keyof typeof FP;

export interface LayoutPart {
  /**
   * Also the key by which the chosen catalog part is looked up and, but for terminals, by which
   * the sheet remembers a dragged place.
   */
  tag: string;
  kind: PartKind;
  label: string;
  w: number;
  h: number;
  /**
   * The layout packs the power rows above the control rows, and the two groups share no row.
   */
  group: 'power' | 'control';
}

/**
 * Any other kind goes with the control parts, also the transformer and its fuse.
 */
const POWER: PartKind[] = ['disc', 'fuse3', 'cb3', 'cont', 'ol', 'vfd'];

/**
 * The size is that of the table for the kind. The layout may replace it with the figures of a
 * chosen part, and it sets the width of terminal strips itself.
 */
export const layoutPart = (tag: string, kind: PartKind, label: string): LayoutPart => ({
  tag,
  kind,
  label,
  w: FP[kind][0],
  h: FP[kind][1],
  group: POWER.includes(kind) ? 'power' : 'control',
});

/**
 * The order of the list is the order on the rail, since packing keeps it. Entries without a tag or
 * with an unmet condition are falsy and dropped at the end. A drive takes the place of both the
 * contactor and the motor's own overload.
 */
function motorParts(motor: Motor): LayoutPart[] {
  const { disc, prot, fuseTag, vfd, starter, hp, ol } = motor;
  const [size, second] = [fuseText(motor), secondStarter(motor)];
  return [
    disc && layoutPart(disc, 'disc', 'Disconnect'),
    prot === 'fuse' && layoutPart(fuseTag || 'FU', 'fuse3', size || 'Fuses'),
    prot === 'breaker' && layoutPart(fuseTag || 'CB', 'cb3', size || 'Breaker'),
    vfd ? layoutPart(starter || 'VFD', 'vfd', `${hp} HP VFD`) : layoutPart(starter, 'cont', `${hp} HP`),
    second && layoutPart(second, 'cont', motor.kind === 'rev' ? 'Reverse' : 'High'),
    !vfd && ol && layoutPart(ol, 'ol', 'Overload'),
    highOverload(motor) && layoutPart(highOverload(motor), 'ol', 'Overload'),
  ].filter(part => !!part);
}

const LADDER_PARTS = new Map<string, [PartKind, string]>([
  ['coil', ['cr', 'Relay']],
  ['srcoil', ['cr', 'Safety relay']],
  ['tcoil', ['tr', 'Timer']],
  ['tof', ['tr', 'Timer']],
  ['rto', ['tr', 'Timer']],
  ['mcoil', ['cont', 'Contactor']],
  ['ol', ['ol', 'Overload']],
]);

/** Without the terminal strip. */
export function mountedParts(project: ControlProject): LayoutPart[] {
  const parts = sheetsOf(project, 'power').flatMap(({ xfmr, motors }) => [
    ...(xfmr.on
      ? [layoutPart(xfmr.tag || 'T1', 'xfmr', `${xfmr.va} VA`), layoutPart(CONTROL_FUSE, 'fuse1', 'X1')]
      : []),
    ...motors.flatMap(motorParts),
  ]);
  // Tags of the power sheets count as mounted from the start. A starter M1 that is drawn on a
  // power sheet and has its coil in the ladder thus takes up rail once.
  const added = new Set(parts.map(part => part.tag));
  const { exists, parts: wired } = programOf(project);
  // One controller is mounted however many points the program has.
  if (wired.points.length)
    parts.push(layoutPart(PLC_TAG, 'plc', project.ioScheme === 'easy' ? 'easyE4' : 'PLC'));
  const supply = powerSupplyOf(project);
  if (supply) parts.push(layoutPart(supply.tag, 'ps', supply.label));
  for (const { e } of devicesOf(project)) {
    const what = LADDER_PARTS.get(e.type);
    // The first device of a tag that passes decides its kind and label, and later ones with that
    // tag are skipped. A device that does not pass is not noted in `added`, so it does not block a
    // later one.
    if (!what || !e.tag || added.has(e.tag) || !(exists(e.tag) || partFor(project, e.tag))) continue;
    added.add(e.tag);
    parts.push(layoutPart(e.tag, ...what));
  }
  return parts;
}

export const SPARE_TERMINALS = 2;

/**
 * The spares are added before the minimum is applied: a plan of 10 terminals gives 12, and a plan
 * of 1 gives 4, not 6.
 */
export const layoutParts = (project: ControlProject): { parts: LayoutPart[]; terminals: number } => ({
  parts: mountedParts(project),
  terminals: Math.max(4, terminalPlan(project).length + SPARE_TERMINALS),
});
