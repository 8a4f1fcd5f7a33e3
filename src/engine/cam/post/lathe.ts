// Turning: X is a diameter, and Z counts from the front face.
import { inBore } from '../../turning';
import { taps } from '../cycles';
import { BLADES } from '../kinds';
import { surfaceRpm } from '../machines';
import { noTapping } from './milling';
import type { Program, Step } from './program';
import { comment, finite } from './words';

/** How far in front of the last move. */
const TURRET_ROOM = 50;

/** A drill in the turret leaves along the axis. */
export function retreatFromHole(p: Program): void {
  p.retreat = [`G0 Z${p.size(p.clearance + TURRET_ROOM)}`];
}

/** The turret turns only well away from the part. */
export function leaveLathe(p: Program): void {
  p.write(...p.retreat.splice(0));
}

export function latheToolChange(p: Program, { op, tool, n }: Step): void {
  if (p.tool !== tool) {
    leaveLathe(p);
    if (p.tool) p.stop();
    const station = String(n % 100).padStart(2, '0');
    const name = comment(tool.desc || 'turning tool');
    p.write(...(p.linuxcnc ? [`T${n} M6 ${name}`, 'G43'] : [`T${station}${station} ${name}`]));
    if (p.tool && !p.dialect.iso) p.write('M0');
    p.besideBar = true;
    p.tool = tool;
  }
  p.cool(op);
}

/** A tool that was touched off, or is longer than the last, may stand beside the bar, and not go straight to the axis. */
function goInFront(p: Program, z: string, goesIn = true): void {
  if (p.besideBar && goesIn) p.write(`G0 Z${z}`);
  p.besideBar = false;
}

/** The part changes spindles by hand; the tool has no part in it. */
export function stockTransfer(p: Program): void {
  leaveLathe(p);
  p.stop();
  p.write('M0 (MOVE THE PART TO THE SUB-SPINDLE, THEN PRESS CYCLE START)');
  p.tool = null;
}

/** A lathe without Y knows no cycle that names it, so every peck is written out. */
export function axialMoves(p: Program, step: Step): void {
  const { path, rpm, plunge } = step;
  if (!(rpm > 0)) throw new Error('The spindle speed has to be more than 0');
  const { iso } = p.dialect;
  if (taps(path.cycleMode) && !iso) throw new Error(noTapping(p));
  if (iso) p.write(p.linuxcnc ? 'G7 G18' : 'G18');
  p.lathePlane = true;
  if (taps(path.cycleMode)) {
    axialTap(p, step);
    return;
  }
  p.write(iso ? `G97 S${rpm} M3` : `S${rpm} M3`);
  if (iso) p.write(`${p.linuxcnc ? 'G94' : 'G98'} (feed per minute)`);
  const feed = p.perMinute(plunge);
  goInFront(p, p.z(path.moves[0].z));
  for (const { k, z } of path.moves) {
    const words = `X${p.size(0)} Z${p.z(z)}`;
    p.write(k === 'r' ? `G0 ${words}` : `G1 ${words}${p.feedWord(feed)}`);
  }
  p.rpm = 0;
}

/** The feed is bound to the turns of the spindle, which goes back at the bottom. */
function axialTap(p: Program, { op, path, rpm }: Step): void {
  const left = path.cycleMode === 'G74';
  if (left && !p.linuxcnc)
    throw new Error(
      `left-hand threads are tapped another way on each lathe with a ${p.dialect.name} control. Tap this hole by hand, and suppress this operation before posting.`,
    );
  const pitch = p.size(finite(path.pitch, 'The pitch'), 3, 5);
  const [{ top, bottom }] = path.cycle!;
  const away = `G0 X${p.size(0)} Z${p.z(path.moves[0].z)}`;
  goInFront(p, p.z(path.moves[0].z));
  p.write(`G97 S${rpm} ${left ? 'M4' : 'M3'}`, away, `G0 Z${p.z(top + (op.feedH ?? 2))}`);
  if (p.linuxcnc) p.write(`G33.1 Z${p.z(bottom)} K${pitch}`);
  else p.write('G99 (feed per turn)', `G84 Z${p.z(bottom)} F${pitch}`, 'G80', 'G98 (feed per minute)');
  p.write(away);
  p.lastFeed = '';
  p.rpm = 0;
}

export function latheMoves(p: Program, { op, tool, path }: Step): void {
  const { type, cx, zFront, feedRev, css, rStock, nose } = path.lathe!;
  const { iso, name } = p.dialect;
  if (type === 'turnthread' && !iso)
    throw new Error(
      `cutting a thread needs a spindle the machine can follow turn for turn. ${name} controllers cannot do that. Suppress this operation before posting.`,
    );
  const top = Math.min(
    finite(op.maxRpm || tool.maxRpm || 3000, 'The top speed'),
    p.setup.machine?.rpm || Infinity,
  );
  const rpm = Math.round(Math.min(top, surfaceRpm(finite(css, 'The surface speed'), rStock)));
  p.write('(TURNING - X IS DIAMETER - Z0 IS THE FRONT FACE)');
  if (nose) p.write(`(NOSE RADIUS ${nose} MM IS ALLOWED FOR - LEAVE G41 AND G42 OFF)`);
  if (BLADES.includes(type)) p.write('(Z IS THE FRONT EDGE OF THE BLADE - SET THE TOOL BY THAT EDGE)');
  if (iso) p.write(p.linuxcnc ? 'G7 G18' : 'G18');
  p.lathePlane = true;
  if (type === 'turnthread') p.write(`G97 S${Math.min(top, finite(op.rpm || 500, 'The spindle speed'))} M3`);
  else if (!iso) p.write(`S${rpm} M3`);
  else {
    if (!p.linuxcnc) p.write(`G50 S${top} (top speed)`);
    // In an inch program this control counts feet a minute.
    const [speed, unit] = p.linuxcnc && p.inches ? [css / 0.3048, 'ft/min'] : [css, 'm/min'];
    p.write(`G96 ${p.linuxcnc ? `D${top} ` : ''}S${Math.round(speed)} M3 (surface speed, ${unit})`);
  }
  if (iso) p.write(`${p.linuxcnc ? 'G95' : 'G99'} (feed per turn)`);

  const feed = iso ? p.size(feedRev) : p.perMinute(feedRev * rpm);
  let front = zFront;
  const [first] = path.moves;
  goInFront(p, p.size(first.z - zFront), first.x - cx < rStock - 1e-6);
  for (const { k, x, z, thread, pitch } of path.moves) {
    const words = `X${p.size(2 * (x - cx))} Z${p.size(z - zFront)}`;
    front = Math.max(front, z);
    if (thread) {
      p.write(p.linuxcnc ? `G33 ${words} K${p.size(pitch!, 3, 5)}` : `G32 ${words} F${p.size(pitch!, 3, 5)}`);
      p.lastFeed = '';
    } else p.write(k === 'r' ? `G0 ${words}` : `G1 ${words}${p.feedWord(feed)}`);
  }
  if (iso) p.write(`G97 S${Math.min(top, 500)}`, `${p.linuxcnc ? 'G94' : 'G98'} (feed per minute)`);
  p.rpm = 0;
  // Out of a bore along Z first, off the outside along X first.
  const away = [
    `G0 X${p.size(2 * (rStock + (op.turnClear ?? 2) + 20))}`,
    `G0 Z${p.size(front - zFront + TURRET_ROOM)}`,
  ];
  p.retreat = inBore(op) ? away.reverse() : away;
}
