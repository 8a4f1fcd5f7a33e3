// One cell of a wiring schematic: the device's symbol with its leads and texts.
import { line, rect, circle, path, stroked, type Attributes } from '../../../base/svg';
import type { CrossRef } from '../analysis';
import { typeOf } from '../ladder/instructions';
import { textWidth } from '../sheet-drawing';
import type { LadderDevice } from '../types';
import { CW, TEXT_W, XR } from './grid';
import { BOLD, MONO, centredText, cut, leftText, rightText, within, wrap2 } from './lettering';

export type TagPlace = 'over' | 'close' | 'beside' | 'inside';

export interface SymbolStyle {
  /** Symbol and tag. */
  ink: string;
  /** Description. */
  soft: string;
  /** The left lead, and the right one where it differs. */
  wireC: string;
  wireR?: string;
  paper: string;
  /** Cross-reference and detail text. */
  accent: string;
  print?: boolean;
  xr?: CrossRef;
  /** The simulator runs, and the device is on. */
  sim?: boolean;
  lit?: boolean;
  det?: string;
  /** Where a device stands above this one, the tag goes beside the symbol or close over it. */
  tagAt?: TagPlace;
  /** Where the tag of the device below stands; "inside" for one that shows none, and for a wire number. */
  below?: TagPlace;
}

export const LIGHTS: ReadonlyMap<string, string> = new Map(
  Object.entries({ R: '#e5484d', G: '#3aa757', A: '#f0a020', W: '#f2f2f2', B: '#2f8be0' }),
);

interface Place extends SymbolStyle {
  e: LadderDevice;
  cx: number;
  y: number;
  closed: boolean;
  pen(width: number, fill?: string): Attributes;
}

/** How far the symbol reaches to the left and right of the centre, and its shapes. */
type Drawn = [left: number, right: number, shapes: (string | false | undefined)[]];

function contact({ e, cx, y, closed, pen }: Place): Drawn {
  const wave = 'q2.25 -6 4.5 0t4.5 0t4.5 0t4.5 0';
  return [
    6,
    6,
    [
      path(`M${cx - 6} ${y - 10}v20m12 0v-20`, pen(1.8)),
      closed && line(cx - 11, y + 9, cx + 11, y - 9, pen(1.3)),
      typeOf(e.type).timed && path(`M${cx - 7} ${y - 13}a7 5 0 0 1 14 0M${cx} ${y - 18}v7`, pen(1.1)),
      e.type === 'ol' && path(`M${cx - 9} ${y - 15}${wave}`, pen(1.1)),
    ],
  ];
}

const betweenTerminals = ({ cx, y, paper, pen }: Place, ...shapes: Drawn[2]): Drawn => [
  10,
  10,
  [...shapes, circle(cx - 10, y, 2.6, pen(1.3, paper)), circle(cx + 10, y, 2.6, pen(1.3, paper))],
];

function pushbutton(at: Place): Drawn {
  const { e, cx, y, closed, pen } = at;
  const bar = closed ? y + 4 : y - 7;
  const mushroom = e.type === 'estop';
  return betweenTerminals(
    at,
    line(cx - 13, bar, cx + 13, bar, pen(1.8)),
    line(cx, bar, cx, y - (mushroom ? 12 : 16), pen(1.3)),
    mushroom
      ? path(`M${cx - 9} ${y - 12}a9 6 0 0 1 18 0z`, pen(1.2, '#e5484d'))
      : line(cx - 5, y - 16, cx + 5, y - 16, pen(1.6)),
  );
}

function selector(at: Place): Drawn {
  const { e, cx, y, ink, soft, pen } = at;
  const mark = (position: string, i: number) =>
    position === (e.pos ?? 'C')
      ? centredText(cx + 9 * (i - 1), y - 14, '●', 6.5, ink, BOLD)
      : centredText(cx + 9 * (i - 1), y - 14, '○', 6.5, soft);
  return betweenTerminals(
    at,
    line(cx - 10, y, cx + 8, y - 9, pen(1.8)),
    ...(e.type === 'ss3' ? [...'LCR'].map(mark) : [path(`M${cx - 6} ${y - 15}a8 6 0 0 1 12 0`, pen(1))]),
  );
}

function limitSwitch(at: Place): Drawn {
  const { cx, y, closed, ink, pen } = at;
  const side = closed ? 1 : -1;
  return betweenTerminals(
    at,
    line(cx - 10, y, cx + 11, closed ? y + 6 : y - 9, pen(1.8)),
    closed && line(cx + 10, y, cx + 10, y + 6, pen(1.4)),
    path(`M${cx - 2} ${y + 9 * side}l5 ${6 * side}h-8z`, { fill: ink }),
  );
}

const fuse = ({ cx, y, paper, pen }: Place): Drawn => [
  12,
  12,
  [rect([cx - 12, y - 5, 24, 10, 1.5], pen(1.3, paper)), line(cx - 12, y, cx + 12, y, pen(1))],
];

const sizeInCoil = (tag: string) => (tag.length > 3 ? 8 : 10);
const fitsCoil = (tag: string) => textWidth(tag, { size: 8, bold: true }) <= 28;

/** The tag, unless the symbol holds it. */
export const outerTag = ({ type, tag }: LadderDevice): string =>
  type === 'srcoil' || (typeOf(type).coil && fitsCoil(tag)) ? '' : tag;

