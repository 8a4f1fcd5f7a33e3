// A diagram as SVG text: for editing, with the live values of a running program, or for print.
import { escapeMarkup } from '../../base/escape';
import { roundTo } from '../../base/numbers';
import { COLOURS, frame, inkOf, label, shortened } from '../controls/sheet-drawing';
import type { PlcSimState } from '../controls/tags/state';
import type { FbdBlock, FbdSheet, Problem } from '../controls/types';
import type { Value } from '../plcst';
import { blockType, insOf } from './blocks';
import { H, OX, OY, type Point, pinIn, pinOut, sizeOf, W, wireEnds, wirePath } from './geometry';

/**
 * The state of the view, not of the sheet: live values come from st, and leaving every field out
 * gives a plain editable drawing.
 */
export interface FbdView {
  print?: boolean;
  st?: PlcSimState | null;
  sel?: string | null;
  selWire?: string | null;
  problems?: Problem[];
}

const HEADS = { io: '', logic: '#2f8be0', timer: '#7c5cd6', compare: '#d97c22', math: '#3aa757' };
const { grey, orange, green, lit, red, amber } = COLOURS;
const GRID = `<pattern id="fbd-dots" width="20" height="20" patternUnits="userSpaceOnUse"><circle cx="1" cy="1" r="0.9" fill="#c5ccd5"/></pattern><rect x="-1" y="-1" width="${W + 2}" height="${H + 2}" fill="url(#fbd-dots)"/>`;

/**
 * Text reads in quotes and numbers are rounded to two places, so 3.14159 shows as 3.14.
 */
export function fmtV(value: Value): string {
  if (typeof value === 'boolean') return value ? 'ON' : 'off';
  return typeof value === 'string' ? `'${value}'` : String(roundTo(value, 2));
}

/** Bits show by their colour alone. */
const figure = (value: Value | undefined) =>
  value === undefined || typeof value === 'boolean' ? '' : fmtV(value);

/**
 * Colours each wire by the value at its source, found in the scan's memory under the source
 * block's id and output index. Without a running program there is no value, and the wire is plain.
 */
function wiresSVG(sheet: FbdSheet, { print, st, selWire }: FbdView): string[] {
  return wireEnds(sheet).map(({ wire, ends }) => {
    const value = st?.fbd.get(wire.a)?.out[wire.o];
    // Selection wins over the live colour. The comparison with true is strict, so a wire carrying
    // the number 1 stays plain and gets a figure instead.
    const strong = wire.id === selWire ? orange : value === true && green;
    const path = `<path data-wire="${escapeMarkup(wire.id)}" d="${wirePath(...ends)}" fill="none" stroke="${strong || (print ? '#000' : grey)}" stroke-width="${strong ? 2.6 : 1.5}"/>`;
    // The test is on text, not on the value: a 0 becomes '0', which is truthy, so a zero is still
    // written beside the wire.
    return figure(value)
      ? path + label(ends[0] + 6, ends[1] - 4, figure(value), { fill: amber, bold: true })
      : path;
  });
}

function boxSVG(block: FbdBlock, radius: number, on: boolean, { print, sel, problems }: FbdView): string {
  const { w, h } = sizeOf(block);
  // One outline colour has to serve four states, so the order ranks them: selected, then faulty,
  // then on, then the plain ink.
  const stroke =
    block.id === sel ? orange : problems?.some(({ id }) => id === block.id) ? red : on ? green : inkOf(print);
  return `<rect x="${block.x}" y="${block.y}" width="${w}" height="${h}" rx="${radius}" fill="${on ? lit : '#fff'}" stroke="${stroke}" stroke-width="${block.id === sel ? 2.5 : 1.4}"/>`;
}

function ioSVG(block: FbdBlock, view: FbdView): string[] {
  const memory = view.st?.fbd.get(block.id);
  const text = (block.type === 'const' ? block.value : block.tag) ?? '';
  const middle = block.x + sizeOf(block).w / 2;
  // Scanning sets shown for Tag out blocks, which have no outputs of their own. For the other
  // blocks here it stays undefined, and the box falls back on out[0] to decide whether it is lit.
  const received = figure(memory?.shown);
  return [
    boxSVG(block, block.type === 'const' ? 4 : 15, (memory?.shown ?? memory?.out[0]) === true, view),
    label(middle, block.y + 19, shortened(text, 14) || 'no tag', {
      fill: text ? inkOf(view.print) : red,
      size: 12,
      mono: true,
      bold: true,
      anchor: 'middle',
    }),
    received && label(middle, block.y - 4, received, { fill: amber, bold: true, anchor: 'middle' }),
  ];
}

