// The trend chart's panel, and the tags that are charted.
import { html, render } from 'lit-html';
import {
  CHART_HEIGHT,
  chartColour,
  MOST_CHARTED,
  trendSVG,
} from '../../../engine/controls/drawing/trend-chart';
import { readingOf } from '../../../engine/controls/session';
import { ui } from '../core';

/**
 * Turning the fixed text back into a number drops trailing zeros: 2.5 to three decimals stays 2.5,
 * not 2.500. What is not a number gives NaN.
 */
export const upTo = (decimals: number, value: unknown): number => Number(Number(value).toFixed(decimals));

export function toggleTrend(on = !ui.trendOn): void {
  ui.trendOn = on;
  ui.redraw();
}

/**
 * Adds the reference or takes it away. A full chart drops its oldest entry, since the slice keeps
 * the end of the list.
 */
export function toggleTrendTag(ref: string): void {
  const { proj } = ui;
  const { trend = [] } = proj;
  ui.snap();
  // A new array is assigned and the old one left alone, because the last line still asks the old
  // list whether the tag was there: adding opens the chart, removing leaves it open or closed.
  if (trend.includes(ref)) proj.trend = trend.filter(other => other !== ref);
  else proj.trend = [...trend, ref].slice(-MOST_CHARTED);
  toggleTrend(ui.trendOn || !trend.includes(ref));
}

/**
 * The colour goes by position, so removing an entry shifts the colours of those after it.
 */
const legendEntry = (ref: string, i: number) => html`
  <span>
    <i style="background:${chartColour(i)}"></i>${ref}${ui.sim ? html`<b>${upTo(2, readingOf(ui.sim.st, ref))}</b>` : ''}
    <button class="ibtn" title="Remove from the chart" @click=${() => toggleTrendTag(ref)}>×</button>
  </span>`;

export function renderTrend(): void {
  const [panel, { sim, trendOn }, { trend = [] }] = [ui.panel('ctTrend'), ui, ui.proj];
  // Has to come before the width is measured, as a panel that is not displayed has a clientWidth
  // of 0.
  panel.toggleAttribute('hidden', !trendOn);
  if (!trendOn) return;
  if (!trend.length) {
    render(
      html`<p class="dim">Trend chart: tick the ∿ next to a tag in the Tag Window to chart it.</p>`,
      panel,
    );
    return;
  }
  // Leaves 16 pixels of the panel free but never goes below 300: a panel of 500 gives 484, one of
  // 200 gives 300.
  const width = Math.max(300, panel.clientWidth - 16);
  render(
    html`
      <header>${trend.map(legendEntry)}${sim ? '' : html`<span class="faint">Press Run to record</span>`}</header>
      <svg width=${width} height=${CHART_HEIGHT} .innerHTML=${trendSVG(trend, sim?.hist ?? new Map(), sim?.st.ms ?? 0, width)}></svg>`,
    panel,
  );
}
