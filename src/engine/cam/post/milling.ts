// The moves of mills and cutting tables: plain, rotary, tilted, canned cycles and beams.
import { clamp, toDegrees, toRadians } from '../../../base/numbers';
import { pecks, taps } from '../cycles';
import { TOOL_TYPES } from '../tool-kinds';
import type { ToolpathMove } from '../types';
import type { Program, Step } from './program';
import { comment, finite, fixed } from './words';

/**
 * Both feeds are turned into text once, ahead of the loop, because feedWord compares text and
 * leaves out an F the control already holds. Only 'p' moves take the plunge feed. A feed that
 * rounds to 0 makes feedWord throw.
 */
function writeMoves(p: Program, { path, feed, plunge }: Step, words: (move: ToolpathMove) => string): void {
  const [cutting, plunging] = [p.perMinute(feed), p.perMinute(plunge)];
  for (const move of path.moves)
    p.write(
      move.k === 'r'
        ? `G0 ${words(move)}`
        : `G1 ${words(move)}${p.feedWord(move.k === 'p' ? plunging : cutting)}`,
    );
}

export const plainMoves = (p: Program, step: Step): void => writeMoves(p, step, move => p.xyz(move));

/**
 * Z counts from the rotary axis. Where the feed leaves the turning out, the part would turn as fast as the axis
 * can: there each such move says how long it takes.
 */
export function rotaryMoves(p: Program, { path, feed, plunge }: Step): void {
  const { cy, safe } = path.rotary!;
  p.write('(ROTARY - Z IS THE CENTRE OF THE BALL ABOVE THE AXIS - AT A0 THE +Y SIDE IS UP)');
  // With the work system turned half round, the side that was up at 0 is up at 180, so the angle
  // is mirrored: 0 becomes 180, 30 becomes 150 and 90 stays 90.
  const angleOf = (a: number) => (p.sign < 0 ? 180 - a : a);
  // The part turns to the first ring above the stock, not while the tool goes down.
  p.angle = angleOf(path.moves.find(({ a }) => a !== undefined)?.a ?? 0);
  let [from, timed] = [{ x: 0, r: safe, angle: p.angle }, false];
  for (const { k, x, a, ry } of path.moves) {
    // A move without an angle keeps the last one and travels at the safe radius.
    if (a !== undefined) p.angle = angleOf(a);
    const to = { x, r: a === undefined ? safe : (ry ?? safe), angle: p.angle };
    // The radius goes through size, not z, because it already counts from the axis and must not
    // have the origin taken off again.
    const words = `${p.xy({ x, y: cy })} Z${p.size(to.r)} A${fixed(p.angle, 3)}`;
    // Length of the arc at the radius where the move ends: a quarter turn at 10 mm is 10 x 1.5708
    // = 15.708 mm.
    const turn = to.r * toRadians(to.angle - from.angle);
    const way = Math.hypot(x - from.x, to.r - from.r, turn);
    from = to;
    if (k === 'r') {
      p.write(`G0 ${words}`);
      continue;
    }
    // The mode changes only where it has to. F means something else in each mode, so the
    // remembered feed is emptied and the next G1 in G94 writes its F again.
    if (timed !== (!!p.dialect.ngc && turn !== 0)) {
      timed = !timed;
      p.write(timed ? 'G93 (F is one divided by the minutes of the move)' : 'G94');
      p.lastFeed = '';
    }
    const speed = k === 'p' ? plunge : feed;
    // Timed moves bypass feedWord, since G93 wants an F on each line. There the turn is not 0, so
    // neither is the way divided by.
    p.write(`G1 ${words}${timed ? ` F${fixed(speed / way, 3)}` : p.feedWord(p.perMinute(speed))}`);
  }
  if (timed) p.write('G94');
  // What follows expects the part as it was set up.
  if (p.angle % 360) p.write(`G0 A${(p.angle = 0)}`);
  // Later rises have to clear the turning part too, so the clearance can grow here but not shrink.
  p.clearance = Math.max(p.clearance, safe);
}

