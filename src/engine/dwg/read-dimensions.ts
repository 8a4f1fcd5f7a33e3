// A dimension of a file: what it measures between, and how it is written.
import * as cad from '@node-projects/acad-ts';
import { isPoint } from '../../base/checks';
import type { Vec2 } from '../../base/vec';
import { add, crs, dist, dot, mid, mul, sub } from '../../base/vec2';
import { styleChanges } from '../draft/dim-style';
import { dimPrims, sectorOf } from '../draft/dimensions';
import { present } from '../draft/document';
import type { Dim, DimPoints, Draft, Insert } from '../draft/types';
import { lineLineInf } from '../sketchcore';
import type { FileEntity, ImportContext } from './cad-file';
import { mtextPlain } from './codes';
import { dimStyleIn, variablesIn, variablesOf } from './dimension-variables';
import { xyOf } from './read-hatch';

/** Between two lines: from where they cross, on the sides on which the arc lies. */
function betweenLines(e: cad.DimensionAngular2Line): DimPoints | undefined {
  const [a, b, d, loc] = [e.firstPoint, e.secondPoint, e.definitionPoint, e.dimensionArc].map(xyOf);
  const lines = [[a, b], [xyOf(e.angleVertex), d]] as [Vec2, Vec2][]; // biome-ignore format: pairs
  const c = lineLineInf(...lines[0], ...lines[1]);
  if (!c) return undefined;
  const [u, v] = lines.map(([from, to]) => sub(to, from));
  const arc = sub(loc, c);
  const onSide = ([from, to]: [Vec2, Vec2], along: Vec2, forward: boolean) => {
    const ends = [from, to].filter(p => dot(sub(p, c), along) > 0 === forward && dist(p, c) > 1e-9);
    return ends.sort((p, q) => dist(q, c) - dist(p, c))[0] ?? add(c, mul(along, forward ? 1 : -1));
  };
  const [p1, p2] = [
    onSide(lines[0], u, crs(arc, v) / crs(u, v) > 0),
    onSide(lines[1], v, crs(u, arc) / crs(u, v) > 0),
  ];
  return { k: 'ang', c, p1, p2, loc };
}

function dimPoints(e: cad.Dimension): DimPoints | undefined {
  const [at, label] = [xyOf(e.definitionPoint), xyOf(e.textMiddlePoint)];
  if (e instanceof cad.DimensionAligned) {
    const ends = { p1: xyOf(e.firstPoint), p2: xyOf(e.secondPoint), loc: at };
    return e instanceof cad.DimensionLinear
      ? { k: 'lin', ...ends, ang: e.rotation || 0 }
      : { k: 'ali', ...ends };
  }
  if (e instanceof cad.DimensionRadius) return { k: 'rad', c: at, p1: xyOf(e.angleVertex), loc: label };
  if (e instanceof cad.DimensionDiameter)
    return { k: 'dia', c: mid(at, xyOf(e.angleVertex)), p1: xyOf(e.angleVertex), loc: label };
  if (e instanceof cad.DimensionAngular3Pt)
    return { k: 'ang', c: xyOf(e.angleVertex), p1: xyOf(e.firstPoint), p2: xyOf(e.secondPoint), loc: at };
  if (e instanceof cad.DimensionOrdinate) {
    const ang = (e.isOrdinateTypeX ? 0 : Math.PI / 2) - (e.horizontalDirection || 0);
    return { k: 'ord', c: at, p1: xyOf(e.featureLocation), loc: xyOf(e.leaderEndpoint), ang };
  }
  return e instanceof cad.DimensionAngular2Line ? betweenLines(e) : undefined;
}

/** A single blank stands for no text at all. */
const ownText = ({ text }: cad.Dimension) =>
  !text || text === '<>' ? undefined : text.trim() ? mtextPlain(text) : ' ';

/** What stands in the picture that a dimension brought. */
const textIn = (picture: FileEntity[]): string =>
  picture
    .flatMap(e => (e instanceof cad.MText || e instanceof cad.TextEntity ? mtextPlain(e.value) : []))
    .join(' ')
    .trim();

