// How wide texts are, where their lines break, and the boxes that they fill.
import type { Vec2 } from '../../base/vec';
import { perp } from '../../base/vec2';
import { along, heading } from './curves';
import type { MText, Text } from './types';

/** The height of capitals as a share of the font size. */
export const CAP_HEIGHT = 0.716;
/** From baseline to baseline, in heights of capitals. */
export const LINE_PITCH = 1.5;

let measurer = (s: string, h: number) => 0.62 * h * s.length;
let wrapped = new WeakMap<MText, string[]>();

export function setTextMeasurer(measure: typeof measurer): void {
  measurer = measure;
  wrapped = new WeakMap();
}
export const textWidth = (s: string, h: number): number => measurer(s, h);

function wrap(paragraph: string, h: number, width: number): string[] {
  if (textWidth(paragraph, h) <= width) return [paragraph];
  const lines: string[] = [];
  let current = '';
  for (const word of paragraph.split(' ')) {
    const longer = current ? `${current} ${word}` : word;
    const breaks = current && textWidth(longer, h) > width;
    if (breaks) lines.push(current);
    current = breaks ? word : longer;
  }
  return [...lines, current];
}

function mtextLines(e: MText): string[] {
  const { s, h, w = 0 } = e;
  if (!(w > 0)) return s.split('\n');
  if (!wrapped.has(e))
    wrapped.set(
      e,
      s.split('\n').flatMap(paragraph => wrap(paragraph, h, w)),
    );
  return wrapped.get(e)!;
}

export const columnOf = (e: MText): number => ((e.at || 1) - 1) % 3;
export const rowOf = (e: MText): number => Math.floor(((e.at || 1) - 1) / 3);
/** From a text's point up to its baseline. */
export const baselineRise = ({ va, h }: Text): number => (va === 3 ? -h : va === 2 ? -h / 2 : 0);

const boxWidth = (e: MText) => mtextLines(e).reduce((w, s) => Math.max(w, textWidth(s, e.h)), e.w ?? 0);

/** Four corners, from the left end of a text's baseline or the top left of a multi-line text. */
export function textBox(e: Text | MText): Vec2[] {
  const u = heading(e.rot ?? 0);
  const box = (left: number, rise: number, width: number, height: number) => {
    const o = along(along(e.p, u, -left), perp(u), rise);
    const end = along(o, u, width);
    return [o, end, along(end, perp(u), height), along(o, perp(u), height)];
  };
  if (e.t === 'text') {
    const width = textWidth(e.s, e.h) * (e.wf || 1);
    return box(((e.ha ?? 0) * width) / 2, baselineRise(e), width, e.h);
  }
  const [width, height] = [boxWidth(e), (mtextLines(e).length * LINE_PITCH - 0.5) * e.h];
  return box((columnOf(e) * width) / 2, (rowOf(e) * height) / 2, width, -height);
}

/** One text for each line, aligned in the box at `column`. */
export function mtextRows(e: MText, column = columnOf(e)): Text[] {
  const { h, rot = 0 } = e;
  const u = heading(rot);
  const top = along(textBox(e)[0], u, (column * boxWidth(e)) / 2);
  return mtextLines(e).map((s, i) => {
    return { t: 'text', p: along(top, perp(u), -(i * LINE_PITCH + 1) * h), h, s, rot, ha: column, va: 0 };
  });
}
