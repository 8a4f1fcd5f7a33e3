// A sheet as SVG in millimetres. This text also enters the page, so nothing goes in unescaped.
import { escapeMarkup } from '../../../base/escape';
import type { Vec2 } from '../../../base/vec';
import { isPicture } from '../check';
import { sheetPrimitives } from '../compose';
import type { Sheet } from '../sheet';
import type { SheetPrimitive, Stroke } from '../types';

type Attributes = Record<string, unknown>;

const attributes = (all: Attributes) =>
  Object.entries(all)
    .map(([name, value]) => (value === undefined ? '' : ` ${name}="${escapeMarkup(value)}"`))
    .join('');
const tag = (name: string, all: Attributes) => `<${name}${attributes(all)}/>`;
const mm = (value: number) => Number(value).toFixed(3);
const pointsOf = (pts: Vec2[], height: number) => pts.map(([x, y]) => `${mm(x)},${mm(height - y)}`).join(' ');

const stroke = ({ color, w, dash }: Stroke) => ({
  fill: 'none',
  stroke: color,
  'stroke-width': w,
  'stroke-dasharray': dash?.join(' '),
});
const lineLook = (line: Stroke) => ({
  ...stroke(line),
  'stroke-linecap': 'round',
  'stroke-linejoin': 'round',
  'data-layer': line.layer,
});

/** XML has no way to write them. */
const withoutControls = (text: string) => text.replace(/\p{Cc}/gu, ' ');

function element(prim: SheetPrimitive, height: number): string {
  switch (prim.t) {
    case 'line':
      return tag('polyline', { points: pointsOf(prim.pts, height), ...lineLook(prim) });
    case 'circle':
      return tag('circle', { cx: mm(prim.c[0]), cy: mm(height - prim.c[1]), r: mm(prim.r), ...stroke(prim) });
    case 'tri':
      return tag('polygon', { points: pointsOf(prim.pts, height), fill: prim.fill });
    case 'image': {
      const place = { x: mm(prim.x), y: mm(height - prim.y - prim.h), width: mm(prim.w), height: mm(prim.h) };
      return isPicture(prim.src)
        ? tag('image', { href: prim.src, ...place, preserveAspectRatio: 'none' })
        : '';
    }
    case 'text': {
      const [x, y] = [mm(prim.x), mm(height - prim.y)];
      const look = attributes({
        x,
        y,
        'font-size': prim.size,
        'font-family': 'Helvetica, Arial, sans-serif',
        'font-weight': prim.bold ? 'bold' : undefined,
        fill: prim.color,
        'text-anchor': prim.anchor,
        transform: `rotate(${-prim.rot || 0} ${x} ${y})`,
        'xml:space': prim.s.includes('  ') ? 'preserve' : undefined,
      });
      return `<text${look}>${escapeMarkup(withoutControls(prim.s))}</text>`;
    }
  }
}

/** For the screen: lines of one look are a single path, which the browser moves many times as fast. */
export function screenMarkup(prims: SheetPrimitive[], height: number): string {
  const parts: string[] = [];
  let path = '';
  for (const [i, prim] of prims.entries()) {
    if (prim.t !== 'line') {
      parts.push(element(prim, height));
      continue;
    }
    path += `M${pointsOf(prim.pts, height)}`;
    const next = prims[i + 1];
    if (next?.t === 'line' && next.color === prim.color && next.w === prim.w && next.dash === prim.dash)
      continue;
    parts.push(tag('path', { d: path, ...lineLook(prim) }));
    path = '';
  }
  return parts.join('');
}

export function sheetSVG(sheet: Sheet): string {
  const { w, h } = sheet.d.sheet;
  const frame = {
    xmlns: 'http://www.w3.org/2000/svg',
    viewBox: `0 0 ${w} ${h}`,
    width: `${w}mm`,
    height: `${h}mm`,
  };
  const content = sheetPrimitives(sheet).map(prim => element(prim, h));
  return `<svg${attributes(frame)}>${tag('rect', { width: w, height: h, fill: '#fff' })}${content.join('')}</svg>`;
}
