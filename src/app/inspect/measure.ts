// The readout of the Measure dialog.
import { html, nothing } from 'lit-html';
import { clamp, toDegrees } from '../../base/numbers';
import { dot, len, m4Dir, m4Pt, norm, sub, type Vec3 } from '../../base/vec';
import { unitMm } from '../../base/units';
import { area, attempt } from '../../engine/kernel/occt';
import type { Caption } from '../commands/types';
import { displayedBody } from '../display/displayed-body';
import type { SelectionItem } from '../selection/types';

type PointItem = Extract<SelectionItem, { kind: 'point' }>;

export interface MeasureValues {
  filter: string;
  picks: PointItem[];
  /** An example: "0.123" is three decimals. */
  precision: string;
  units: 'none' | 'in' | 'cm' | 'ft';
  snaps: boolean;
}

const angleBetween = (a: Vec3, b: Vec3): number => toDegrees(Math.acos(clamp(dot(norm(a), norm(b)), -1, 1)));

/** A driven part is measured where it is shown. */
function asSeen(item: PointItem): PointItem {
  const away = displayedBody(item.body)?.away;
  if (!away) return item;
  return { ...item, point: m4Pt(away, item.point), normal: item.normal && m4Dir(away, item.normal) };
}

export function measureText({ picks, precision, units }: MeasureValues): Caption {
  const decimals = Math.max(1, (precision || '0.123').length - 2);
  const shown = (value: number) => (Math.round(value * 10 ** decimals) / 10 ** decimals).toFixed(decimals);
  if (!picks.length) return 'Click a point, then another point.';
  const seen = picks.map(asSeen);
  if (seen.length === 1) return onePick(seen[0], shown);

  const [last, middle, first] = seen.toReversed();
  const d = sub(last.point, middle.point);
  const row = (label: string, value: number, unit: string, more: unknown = nothing) =>
    html`<tr><td>${label}</td><td class="num"><b>${shown(value)}${unit}</b>${more}</td></tr>`;
  const secondary =
    units === 'none' ? nothing : html` <span class="dim">(${shown(len(d) / unitMm(units))} ${units})</span>`;
  const rows = [
    row('Distance', len(d), ' mm', secondary),
    ...d.map((part, i) => row(`${'XYZ'[i]} Distance`, part, ' mm')),
  ];
  if (middle.normal && last.normal && (middle.faceId !== last.faceId || middle.body !== last.body))
    rows.push(row('Angle between faces', angleBetween(middle.normal, last.normal), '°'));
  const back = first && sub(first.point, middle.point);
  if (back && len(back) > 1e-9 && len(d) > 1e-9)
    rows.push(row('Angle at the middle point', angleBetween(back, d), '°'));
  return html`<table class="table readout">${rows}</table>`;
}

function onePick({ body, faceId, point }: PointItem, shown: (value: number) => string): Caption {
  const displayed = displayedBody(body);
  if (!displayed) return '';
  const face = faceId != null && displayed.faces.get(faceId);
  const size = face ? attempt(() => area(face)) : undefined;
  return html`<div class="readout">
    ${size === undefined ? nothing : html`Area: <b>${shown(size)} mm²</b><br>`}Point: ${point.map(shown).join(', ')}
  </div>`;
}
