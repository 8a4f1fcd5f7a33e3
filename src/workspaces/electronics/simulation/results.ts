// A result on show: tables for the operating point, a plot with its probes for the other analyses.
import { html, nothing } from 'lit-html';
import { naturalOrder } from '../../../base/names';
import { row, table } from '../../../ui/table';
import { reading, shownNodes, stateOf, summaryOf } from '../../../engine/spice/readout';
import type { AcResult, OpResult, TranResult } from '../../../engine/spice/types';
import { seriesColour } from './plot';

export function tables(result: OpResult) {
  const nets = shownNodes(result)
    .sort(naturalOrder)
    .map(name => row([name, reading(result.v.get(name)!, 'V', 4)]));
  const parts = [...result.devices]
    .sort(([a], [b]) => naturalOrder(a, b))
    .map(([ref, report]) => {
      const power = Math.abs(report.p) > 1e-12 ? reading(Math.abs(report.p), 'W') : '';
      return row([ref, reading(report.v, 'V'), reading(report.i, 'A'), power, stateOf(report)]);
    });
  return html`
    <div class="tables">
      ${table(['Net', 'Voltage'], [row(['GND', '0 V']), ...nets])}
      ${table(['Part', 'Across it', 'Through it', 'Power', ''], parts)}
    </div>`;
}

/** The canvas is left for `drawPlot`. The curves' colours are made for a dark ground, in either theme. */
export function plot(result: TranResult | AcResult, probes: string[], choose: (probes: string[]) => void) {
  const nodes = shownNodes(result);
  const box = (node: string) => {
    const at = probes.indexOf(node);
    const toggle = () => choose(nodes.filter(other => probes.includes(other) !== (other === node)));
    return html`
      <label class="check" style=${at < 0 ? nothing : `color: ${seriesColour(at)}`}>
        <input type="checkbox" .checked=${at >= 0} @change=${toggle}>${node}
      </label>`;
  };
  return html`
    <div class="plot" data-theme="dark">
      <canvas></canvas>
      <div class="boxes probes">${nodes.map(box)}</div>
    </div>
    <p class="summary dim">${probes.map(node => summaryOf(result, node)).join('  ·  ')}</p>`;
}