const coil = ({ e, cx, y, ink, paper, pen }: Place): Drawn => [
  12,
  12,
  [
    circle(cx, y, 12, pen(1.6, paper)),
    fitsCoil(e.tag) && centredText(cx, y + 3.6, e.tag, sizeInCoil(e.tag), ink, within(20, BOLD)),
  ],
];

const namedBox =
  (word: string, size: number) =>
  ({ cx, y, ink, paper, pen }: Place): Drawn => [
    13,
    13,
    [rect([cx - 13, y - 9, 26, 18, 2], pen(1.5, paper)), centredText(cx, y + 3.4, word, size, ink, BOLD)],
  ];

function lamp({ e, cx, y, ink, print, sim, lit, pen }: Place): Drawn {
  const letter = LIGHTS.has(e.color ?? '') ? e.color! : 'R';
  const colour = LIGHTS.get(letter)!;
  const rays = [-1, 1].flatMap(dx =>
    [-1, 1].map(dy => `M${cx + 7.8 * dx} ${y + 7.8 * dy}l${3.5 * dx} ${3.5 * dy}`),
  );
  const lens = print ? '#fff' : sim && !lit ? '#4a4f57' : colour;
  return [
    11,
    11,
    [
      sim && lit && circle(cx, y, 19, { fill: colour, opacity: 0.35 }),
      circle(cx, y, 11, { ...pen(1.5, lens), 'fill-opacity': print ? 1 : 0.85 }),
      path(rays.join(''), pen(1.2)),
      centredText(cx, y + 3.6, letter, 10, print ? ink : '#111', BOLD),
    ],
  ];
}

const horn = ({ cx, y, paper, pen }: Place): Drawn => [
  10,
  4,
  [path(`M${cx - 10} ${y - 5}h6l8 -7v24l-8 -7h-6z`, pen(1.4, paper))],
];

const instruction = ({ e, cx, y, ink, paper, pen }: Place): Drawn => [
  14,
  14,
  [
    rect([cx - 14, y - 9, 28, 18, 2], pen(1.3, paper)),
    centredText(cx, y + 3.2, typeOf(e.type).mn ?? '?', 8, ink, BOLD),
  ],
];

const SYMBOLS = new Map(
  Object.entries({
    'no nc tono tonc ol': contact,
    'pbno pbnc estop': pushbutton,
    'ss ss3': selector,
    'lsno lsnc': limitSwitch,
    fuse,
    'coil mcoil tcoil': coil,
    srcoil: namedBox('SR', 8),
    sol: namedBox('SOL', 8.5),
    light: lamp,
    horn,
  }).flatMap(([types, draw]) => types.split(' ').map(type => [type, draw] as const)),
);

/** These reach up to where other symbols have their tag. */
const TALL = new Set('pbno pbnc estop ss ss3 lsno tono tonc ol'.split(' '));

function tagText({ e, cx, y, ink, tagAt }: Place): string {
  const tag = outerTag(e);
  if (tagAt === 'beside') return leftText(cx + 14, y - 5, tag, 10, ink, within(16, BOLD));
  if (tagAt !== 'close') return centredText(cx, y - 20, tag, 10, ink, within(TEXT_W, BOLD));
  return centredText(cx, y - (TALL.has(e.type) ? 18.5 : 15), tag, 8.5, ink, within(TEXT_W, BOLD));
}

/** Two lines where there is room; one over another device. */
function description({ e, cx, y, soft, below }: Place): string[] {
  const words = (e.desc ?? '').toUpperCase();
  const lines = below ? [cut(words, 24)] : wrap2(words, 12);
  const [top, size] = below === 'close' ? [y + 18.5, 6.2] : [y + 23, 8];
  return lines.map((text, i) => centredText(cx, top + 9 * i, text, size, soft, within(TEXT_W)));
}

/** Under the symbol where that is free; else an output has it under its wire, and a test in place of a tag. */
function detail({ e, cx, y, accent, below, det = '' }: Place): string {
  const { kind, coil } = typeOf(e.type);
  const fits = textWidth(det, { size: 6.6, mono: true }) <= TEXT_W;
  if (fits && !coil && !below && !e.desc) return centredText(cx, y + 17, det, 6.6, accent, MONO);
  return kind === 'out'
    ? rightText(cx - 17, y + 9, det, 6.6, accent, MONO)
    : centredText(cx, y - 12, det, 6.6, accent, within(TEXT_W, MONO));
}

function texts(at: Place): string[] {
  const { cx, y, accent, xr } = at;
  return [
    tagText(at),
    ...description(at),
    detail(at),
    xr?.kind === 'contact' ? leftText(cx + 15, y + 12, String(xr.line), 8, accent, within(15, MONO)) : '',
  ];
}

/** `x0` is the left edge of the cell, `y` its line. */
export function symbol(e: LadderDevice, x0: number, y: number, style: SymbolStyle): string {
  const { closed = false, kind } = typeOf(e.type);
  const { ink, wireC, wireR = wireC } = style;
  const cx = x0 + CW / 2;
  const at: Place = { ...style, e, cx, y, closed, pen: (width, fill) => stroked(ink, width, fill) };
  const [left, right, shapes] = (SYMBOLS.get(e.type) ?? instruction)(at);
  return `<g>${[
    line(x0, y, cx - left, y, stroked(wireC, 1.4)),
    line(cx + right, y, x0 + CW, y, stroked(wireR, 1.4)),
    kind === 'out' && x0 + CW < XR && line(x0 + CW, y, XR, y, stroked(wireC, 1.4)),
    ...shapes,
    ...texts(at),
  ]
    .filter(Boolean)
    .join('')}</g>`;
}
