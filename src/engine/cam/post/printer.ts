// A sliced print as G-code for a filament printer, with the part in the middle of the bed.
import { fmtTime } from '../setup-sheet';
import type { CamOperation, CamSetup, PrintBlock, ToolpathMove } from '../types';
import { Tape } from './tape';
import { finite, fixed, plainText } from './words';

/**
 * Width, depth and height in millimetres, for a setup without a printer of known travel.
 */
const BED = [220, 220, 250];
/** Shorter travels do not ooze enough to retract for. */
const SHORT = 2;
/** Of the program for each move, about. */
const BYTES_EACH = 48;

export const filamentMetres = ({ filament }: PrintBlock): string => `${(filament / 1000).toFixed(2)} m`;
export const filamentWeight = ({ grams }: PrintBlock): string => `${grams.toFixed(1)} g of PLA`;

/**
 * Both heaters are started before either is waited for, so they warm up together. M82 and G92 E0
 * belong to postPrint, which writes E as a running total from 0.
 */
function header(setup: CamSetup, print: PrintBlock): string[] {
  const { layerHeight, perimeters, infill, support, bedTemp, nozzleTemp } = print.settings;
  const [bed, nozzle] = [bedTemp, nozzleTemp].map(degrees => finite(degrees, 'A temperature'));
  // The first two hold names and settings, so they pass through plainText: a line break inside
  // would end the comment and leave the rest as a command.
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
  // The part's centre goes to the middle of the bed, so half the bed is left on each side: 110 mm
  // of 220.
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
  // Settings are per second and F is per minute, so 50 becomes F3000. The line break is included,
  // so this has to come last on its line.
  const feedOf = (perSecond: number) => ` F${fixed(60 * perSecond, 0)}\n`;
  const fast = feedOf(travel);
  const tape = new Tape(BYTES_EACH * moves.length);
  // The filament fed so far, as an absolute E, and whether it is pulled back at the moment.
  let [e, retracted] = [0, false];
  const feedTo = (filament: number) => {
    tape.write('G1 E');
    tape.fixed(filament, 5);
    tape.write(' F2400\n');
  };
  // Moves the part's centre to the middle of the bed: x equal to cx is written as 110.000 on a bed
  // 220 wide.
  const goTo = (word: string, { x, y }: ToolpathMove) => {
    tape.write(word);
    tape.fixed(x + bed[0] / 2 - print.cx, 3);
    tape.write(' Y');
    tape.fixed(y + bed[1] / 2 - print.cy, 3);
  };

  print.layers.forEach(({ z, from, to, empty }, n) => {
    if (empty) return;
    tape.write(`;LAYER:${n}\n`);
    if (n === 1) tape.write('M106 S255\n');
    if (to > from) tape.write(`G1 Z${fixed(z - print.zBed, 3)}${fast}`);
    const feed = feedOf(n ? speed : firstSpeed);
    for (let i = from; i < to; i++) {
      const move = moves[i];
      if (move.k === 'r') {
        // Asked last in the condition below: e is 0 until something was extruded, so the very
        // first move does not look for one before it.
        const isFar = () => Math.hypot(move.x - moves[i - 1].x, move.y - moves[i - 1].y) > SHORT;
        if (e > 0 && retract > 0 && !retracted && isFar()) {
          feedTo(e - retract);
          retracted = true;
        }
        goTo('G0 X', move);
        tape.write(fast);
        continue;
      }
      // The filament has to be back at the nozzle before the next line is drawn. Several travels
      // in a row share one retraction and one return.
      if (retracted) feedTo(e);
      [e, retracted] = [move.e!, false];
      goTo('G1 X', move);
      tape.write(' E');
      tape.fixed(e, 5);
      tape.write(feed);
    }
  });
  feedTo(Math.max(0, e - 2));
  // G91 lifts the nozzle 10 mm from wherever the print ended. G90 must follow, or the Y below
  // would be a distance and not a position.
  const end = [
    'M106 S0',
    'M104 S0',
    'M140 S0',
    'G91',
    'G1 Z10 F600',
    'G90',
    `G0 X0 Y${fixed(bed[1], 3)}`,
    'M84',
  ];
  // The tape already ends in a line break, so the closing lines are added straight to it.
  return [...header(setup, print), tape + end.join('\n')].join('\n');
}