export function tiltedMoves(p: Program, step: Step): void {
  const { iso } = p.dialect;
  // This control has no code for it: its kinematics follow the tip, from the tool's length.
  if (p.linuxcnc) p.write('(TILTED TOOL - XYZ ARE THE TIP - THE MACHINE NEEDS TOOL CENTRE POINT KINEMATICS)');
  else if (iso) p.write(`G43.4 H${step.n} (tool centre point control on)`);
  writeMoves(p, step, move => {
    const { i, j, k3 } = move;
    if (i === undefined || j === undefined || k3 === undefined) return p.xyz(move);
    // The half turn of the work system negates i and j but not k3. A tool along +X (i 1, k3 0)
    // gives B90. The clamp keeps a rounded component just past 1 from becoming NaN, which fixed
    // would refuse.
    const [a, b] = [Math.asin(clamp(-j * p.sign, -1, 1)), Math.atan2(i * p.sign, k3)];
    return `${p.xyz(move)} A${fixed(toDegrees(a), 3)} B${fixed(toDegrees(b), 3)}`;
  });
  p.write(...(iso ? ['G49', `G43 H${step.n}`] : ['G0 A0 B0']), 'G0 A0 B0');
}

export const noTapping = ({ dialect }: Program): string =>
  `tapping needs a machine whose spindle turns in step with the feed (rigid tapping). ${dialect.name} controllers cannot do that. Tap these holes by hand or with a tapping head, and suppress this operation before posting.`;

export function cannedCycle(p: Program, step: Step): void {
  const { op, path, rpm } = step;
  const mode = path.cycleMode!;
  // A pitch of 0 stands for drilling, and the lines below choose by it.
  const pitch = taps(mode) ? finite(path.pitch, 'The pitch') : 0;
  if (!p.dialect.iso) throw new Error(noTapping(p));
  const left = mode === 'G74';
  if (left) p.write(`S${rpm} M4 (left-hand tap: spindle runs backwards)`);
  if (pitch) p.write(`(${left ? 'LEFT-HAND ' : ''}TAP PITCH ${pitch} - FEED = RPM x PITCH)`);
  const peck = pecks(mode) ? ` Q${p.size(path.peck!, 3, 3)}` : '';
  // For a tap the feed must match the turns: 500 rpm x 0.75 mm gives 375.0. It keeps one decimal
  // more than other feeds, to stay close to the thread.
  const feed = pitch ? p.size(rpm * pitch, 1, 3) : p.perMinute(step.plunge);
  // The cycle is modal, so holes after the first need only their own position, depth and R. G98
  // returns to the height of the first rapid between holes.
  path.cycle!.forEach((hole, i) => {
    const words = `${p.xy(hole)} Z${p.z(hole.bottom)} R${p.z(hole.top + (op.feedH ?? 2))}`;
    const above = `G0 ${p.xy(hole)} Z${p.z(p.stock.max[2] + (op.retractH ?? 5))}`;
    p.write(...(i ? [words] : [above, `G98 ${mode} ${words}${peck}${p.feedWord(feed)}`]));
  });
  p.write('G80');
  p.rise();
  if (!left) return;
  // The spindle was running backwards. With rpm at 0 the program's record says that it stands.
  p.write('M5');
  p.rpm = 0;
}

export function beamMoves(p: Program, { op, tool, path, feed }: Step): void {
  const { beam, kerf, pierces } = path;
  p.write(
    comment(
      `${TOOL_TYPES[beam!].toUpperCase()} - KERF ${kerf} MM - ${pierces} PIERCE${pierces === 1 ? '' : 'S'}`,
    ),
  );
  // The operation's own power goes before the tool's, and 100 % is the last resort.
  const power = clamp(finite(op.power ?? tool.power ?? 100, 'The power'), 0, 100);
  const on = beam === 'laser' ? `M3 S${fixed((power / 100) * (p.setup.machine?.laserMax ?? 1000), 0)}` : 'M3';
  let lit = false;
  // A 'p' move lights the beam where it stands and writes no position, so a rapid must have
  // brought it there. M5 goes before the next rapid, or the beam would cut on the way.
  for (const move of path.moves) {
    if (move.k === 'p') {
      p.write(on);
      // Half a second is P500 where the control counts milliseconds, otherwise P0.50.
      if (move.pierce && move.pierce > 0)
        p.write(`G4 P${p.dialect.dwellMs ? fixed(1000 * move.pierce, 0) : fixed(move.pierce, 2)} (pierce)`);
      lit = true;
    } else if (move.k === 'r') {
      if (lit) p.write('M5');
      lit = false;
      p.write(`G0 ${p.xy(move)}`);
    } else p.write(`G1 ${p.xy(move)}${p.feedWord(p.perMinute(feed))}`);
  }
  if (lit) p.write('M5');
}
