// The panel that says what the colours mean, and what the figures cannot be trusted for.
import { html, render } from 'lit-html';
import { fitTree } from '../../../app/browser/scroll';
import { A } from '../../../app/state';
import { inSteps } from '../../../base/numbers';
import { type ColourScale, fmtNum, rainbow, type ShownField } from '../../../engine/fem/study/fields';
import { grouped } from '../../../engine/fem/study/prepare';
import type { StudyResults } from '../../../engine/fem/study/types';
import { largest, smallest } from '../../../engine/fem/solver/vectors';
import { micon } from '../../../ui/icon';

export const legendPanel = (): HTMLElement | null => document.getElementById('simLegend');

export const withUnit = (value: number, unit: string): string => `${fmtNum(value)} ${unit}`.trim();

export function simLegend(
  { title, unit, reversed, v }: ShownField,
  { min, max }: ColourScale,
  r: StudyResults,
): void {
  const panel =
    legendPanel() ??
    Object.assign(document.createElement('aside'), { id: 'simLegend', className: 'simlegend below-tree' });
  A.viewer.container.append(panel);
  const shades = inSteps(4).map(t => (reversed ? t : 1 - t));
  const stops = shades.map(t => `rgb(${rainbow(t).map(channel => 255 * channel)})`);
  const extreme = reversed ? `Min: ${fmtNum(smallest(v))}` : `Max: ${withUnit(largest(v), unit)}`;
  render(
    html`<h3>${title}${unit && ` (${unit})`}</h3>
      <div class="scale">
        <i style=${`background:linear-gradient(${stops})`}></i>
        <ol>${inSteps(8).map(t => html`<li>${fmtNum(max - (max - min) * t)}</li>`)}</ol>
      </div>
      <footer>${extreme} · ${grouped(r.mesh.nel)} ${r.fill ? 'cells' : 'elements'} · ${r.mat.name}</footer>
      ${r.warnings?.map(text => html`<p>${micon('warn', 14)}<span>${text}</span></p>`)}`,
    panel,
  );
  fitTree();
}
