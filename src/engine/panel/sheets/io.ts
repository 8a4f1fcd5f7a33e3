// The controller's modules with the device that is wired to each point.
import { groupBy } from '../../../base/maps';
import {
  type ControlProject,
  IO_SCHEMES,
  type IoPoint,
  type IoSheet,
  ioList,
  ioSchemeOf,
} from '../../controls';
import { symbol } from '../../controls/drawing';
import { BOLD, END, MIDDLE, sizeWithin, text } from '../lettering';
import { circle, line, rect, stroked } from '../../../base/svg';
import { framed, heading, type Inks, inksOf, SHEET_W } from './frame';

export interface IoModule {
  name: string;
  dir: IoPoint['dir'];
  pts: IoPoint[];
}

const [PITCH, BOX_X, BOX_W] = [44, 430, 120];
const [LEFT_RAIL, RIGHT_RAIL] = [60, SHEET_W - 50];
const MONO = { 'font-family': "'DejaVu Sans Mono', monospace" };

export function ioModules(project: ControlProject): IoModule[] {
  const moduleOf = ({ addr, dir }: IoPoint) => addr.replace(/[./]?\d+$/, '').replace(/\.Data$/i, '') || dir;
  // "i:1/2" is a point of the same module as "I:1/3"; the first one names it.
  return [...groupBy(ioList(project), point => moduleOf(point).toUpperCase()).values()].map(pts => ({
    name: moduleOf(pts[0]),
    dir: pts[0].dir,
    pts,
  }));
}

const roomFor = ({ pts }: IoModule) => PITCH * pts.length + 70;

export const ioHeight = (project: ControlProject): number =>
  Math.max(
    560,
    ioModules(project).reduce((sum, module) => sum + roomFor(module), 200),
  );

function input({ addr, desc, device }: IoPoint, y: number, inks: Inks): string[] {
  const wire = stroked(inks.wire, 1.4);
  return [
    line(LEFT_RAIL, y, 170, y, wire),
    symbol({ ...device, desc: '', addr: '' }, 170, y, { ...inks, wireC: inks.wire }),
    line(234, y, BOX_X, y, wire),
    circle(BOX_X, y, 3, stroked(inks.ink, 1.2, inks.paper)),
    text(BOX_X + 8, y + 3, addr, 9, inks.accent, MONO),
    text(244, y - 5, desc, sizeWithin(BOX_X - 250, desc, 9), inks.soft),
  ];
}

function output({ addr, desc, tag, device: load }: IoPoint, y: number, inks: Inks): string[] {
  const [x, wire, isLight] = [BOX_X + BOX_W, stroked(inks.wire, 1.4), load.type === 'light'];
  return [
    line(x, y, RIGHT_RAIL, y, wire),
    circle(x, y, 3, stroked(inks.ink, 1.2, inks.paper)),
    text(x - 8, y + 3, addr, 9, inks.accent, MONO, END),
    circle(634, y, 10, stroked(inks.ink, 1.5, inks.paper)),
    text(634, y + 2.6, isLight ? load.color || 'R' : tag.slice(0, 4), isLight ? 9 : 7, inks.ink, MIDDLE),
    text(634, y - 14, tag, 9, inks.ink, BOLD, MIDDLE),
    // Under the wire and from the box on: above it, the tag leaves room for ten letters only.
    text(x + 8, y + 20, desc, sizeWithin(RIGHT_RAIL - x - 12, desc, 9), inks.soft),
  ];
}

function moduleBox(project: ControlProject, { name, dir, pts }: IoModule, top: number, inks: Inks): string[] {
  const [height, middle] = [PITCH * pts.length + 30, BOX_X + BOX_W / 2];
  const [x, rail] = dir === 'IN' ? [LEFT_RAIL, project.railL] : [RIGHT_RAIL, project.railR];
  return [
    rect([BOX_X, top, BOX_W, height], stroked(inks.ink, 1.4)),
    text(middle, top + 16, name, 11, inks.ink, BOLD, MIDDLE),
    text(middle, top + 27, dir === 'IN' ? 'INPUT MODULE' : 'OUTPUT MODULE', 8, inks.soft, MIDDLE),
    line(x, top + 30, x, top + height, stroked(inks.wire, 2.2)),
    text(x, top + 24, rail, 11, inks.ink, BOLD, MIDDLE),
  ];
}

export function ioSVG(project: ControlProject, sheet: IoSheet, print = false): string {
  const inks = inksOf(print);
  const scheme = IO_SCHEMES[ioSchemeOf(project)];
  const parts: string[] = [];
  let top = 90;
  for (const module of ioModules(project)) {
    parts.push(...moduleBox(project, module, top, inks));
    module.pts.forEach((point, i) => {
      const y = top + 50 + PITCH * i;
      if (module.dir === 'OUT') parts.push(...output(point, y, inks));
      else parts.push(...input(point, y, inks));
    });
    top += roomFor(module);
  }
  if (!parts.length)
    parts.push(
      text(
        SHEET_W / 2,
        250,
        'No I/O addresses yet — use I/O Addresses → Auto-assign first.',
        13,
        inks.soft,
        MIDDLE,
      ),
    );
  const title = heading(sheet, `${scheme.name} — drawn from the I/O addresses`, inks);
  return framed(project, sheet, ioHeight(project), inks, title, parts);
}
