// The drawing as SVG, at full size on white paper.
import { escapeXml } from '../../base/escape';
import { toDegrees } from '../../base/numbers';
import { unitMm } from '../../base/units';
import type { Vec2 } from '../../base/vec';
import { rgbText } from './colors';
import { type FlatPiece, flatten } from './flatten';
import { extents, sizeOf } from './strokes';
import { CAP_HEIGHT } from './text';
import type { Draft } from './types';

type Numbers = (value: number) => string;
/**
 * For angles and factors, which do not depend on the unit.
 */
const plain: Numbers = value => value.toFixed(3);

/** To a thousandth of a millimetre at least, whatever the unit. */
const lengthsIn = (unit: string): Numbers => {
  // Metres are 1000 mm, so log10 gives 3 and lengths get 6 digits; millimetres get 3. Inches give
  // 4.4, rounded up to 5.
  const digits = Math.max(3, Math.ceil(3 + Math.log10(unitMm(unit))));
  return value => value.toFixed(digits);
};

/**
 * `at` flips y and formats a point; `thin` is the width for pieces that have none of their own.
 */
function element(piece: FlatPiece, at: (p: Vec2) => string[], thin: number, n: Numbers): string {
  const ink = rgbText(piece.rgb);
  if (piece.t === 'fill') {
    // Every loop goes into one path, so the even-odd rule can cut inner loops out as holes.
    const data = piece.loops.map(loop => `M${loop.map(at).join(' L')} Z`).join(' ');
    return `<path d="${data}" fill="${ink}" fill-rule="evenodd"/>`;
  }
  if (piece.t === 'poly') {
    // Dashes shorter than the thin line are lengthened to it, or dots of length 0 could vanish.
    const dash = piece.dash
      ? ` stroke-dasharray="${piece.dash.map(d => n(Math.max(d, thin))).join(' ')}"`
      : '';
    const paint = `fill="${piece.fill ? ink : 'none'}" stroke="${ink}" stroke-width="${n(piece.w || thin)}"`;
    return `<polyline points="${piece.pts.map(at).join(' ')}" ${paint}${dash}/>`;
  }
  const { p, h, s, rot = 0, ha = 0, va = 0 } = piece;
  const anchor = ['start', 'middle', 'end'][ha];
  // Written after the rotation, the stretch acts along the baseline, not along the x axis of the
  // page.
  const stretch = piece.wf && piece.wf !== 1 ? ` scale(${plain(piece.wf)} 1)` : '';
  // `va` 0 and 1 both sit on the baseline, 2 is centred and 3 hangs from the point.
  const baseline = ['alphabetic', 'alphabetic', 'central', 'hanging'][va];
  // The angle is negated because y points down in SVG.
  return (
    `<text transform="translate(${at(p).join(' ')}) rotate(${plain(-toDegrees(rot))})${stretch}" font-family="Arial, sans-serif" ` +
    `font-size="${n(h / CAP_HEIGHT)}" fill="${ink}" text-anchor="${anchor}" dominant-baseline="${baseline}">${escapeXml(s)}</text>`
  );
}

export function svg(D: Draft): string {
  const box = extents(D);
  // Two per cent of the longer side plus one unit; the added unit leaves room even when the
  // drawing is a single point. For a side of 100 the pad is 3, so the picture is 106 long.
  const pad = 0.02 * Math.max(...sizeOf(box)) + 1;
  const size = sizeOf(box).map(length => length + 2 * pad);
  // The physical size is in millimetres while the `viewBox` stays in drawing units; together they
  // give full size. A length of 106 in metres becomes 106000.00mm.
  const [width, height] = size.map(length => `${(length * unitMm(D.units)).toFixed(2)}mm`);
  const n = lengthsIn(D.units);
  // Turns y over: the top of the box lands at `pad` and the bottom at its height plus `pad`.
  const at = ([x, y]: Vec2) => [n(x - box[0] + pad), n(box[3] + pad - y)];
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size.map(n).join(' ')}" width="${width}" height="${height}">`,
    '<rect width="100%" height="100%" fill="#fff"/>',
    ...flatten(D).map(piece => element(piece, at, Math.max(...size) / 1500, n)),
    '</svg>',
  ].join('\n');
}
