// The page that a machine gets in print: its job, and the tags that its parts use.
import { label } from '../controls/sheet-drawing';
import type { MachineSheet } from '../controls/types';
import { isOperator, PARTS2, slotsOf, type TagDirection } from './parts';

const WIDTH = 772;
/** As many characters of the job as fit between the margins. */
const LINE = 105;

/**
 * The record is keyed by TagDirection, so a new direction does not compile until it has a text
 * here.
 */
const DIRECTIONS: Record<TagDirection, string> = {
  out: 'PLC output: the program drives it',
  in: 'PLC input: the machine reports it',
  num: 'Number the machine reports (analog input)',
  nout: 'Number the program sets (analog output)',
};

/**
 * Words are added to the last line while the result, with its space, stays within 105 characters:
 * 100 + 4 still joins, 100 + 5 starts a new line. A longer word gets a line to itself uncut.
 */
function jobLines(sheet: MachineSheet): string[] {
  const lines: string[] = [];
  for (const word of (sheet.task.trim() || 'A machine of your own.').split(/\s+/)) {
    if (lines.length && lines.at(-1)!.length + word.length < LINE) lines[lines.length - 1] += ` ${word}`;
    else lines.push(word);
  }
  return lines;
}

const tagRows = (sheet: MachineSheet) =>
  sheet.parts.flatMap(part => {
    const title = `${PARTS2[part.type].name} ${isOperator(part) ? part.text : ''}`.trim();
    // A bracketed ending is cut from the slot label to save width, so "Reverse (optional)" prints
    // as "Reverse".
    return slotsOf(part).map(slot => ({ ...slot, label: `${title}: ${slot.label.replace(/ \(.*\)$/, '')}` }));
  });

/**
 * The height has to follow the layout in machineSVG. With 3 job lines and 30 tags it is 190 + 600
 * = 790, and the last row sits at 724. More than 5 job lines push the 190 up.
 */
export const machineSize = (sheet: MachineSheet): [number, number] => [
  WIDTH,
  Math.max(620, Math.max(190, 110 + 16 * jobLines(sheet).length) + 20 * tagRows(sheet).length),
];

export function machineSVG(sheet: MachineSheet, print = false): string {
  const [ink, soft] = print ? ['#000', '#555'] : ['#14171c', '#5d6672'];
  const job = jobLines(sheet);
  return [
    `<rect width="${WIDTH}" height="${machineSize(sheet)[1]}" fill="#fff" stroke="${ink}"/>`,
    label(40, 44, sheet.name, { fill: ink, size: 20, bold: true }),
    label(40, 64, 'Virtual machine for the PLC simulator', { fill: soft, size: 12 }),
    ...job.map((line, i) => label(40, 88 + 16 * i, line, { fill: ink, size: 12.5 })),
    ...tagRows(sheet).flatMap((row, i) => {
      // The last job line is at 72 + 16 × the number of lines, so the first tag row starts 24
      // below it.
      const y = 96 + 16 * job.length + 20 * i;
      return [
        label(40, y, row.name, { fill: ink, size: 12, mono: true, bold: true }),
        label(165, y, row.label, { fill: ink, size: 11 }),
        label(530, y, DIRECTIONS[row.dir], { fill: soft, size: 10 }),
      ];
    }),
  ].join('');
}
