// One cell of the PLC look: contacts as brackets, outputs as parentheses, instructions as boxes.
import { line, rect, circle, path, stroked } from '../../../base/svg';
import { getBit } from '../tags/access';
import { CW, TEXT_W, XR } from './grid';
import { plcBox } from './plc-boxes';
import { PLC, type PlcCell, plcWire } from './plc-style';
import { BOLD, centredText, within, wrap2 } from './lettering';
import { stateBadge } from './sim-view';

const { ink, soft, paper, blue, green } = PLC;
const ADDRESS = '#7a5a00';
const MIDDLE_TEXTS = new Map(Object.entries({ otl: 'L', otu: 'U', res: 'RES', tgl: 'T', mcr: 'MCR' }));

/** Half the symbol's width, and its shapes. */
type Drawn = [reach: number, ...shapes: string[]];

/**
 * The wires stop 8 units from the centre, where they touch the uprights drawn at 7.
 */
const contact = ({ T, cx, y }: PlcCell, colour: string): Drawn => [
  8,
  path(`M${cx - 11} ${y - 9}h4v18h-4M${cx + 11} ${y - 9}h-4v18h4`, stroked(colour, 1.6)),
  T.closed ? line(cx - 5, y + 8, cx + 5, y - 8, stroked(colour, 1.5)) : '',
  T.edge ? centredText(cx, y + 3.2, T.mn!, 8.5, colour, BOLD) : '',
];

const oneShot = ({ cx, y }: PlcCell, colour: string): Drawn => [
  12,
  rect([cx - 12, y - 8, 24, 16], stroked(colour, 1.5, paper)),
  centredText(cx, y + 3, 'ONS', 7.5, ink, BOLD),
];

/**
 * Coloured by the state of its tag, not by the truth of its line.
 */
function safetyRelay({ e, cx, y }: PlcCell, on: boolean): Drawn {
  const colour = on ? green : ink;
  return [
    14,
    rect([cx - 14, y - 9, 28, 18, 2], stroked(colour, 1.6, paper)),
    centredText(cx, y + 3.4, 'SAFE', 8, colour, BOLD),
    centredText(cx, y + 18, `reset ${e.reset || '?'}`, 6.5, soft, within(TEXT_W)),
  ];
}

function output({ e, T, cx, y }: PlcCell, colour: string, on: boolean): Drawn {
  const middle = MIDDLE_TEXTS.get(e.type) ?? '';
  // Three letters need wider parentheses and smaller type than one letter or none.
  const [w, size] = middle.length === 3 ? [11, 7] : [5, 9];
  // Each arc bulges 3 units beyond `w`, and half its stroke adds nearly one more, so the wire ends
  // at w + 4.
  return [
    w + 4,
    path(`M${cx - w} ${y - 9}q-6 9 0 18M${cx + w} ${y - 9}q6 9 0 18`, stroked(colour, 1.6)),
    centredText(cx, y + 3.2, middle, size, colour, BOLD),
    T.drive && on ? circle(cx + 14, y - 8, 2.5, { fill: green }) : '',
  ];
}

function shapesOf(cell: PlcCell): Drawn {
  const { e, T, view, lit } = cell;
  const colour = lit ? green : ink;
  if (T.kind !== 'out') return e.type === 'ons' ? oneShot(cell, colour) : contact(cell, colour);
  // Read from the run's state, so it is false while stopped.
  const on = !!view.st && getBit(view.st, e.tag);
  return e.type === 'srcoil' ? safetyRelay(cell, on) : output(cell, colour, on);
}

function texts({ e, cx, y, view }: PlcCell): string[] {
  const description = wrap2(e.desc ?? '', 15);
  // False for types without such a line, hence the fallback below: joined as it is, it would print
  // the word "false".
  const extra =
    e.type === 'ss3'
      ? centredText(cx, y + 16, `pos ${e.pos ?? 'C'}`, 6.8, ADDRESS)
      : e.type === 'estop' && centredText(cx, y + 16, 'E-STOP', 6.8, '#c0392b', BOLD);
  // Counts the lines under the symbol, so the badge moves down 7 units for each: y + 22 with none,
  // y + 36 with both.
  const below = Number(!!extra) + Number(!!e.addr);
  // The description grows upwards from the tag: one line stands at y - 24, two at y - 32 and y -
  // 24.
  return [
    ...description.map((text, i) =>
      centredText(cx, y - 16 - 8 * (description.length - i), text, 7.5, soft, within(TEXT_W)),
    ),
    e.type === 'mcr' ? '' : centredText(cx, y - 13, e.tag || '?', 9.5, blue, within(TEXT_W, BOLD)),
    extra || '',
    centredText(cx, y + (extra ? 24 : 18), e.addr ?? '', 6.8, ADDRESS, within(TEXT_W)),
    stateBadge(e, cx, y + 22 + 7 * below, view),
  ];
}

export function plcCell(cell: PlcCell): string {
  const { T, x0, cx, y, left, right, lit } = cell;
  // Boxes draw their own wires and texts, so nothing below applies to them.
  if (T.box) return plcBox(cell);
  const [reach, ...shapes] = shapesOf(cell);
  // The glow lies under the wires and the symbol. An output's wire runs on to the right rail and
  // is not drawn live, whatever the state.
  return [
    lit ? rect([cx - 15, y - 12, 30, 24, 2], { fill: green, opacity: 0.28 }) : '',
    plcWire(x0, cx - reach, y, left),
    T.kind === 'out' ? plcWire(cx + reach, XR, y) : plcWire(cx + reach, x0 + CW, y, right),
    ...shapes,
    ...texts(cell),
  ].join('');
}
