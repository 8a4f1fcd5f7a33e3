// The table of outcomes, over the view while a generative study is explored.
import { html, render } from 'lit-html';
import { table } from '../../../ui/table';
import { A } from '../../../app/state';
import type { StudyResults } from '../../../engine/fem/study/types';
import {
  type GenerativeOutcome,
  type GenerativeSettings,
  genSorted,
  METHODS,
} from '../../../engine/generative';
import { micon } from '../../../ui/icon';
import { drawScene, showSetup } from '../view';
import { genExport, massText } from './outcomes';

const panel = Object.assign(document.createElement('aside'), { id: 'genPanel', className: 'float genpanel' });
const COLUMNS = ['Method', 'Material', 'Mass', 'Safety factor', 'Stress MPa', 'Bends mm'];

/** The results whose panel was closed; their shape stays. */
let closed: StudyResults | null = null;
export const reopenPanel = (): void => void (closed = null);

function outcomeRow(
  results: StudyResults,
  { id, method, material, mass, sf, meets, stress, disp }: GenerativeOutcome,
) {
  const select = () => {
    results.sel = id;
    drawScene();
  };
  const bends = disp < 0.01 ? disp.toExponential(1) : disp.toFixed(3);
  const cells = [
    METHODS[method],
    material,
    massText(mass),
    `${sf.toFixed(2)}${meets ? '' : ' ✗'}`,
    stress.toFixed(1),
    bends,
  ];
  return html`<tr aria-selected=${id === results.sel} aria-invalid=${!meets} @click=${select}>
    ${cells.map(cell => html`<td>${cell}</td>`)}
  </tr>`;
}

export function drawPanel(
  shown: { results: StudyResults; gen: GenerativeSettings } | null | undefined,
): void {
  if (!shown) closed = null;
  if (!shown || shown.results === closed) return void panel.remove();
  const { results, gen } = shown;
  const outcomes = genSorted(results.outcomes!);
  const goal =
    gen.objective === 'stiff'
      ? `keep ${gen.massPct} % of the space, as stiff as possible`
      : `lightest shape with safety factor ${gen.sf} or more`;
  const close = () => {
    closed = results;
    panel.remove();
  };
  render(
    html`<header class="dhead">
        <span class="caps">OUTCOMES</span><span class="dim grow">${goal}</span>
        <button class="ibtn" title="Close" @click=${close}>${micon('close', 12)}</button>
      </header>
      <div class="dbody scroll">
        ${table(
          COLUMNS,
          outcomes.map(outcome => outcomeRow(results, outcome)),
          'No outcome reached a usable shape — add supports or lower the safety factor',
        )}
        <p class="dim">
          ${outcomes.every(({ meets }) => meets) ? '' : '✗ = does not reach the safety factor goal even at the heaviest shape tried. '}
          Stress is what 99.5 % of the material stays under (the sharp corners of the cube mesh read high). Click a row to see its shape.
        </p>
        ${results.warnings?.map(text => html`<p class="warning">${text}</p>`)}
      </div>
      <footer class="dfoot">
        <button class="btn" @click=${showSetup}>Back to Define</button>
        <button class="btn primary" @click=${genExport}>Create Body</button>
      </footer>`,
    panel,
  );
  if (!panel.isConnected) A.viewer.container.append(panel);
}
