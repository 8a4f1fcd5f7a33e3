// A sliced print as G-code for a filament printer, with the part in the middle of the bed.
import { fmtTime } from '../setup-sheet';
import type { CamOperation, CamSetup, PrintBlock } from '../types';
import { finite, fixed, plainText } from './words';

const BED = [220, 220, 250];
/** Shorter travels do not ooze enough to retract for. */
const SHORT = 2;

export const filamentMetres = ({ filament }: PrintBlock): string => `${(filament / 1000).toFixed(2)} m`;
export const filamentWeight = ({ grams }: PrintBlock): string => `${grams.toFixed(1)} g of PLA`;

function header(setup: CamSetup, print: PrintBlock): string[] {
  const { layerHeight, perimeters, infill, support, bedTemp, nozzleTemp } = print.settings;
  const [bed, nozzle] = [bedTemp, nozzleTemp].map(degrees => finite(degrees, 'A temperature'));
  const comments = [
    `Kelderon FFF print - ${setup.program.name || setup.name}`,
    `${print.layers.length} layers of ${layerHeight} mm, ${perimeters} walls, ${infill} % infill, supports: ${support}`,
    `filament ${filamentMetres(print)} (${filamentWeight(print)}), about ${fmtTime(print.time)}`,
  ];
  // biome-ignore format: in their groups
  return [
    `; ${plainText(comments[0])}`, `; ${plainText(comments[1])}`, `; ${comments[2]}`,
    `M140 S${bed}`, `M104 S${nozzle}`, `M190 S${bed}`, `M109 S${nozzle}`,
    'G21', 'G90', 'M82', 'G28', 'G92 E0',
  ];
}

const bedOf = ({ machine }: CamSetup) => (machine?.kind === 'printer' && machine.travel) || BED;

/** A warning where the nozzle would leave the printer's room. */
export function overBed(setup: CamSetup, { toolpath }: CamOperation): string | null {
  if (!toolpath?.print) return null;
  const [{ cx, cy, zBed }, bed] = [toolpath.print, bedOf(setup)];
  const outside = toolpath.moves.some(
    ({ x, y, z }) =>
      Math.abs(x - cx) > bed[0] / 2 || Math.abs(y - cy) > bed[1] / 2 || z - zBed > bed[2] + 1e-6,
  );
  return outside
    ? `The print does not fit the printer's ${bed.join(' × ')} mm. Pick a larger one in the Machine Library`
    : null;
}

export function postPrint(setup: CamSetup, { toolpath }: CamOperation, bedSize?: number[]): string {
  const [moves, print] = [toolpath!.moves, toolpath!.print!];
  const { retract, travel, speed, firstSpeed } = print.settings;
  const bed = bedSize ?? bedOf(setup);
  const feedOf = (perSecond: number) => `F${fixed(60 * perSecond, 0)}`;
  const filamentTo = (e: number) => `G1 E${fixed(e, 5)} F2400`;
  const lines = header(setup, print);
  const fast = feedOf(travel);
  let [e, retracted] = [0, false];

  print.layers.forEach(({ z, from, to, empty }, n) => {
    if (empty) return;
    lines.push(`;LAYER:${n}`);
    if (n === 1) lines.push('M106 S255');
    if (to > from) lines.push(`G1 Z${fixed(z - print.zBed, 3)} ${fast}`);
    const feed = feedOf(n ? speed : firstSpeed);
    for (let i = from; i < to; i++) {
      const { k, x, y } = moves[i];
      const words = `X${fixed(x + bed[0] / 2 - print.cx, 3)} Y${fixed(y + bed[1] / 2 - print.cy, 3)}`;
      if (k === 'r') {
        if (
          e > 0 &&
          retract > 0 &&
          !retracted &&
          Math.hypot(x - moves[i - 1].x, y - moves[i - 1].y) > SHORT
        ) {
          lines.push(filamentTo(e - retract));
          retracted = true;
        }
        lines.push(`G0 ${words} ${fast}`);
        continue;
      }
      if (retracted) lines.push(filamentTo(e));
      [e, retracted] = [moves[i].e!, false];
      lines.push(`G1 ${words} E${fixed(e, 5)} ${feed}`);
    }
  });
  lines.push(filamentTo(Math.max(0, e - 2)), 'M106 S0', 'M104 S0', 'M140 S0');
  lines.push('G91', 'G1 Z10 F600', 'G90', `G0 X0 Y${fixed(bed[1], 3)}`, 'M84');
  return lines.join('\n');
}
