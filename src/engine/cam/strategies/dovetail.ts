// The undercut sides of dovetail slots, after the straight slot has been milled.
import { roundTo, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { sameAngle, slotPoint } from '../recognition/dovetails';
import { heights, Path3 } from '../path';
import { toolRadius } from '../tools';
import type { Box, CamTool, DovetailSlot, MachiningContext } from '../types';
import { keepOut } from '../geometry/zone';
import { addStrategies, type Strategy } from './table';
import { sizeOf } from '../usual';

function checkFit({ dia, fluteLength = 0 }: CamTool, slot: DovetailSlot, enclosed: boolean): void {
  const [depth, bottom, top] = [slot.depth, slot.bottom, slot.top].map(size => roundTo(size, 2));
  if (fluteLength < slot.depth - 1e-3)
    throw new Error(
      `The cutter can cut ${roundTo(fluteLength, 2)} mm high but the dovetail is ${depth} mm deep. Use a taller cutter.`,
    );
  if (dia > slot.bottom + 1e-3)
    throw new Error(
      `The Ø${dia} mm cutter is wider than the bottom of the dovetail (${bottom} mm). Use a smaller cutter.`,
    );
  if (enclosed && dia > slot.top - 0.2 + 1e-9)
    throw new Error(
      `This dovetail is closed at both ends and its opening (${top} mm) is narrower than the Ø${dia} mm cutter, so the cutter cannot get in. Use a cutter under ${top} mm.`,
    );
}

/** Whether a cutter that goes down beside the part meets the stock round it. */
function inStockRim(at: Vec2, r: number, { stock, modelBox }: MachiningContext): boolean {
  const away = ({ min, max }: Box) => Math.hypot(...at.map((v, i) => Math.max(0, min[i] - v, v - max[i])));
  return away(modelBox) > 0 && away(stock) < r - 1e-6;
}

/** Answers what it has to warn of. */
function cutSlot(path: Path3, slot: DovetailSlot, ctx: MachiningContext): string[] {
  const { op, tool } = path;
  const r = toolRadius(tool);
  const step = Math.max(0.05, sizeOf(op, tool, 'radialStep'));
  const past = r + Math.max(0.5, op.overrun ?? 2);
  const lift = Math.max(0, op.axialStock || 0);
  // Above the floor the walls stand nearer.
  const stock = Math.max(0, op.stockToLeave || 0) + lift / Math.tan(toRadians(slot.angle));
  const [z, centre] = [slot.z0 + lift, (slot.sA + slot.sB) / 2];
  const reach = Math.max(0, slot.bottom / 2 - r - stock);

  const part = keepOut(ctx.shadow(z + 1e-3), r);
  const roomAt = (t: number) =>
    part.misses(slotPoint(slot, t, centre - reach), slotPoint(slot, t, centre + reach));
  const [open0, open1] = [slot.open0 && roomAt(slot.t0 - past), slot.open1 && roomAt(slot.t1 + past)];
  checkFit(tool, slot, !open0 && !open1);
  const ends = [open0 ? slot.t0 - past : slot.t0 + r, open1 ? slot.t1 + past : slot.t1 - r];
  if (ends[0] > ends[1])
    throw new Error(`The dovetail is shorter than the Ø${tool.dia} mm cutter. Use a smaller cutter.`);
  const [entry, far] = open0 || !open1 ? ends : ends.reverse();

  const passes = Math.max(1, Math.ceil(((slot.bottom - slot.top) / 2 - stock) / step - 1e-9));
  path.plungeTo(...slotPoint(slot, entry, centre), z);
  for (let k = 1; k <= passes; k++) {
    const aside = Math.max(0, reach - (passes - k) * step);
    path.link(...slotPoint(slot, entry, centre - aside), z);
    path.cut(...slotPoint(slot, far, centre - aside), z);
    path.cut(...slotPoint(slot, far, centre + aside), z);
    path.cut(...slotPoint(slot, entry, centre + aside), z);
  }
  path.link(...slotPoint(slot, entry, centre), z);
  path.retract();
  return [
    (open0 !== slot.open0 || open1 !== slot.open1) &&
      'There is no room for the cutter beyond an open end, so it stops short of that end',
    inStockRim(slotPoint(slot, entry, centre), r, ctx) &&
      'The cutter goes down inside the stock. Raise Run Past Open Ends, unless that stock is cut away first',
  ].filter(text => typeof text === 'string');
}

const opDovetail: Strategy = (op, tool, ctx) => {
  if (tool.type !== 'dovetail')
    throw new Error(
      'Pick a dovetail cutter for this operation. The Tool Library has them; the cutter angle has to match the slot.',
    );
  const found = ctx.dovetails();
  if (!found.length) throw new Error('No dovetail slot that opens upward was found on this part');
  const angle = tool.taperAngle || 60;
  const slots = found.filter(slot => sameAngle(slot.angle, angle));
  if (!slots.length) {
    const angles = [...new Set(found.map(slot => roundTo(slot.angle, 1)))].join('° and ');
    throw new Error(
      `The cutter is ${angle}° but the ${found.length > 1 ? 'dovetails are' : 'dovetail is'} ${angles}°. Pick a cutter with the same angle.`,
    );
  }
  const path = new Path3(op, tool, heights(op, ctx));
  const warnings = new Set(slots.flatMap(slot => cutSlot(path, slot, ctx)));
  const skipped = found.length - slots.length;
  if (skipped) warnings.add(`Dovetails of another angle than ${angle}° are left uncut`);
  const warning = [...warnings].join('. ') || undefined;
  return { ...path.finish(), slots: slots.length, skipped, warning };
};

addStrategies({ dovetail: opDovetail });
