// The back panel with its rails, ducts and parts, and beside it the door, to scale.
import { clamp } from '../../../base/numbers';
import { escapeMarkup } from '../../../base/escape';
import { type Attributes, element } from '../../../base/svg';
import type { ControlProject, LayoutSheet } from '../../controls';
import { LIGHTS } from '../../controls/drawing';
import {
  type BackplateLayout,
  DUCT,
  GAP,
  inches,
  piledParts,
  piledText,
  type PlacedPart,
  RIM,
} from '../build/layout';
import { FP, type PartKind } from '../build/parts';
import { BOLD, END, MIDDLE, sizeWithin, text } from '../lettering';
import { circle, group, line, rect, stroked } from '../../../base/svg';
import { doorParts } from '../wiring/devices';
import { framed, heading, type Inks, inksOf, onPaper, RED, SELECTED, SHEET_W } from './frame';

export const LAYOUT_H = 620;
/** The enclosure's corner on the sheet. */
const [X0, Y0] = [40, 80];
/** Millimetres between enclosure and door. */
const BETWEEN = 60;

const [ORANGE, BLUE, GREEN, GREY] = ['#d9791a', '#2f6fd0', '#1f9d4d', '#6b7480'];
// biome-ignore format: a table
const KIND_COLOURS: Partial<Record<PartKind, string>> = {
  disc: '#8a4fd0', fuse3: ORANGE, cb3: ORANGE, fuse1: ORANGE, cont: BLUE, cr: BLUE, tr: BLUE, ol: RED,
  vfd: GREEN, plc: GREEN, tb: '#b8860b',
};

/** Sheet units to a millimetre. Rows that run out of the enclosure still stay on the paper. */
const scaleOf = ({ enclosure: [w, h], needH }: BackplateLayout) =>
  Math.min((SHEET_W - 80) / (2 * w + BETWEEN), (LAYOUT_H - 170) / Math.max(h, needH));

/** A point of the sheet, in millimetres on the back panel. */
export function onBackPanel(
  layout: BackplateLayout,
  { x, y }: { x: number; y: number },
): [x: number, y: number] {
  const k = scaleOf(layout);
  return [(x - X0) / k - RIM, (y - Y0) / k - RIM];
}

interface Drawing {
  layout: BackplateLayout;
  k: number;
  inks: Inks;
  print: boolean;
}

const toSheet = ({ k }: Drawing, x: number, y: number) => [X0 + (RIM + x) * k, Y0 + (RIM + y) * k] as const;
const block = (d: Drawing, x: number, y: number, w: number, h: number, look: Attributes) =>
  rect([...toSheet(d, x, y), w * d.k, h * d.k], look);

function outline({ layout, k, inks }: Drawing, x: number, title: string): string {
  const [w, h] = layout.enclosure.map(mm => mm * k);
  return (
    rect([x, Y0, w, h, 4], stroked(inks.ink, 2)) + text(x + w / 2, Y0 - 8, title, 9, inks.soft, BOLD, MIDDLE)
  );
}

function backPanel(d: Drawing): string[] {
  const { W, H, rows } = d.layout;
  const [plate, duct, rail] = (
    d.print ? ['#f8f8f8', '#ddd', '#eaeaea'] : ['#f4f6f9', '#c9ced6', '#dfe3e9']
  ).map(fill => ({ fill }));
  return [
    outline(d, X0, 'BACK PANEL'),
    block(d, 0, 0, W, H, { ...stroked(d.inks.soft, 0.6), ...plate }),
    block(d, 0, 0, DUCT, H, duct),
    block(d, W - DUCT, 0, DUCT, H, duct),
    ...rows.flatMap(({ y, h }) => [
      block(d, DUCT, y - DUCT - GAP, W - 2 * DUCT, DUCT, duct),
      block(d, DUCT + 4, y + h / 2 - 17.5, W - 2 * DUCT - 8, 35, rail),
    ]),
  ];
}

function strip(d: Drawing, part: PlacedPart, colour: string): string[] {
  const [x, y] = toSheet(d, part.x, part.y);
  const [pitch] = FP.tb;
  const n = Math.round(part.w / pitch);
  const marks = [text(x, y - 2.5, `${part.tag} · ${part.label}`, 6.5, d.inks.ink, BOLD)];
  for (let i = 1; i < n; i += Math.max(1, Math.round(n / 40)))
    marks.push(line(x + i * pitch * d.k, y, x + i * pitch * d.k, y + part.h * d.k, stroked(colour, 0.4)));
  return marks;
}

function names(d: Drawing, { x, y, w, h, tag, label }: PlacedPart): string[] {
  const [cx, cy] = toSheet(d, x + w / 2, y + h / 2);
  const size = clamp((d.k * w) / 4, 5.5, 8);
  // Words that would run over the neighbours are turned along the part.
  if (Math.max(tag.length * size * 0.62, Math.min(10, label.length) * 2.7) > w * d.k - 1) {
    const turned = { transform: `rotate(-90 ${cx} ${cy})` };
    const both = w * d.k >= 12;
    const [words, room] = [label.slice(0, 10), h * d.k - 3];
    return [
      text(cx, cy + (both ? -1 : 2), tag, size, d.inks.ink, BOLD, MIDDLE, turned),
      both ? text(cx, cy + 4.4, words, sizeWithin(room, words, 5.5), d.inks.soft, MIDDLE, turned) : '',
    ];
  }
  return [
    text(cx, cy, tag, size, d.inks.ink, BOLD, MIDDLE),
    text(cx, cy + 8, label.slice(0, 10), 5.5, d.inks.soft, MIDDLE),
  ];
}

