import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { slidTo } from '../../../ui/form';

export interface SliderRange {
  min: number;
  max: number;
  step: number;
}

/** A row of a dialog: a slider with its value beside it. */
export const sliderRow = (
  label: string,
  { min, max, step }: SliderRange,
  value: number,
  shown: string,
  move: (value: number) => void,
) => html`
  <label class="field"><span>${label}</span>
    <span class="driven">
      <input type="range" class="slider" aria-label=${label} min=${min} max=${max} step=${step}
        style=${`--at:${(100 * (value - min)) / (max - min || 1)}`} .value=${live(String(value))}
        @input=${(event: Event) => move(slidTo(event))}>
      <output>${shown}</output>
    </span>
  </label>`;
