import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { clamp } from '../../../base/numbers';
import { slidTo } from '../../../ui/form';

export interface SliderRange {
  min: number;
  max: number;
  step: number;
}

/** A row of a dialog: a slider with its value beside it. It stops at round values and at both ends. */
export function sliderRow(
  label: string,
  { min, max, step }: SliderRange,
  value: number,
  shown: string,
  move: (value: number) => void,
) {
  const [from, to] = [step * Math.floor(min / step), step * Math.ceil(max / step)];
  return html`
  <label class="field"><span>${label}</span>
    <span class="driven">
      <input type="range" class="slider" aria-label=${label} min=${from} max=${to} step=${step}
        style=${`--at:${(100 * (value - from)) / (to - from || 1)}`} .value=${live(String(value))}
        @input=${(event: Event) => move(clamp(slidTo(event), min, max))}>
      <output>${shown}</output>
    </span>
  </label>`;
}