function mounted(d: Drawing, part: PlacedPart, dragged: boolean): string {
  const colour = d.print ? d.inks.ink : dragged ? SELECTED : (KIND_COLOURS[part.kind] ?? GREY);
  return group(
    { 'data-part': part.key, cursor: d.print ? undefined : 'move' },
    block(d, part.x, part.y, part.w, part.h, {
      ...stroked(colour, dragged ? 2.2 : 1.1, d.inks.paper),
      rx: 1,
    }),
    part.kind === 'tb' ? strip(d, part, colour) : names(d, part),
  );
}

type DoorDevice = ReturnType<typeof doorParts>[number];

function operatorColour({ type, color }: DoorDevice): string {
  if (type === 'light') return LIGHTS.get(color) ?? LIGHTS.get('R')!;
  return type.startsWith('ss') ? '#9aa3ae' : LIGHTS.get(type === 'pbno' ? 'G' : 'R')!;
}

function operator({ k, inks, print }: Drawing, device: DoorDevice, x: number, y: number): string {
  const { type, tag, desc } = device;
  const face = (fill: string) => stroked(inks.ink, 0.8, print ? inks.paper : fill);
  const words = desc || tag;
  const legend = words.slice(0, 10);
  // Small enough not to reach the next plate.
  const size = Math.min(clamp((60 * k) / 7, 4.8, 8), (80 * k) / (0.7 * legend.length));
  const plate = Math.max(44 * k, 0.7 * size * legend.length);
  return group(
    {},
    words === legend ? '' : element('title', {}, escapeMarkup(words)),
    type === 'estop' ? circle(x, y, 24 * k, face('#f5d020')) : '',
    rect([x - plate / 2, y - 30 * k, plate, 14 * k], stroked(inks.soft, 0.4, inks.paper)),
    text(x, y - 23 * k + size * 0.35, legend, size, inks.ink, MIDDLE),
    circle(x, y, 15 * k, face(operatorColour(device))),
    type.startsWith('ss') ? rect([x - 3 * k, y - 12 * k, 6 * k, 24 * k], { fill: inks.ink }) : '',
    text(x, y + (type === 'estop' ? 24 : 15) * k + 7, tag, 6, inks.soft, MIDDLE),
  );
}

function door(d: Drawing, devices: DoorDevice[]): string[] {
  const [width, height] = d.layout.enclosure;
  const left = X0 + (width + BETWEEN) * d.k;
  const middle = left + (width * d.k) / 2;
  const across = Math.max(1, Math.floor((width - 100) / 85));
  const centreOf = (row: number) => 0.28 * height + 95 * row;
  // The guard ring of an emergency stop reaches 24 mm below its centre.
  const shown = devices.filter((_, i) => centreOf(Math.floor(i / across)) + 24 <= height);
  const operators = shown.map((device, i) => {
    const row = Math.floor(i / across);
    const inRow = Math.min(across, devices.length - row * across);
    const x = middle + ((i % across) - (inRow - 1) / 2) * 85 * d.k;
    return operator(d, device, x, Y0 + centreOf(row) * d.k);
  });
  const none = 'No door devices (pushbuttons, selectors, lights) yet';
  if (!devices.length) operators.push(text(middle, Y0 + (height * d.k) / 2, none, 9, d.inks.soft, MIDDLE));
  if (shown.length < devices.length) {
    const full = `The door has room for ${shown.length} of ${devices.length} devices. Pick a bigger enclosure.`;
    operators.push(
      text(middle, Y0 + height * d.k + 15, full, sizeWithin(width * d.k, full, 10, true), RED, BOLD, MIDDLE),
    );
  }
  return [outline(d, left, 'DOOR (outside view)'), ...operators];
}

function dimensions({ layout, k, inks }: Drawing): string[] {
  const [w, h] = layout.enclosure;
  const words = (mm: number) => `${Math.round(mm)} mm (${inches(mm)}")`;
  const [x, y] = [X0 - 8, Y0 + (h * k) / 2];
  return [
    text(X0 + (w * k) / 2, Y0 + h * k + 15, words(w), 9, inks.soft, MIDDLE),
    text(x, y, words(h), 9, inks.soft, MIDDLE, { transform: `rotate(-90 ${x} ${y})` }),
  ];
}

/** `dragged` is one of the layout's parts. */
export function layoutSVG(
  project: ControlProject,
  sheet: LayoutSheet,
  layout: BackplateLayout,
  print = false,
  dragged?: PlacedPart,
): string {
  const d: Drawing = { layout, k: scaleOf(layout), inks: inksOf(print), print };
  const picked = (sheet.enc || 'auto') === 'auto' ? ' — picked to fit' : '';
  const size = layout.enclosure.map(Math.round).join('×');
  const tooSmall = `Doesn't fit: needs about ${Math.round(layout.needH)} mm of back panel height. Pick a bigger enclosure.`;
  const piled = piledParts(layout);
  const words = piledText(piled);
  return framed(
    project,
    sheet,
    LAYOUT_H,
    d.inks,
    heading(
      sheet,
      `Enclosure ${layout.key} in (${size} mm)${picked} · scale ≈ 1:${Math.round(1 / (d.k * onPaper(LAYOUT_H)))} on paper`,
      d.inks,
    ),
    layout.fits ? '' : text(20, 62, tooSmall, 10, RED, BOLD),
    piled.length
      ? text(SHEET_W - 20, 62, words, sizeWithin(SHEET_W / 2, words, 10, true), RED, BOLD, END)
      : '',
    backPanel(d),
    layout.parts.map(part => mounted(d, part, part === dragged)),
    door(d, doorParts(project)),
    dimensions(d),
  );
}