/** Some programs put the arc point of a reflex angle on the wrong side; what they show is what counts. */
function onShownSide(dim: DimPoints, value: number, shown: string): DimPoints {
  const number = Number.parseFloat(/\d.*/.exec(shown)?.[0].replace(',', '.') ?? '');
  const near = (angle: number) => Math.abs(number - angle) < 0.51;
  const reflex = dim.k === 'ang' && near(360 - value) && !near(value);
  return reflex ? { ...dim, loc: sub(mul(dim.c, 2), dim.loc) } : dim;
}

/**
 * The words around the number, "4x <> H7", where the picture has others than the style. A second unit would
 * grow old, so it is not among them.
 */
function shownWords(label: string, ours: string, before: string, after: string): string | undefined {
  const [lead, tail] = [label.slice(0, label.indexOf(ours)), label.slice(label.indexOf(ours) + ours.length)];
  const shown = before.replace(/^[Øø∅]/, '⌀');
  if ((shown === lead && after === tail) || /[[\]]/.test(before + after)) return undefined;
  // The usual sign comes by itself, unless there is a text in its place.
  return `${/^[⌀R]?$/.test(shown) ? '' : shown}<>${after}`;
}

/** What styles of some files do not tell: the decimals and their sign, and the words around the number. */
function asShown(dim: DimPoints, shown: string, D: Draft): DimPoints {
  const numberIn = (text: string, sign = '.') => Number.parseFloat(text.replace(sign, '.'));
  const { label, value } = dimPrims({ ...dim, txt: undefined }, D);
  const bare = dimPrims({ ...dim, txt: undefined, style: { ...dim.style, post: '<>', tol: null } }, D).label;
  const ours = /\d+(?:[.,]\d+)?/.exec(bare)?.[0] ?? '';
  const lfac = dim.k === 'ang' ? 1 : (dim.style?.lfac ?? D.dim.lfac ?? 1);
  const worded = dim.k !== 'ang' && !dim.txt && !(dim.style?.tol ?? D.dim.tol);
  for (const { 0: number, 1: sep, 2: decimals, index } of shown.matchAll(/\d+(?:([.,])(\d+))?/g)) {
    const places = decimals?.length ?? 0;
    if (Math.abs(numberIn(number, sep) - value * lfac) > 0.5001 / 10 ** places) continue;
    const same = numberIn(ours, ',') === numberIn(number, ',');
    const post = worded && shownWords(label, ours, shown.slice(0, index), shown.slice(index + number.length));
    const style = {
      ...dim.style,
      ...(post && { post }),
      ...(sep && { sep }),
      ...(!same && { [dim.k === 'ang' ? 'adec' : 'dec']: places }),
    };
    return sep || post || !same ? { ...dim, style } : dim;
  }
  return dim;
}

export function dimensionIn(
  e: cad.Dimension,
  { blocks, own, draft }: ImportContext,
): Dim | Insert | undefined {
  const name = e.block?.name ?? '';
  const picture = blocks.get(name);
  const pictured: Insert = { t: 'insert', name, p: [0, 0], sx: 1, sy: 1, rot: 0, isDim: true };
  const points = dimPoints(e);
  if (!points || !Object.values(points).filter(Array.isArray).every(isPoint(2)))
    return picture ? pictured : undefined;
  const variables = { ...variablesIn(e.style), ...variablesOf(e.getStyleOverrideMap() ?? []) };
  const style = styleChanges(dimStyleIn(variables), draft.dim);
  const dim: DimPoints = present({ ...points, txt: ownText(e), style });
  if (!picture) return { t: 'dim', ...dim };
  const [{ label, value }, shown] = [dimPrims(dim, draft), textIn(picture)];
  if (shown !== label.trim())
    return { ...pictured, dim: asShown(onShownSide(dim, value, shown), shown, draft) };
  // A picture from elsewhere stays one when we have saved it.
  const byOurRules = dim.k !== 'ang' || sectorOf(dim).first === dim.p1;
  return own && byOurRules ? { t: 'dim', ...dim } : { ...pictured, dim };
}