function functionSVG(block: FbdBlock, view: FbdView): string[] {
  const { name, group, outs } = blockType(block);
  const [{ x, y }, { w }, ink] = [block, sizeOf(block), inkOf(view.print)];
  const inputs = insOf(block).map((pin, i) => {
    // The preset follows the pin name in its own colour. The space is added just for a named pin:
    // a pin called PT with preset 500 reads "PT 500", an unnamed one reads "500".
    const preset =
      block.def?.[i] === undefined
        ? []
        : [{ text: `${pin && ' '}${block.def[i]}`, fill: view.print ? ink : amber }];
    // A negated pin has a ring reaching 9.5 units into the box, so its label starts at 12 instead
    // of 6.
    return label(x + (block.neg?.includes(i) ? 12 : 6), pinIn(block, i)[1] + 4, [pin, ...preset], {
      fill: ink,
      size: 10,
    });
  });
  const outputs = outs.map((pin, o) => {
    const value = view.st?.fbd.get(block.id)?.out[o];
    const style = {
      fill: value === true ? green : ink,
      bold: value === true,
      size: 10,
      anchor: 'end',
    } as const;
    // An unnamed output gives an empty string, which vanishes when the parts are joined; its value
    // can still be read from the wire. The trim drops the space left when there is no figure, as
    // for bits.
    return pin && label(x + w - 6, pinOut(block, o)[1] + 4, `${pin} ${figure(value)}`.trim(), style);
  });
  return [
    boxSVG(block, 4, false, view),
    `<rect x="${x + 1}" y="${y + 1}" width="${w - 2}" height="19" rx="3" fill="${view.print ? '#e4e4e4' : HEADS[group]}"/>`,
    label(x + w / 2, y + 15, name, {
      fill: view.print ? '#000' : '#fff',
      size: 12,
      bold: true,
      anchor: 'middle',
    }),
    ...inputs,
    ...outputs,
  ];
}

/**
 * Each dot carries its block id, side and index in data-pin, such as "id:i:0" for the first input.
 * A ring comes before its dot so that the dot is painted on top where they overlap.
 */
function pinsSVG(block: FbdBlock, ink: string): string[] {
  const dot = ([x, y]: Point, pin: string) =>
    `<circle data-pin="${escapeMarkup(block.id)}:${pin}" cx="${x}" cy="${y}" r="3.5" fill="${ink}"/>`;
  const ring = ([x, y]: Point) =>
    `<circle cx="${x + 5}" cy="${y}" r="4.5" fill="#fff" stroke="${ink}" stroke-width="1.3"/>`;
  return [
    ...insOf(block).map(
      (_, i) => (block.neg?.includes(i) ? ring(pinIn(block, i)) : '') + dot(pinIn(block, i), `i:${i}`),
    ),
    ...blockType(block).outs.map((_, o) => dot(pinOut(block, o), `o:${o}`)),
  ];
}

/**
 * SVG paints in the order of the text, so the grid comes first, then the wires, then the blocks
 * with their pins. A wire that passes behind a box is hidden by the box's fill.
 */
export function fbdSVG(sheet: FbdSheet, view: FbdView = {}): string {
  const hint = (above: number, text: string) =>
    label(W / 2, H / 2 - above, text, { fill: grey, size: 14, anchor: 'middle' });
  const parts = [
    view.print ? '' : GRID,
    ...wiresSVG(sheet, view),
    ...sheet.blocks.flatMap(block => [
      ...(blockType(block).group === 'io' ? ioSVG : functionSVG)(block, view),
      ...pinsSVG(block, inkOf(view.print)),
    ]),
  ];
  if (!sheet.blocks.length && !view.print) {
    parts.push(
      hint(60, 'Pick a block from the FBD menu and click here to place it.'),
      hint(
        36,
        'Signals flow left to right: Tag in → blocks → Tag out. Drag from a pin to another pin to wire them.',
      ),
    );
  }
  // The frame is 1040 by 710 units, the drawing area plus its margins. The group is shifted by
  // those margins, which lets the code above work in coordinates that start at 0.
  const paper = frame(sheet, 'Function block diagram', [W + 2 * OX, H + OY + 20, 20, 30], view.print);
  return `${paper}<g transform="translate(${OX} ${OY})">${parts.join('')}</g>`;
}
