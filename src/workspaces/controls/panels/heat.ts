// The window that tells whether the enclosure stays cool enough.
import { html, nothing } from 'lit-html';
import { row, table } from '../../../ui/table';
import { roundTo } from '../../../base/numbers';
import { HEAT_OPTIONS, type HeatOptions, sheetsOf } from '../../../engine/controls';
import { ENC_MATERIALS, type HeatLoadResult, heatLoad, inches } from '../../../engine/panel';
import { CLOSE, choice, field, form } from '../../../ui/form';
import { numberField } from '../../../ui/number-field';
import { ui } from '../core';
import { bold } from './parts';

/** Below this rise, in K, outside air is too warm for a fan to help. */
const FAN_RISE = 5;

const MATERIALS = ENC_MATERIALS.map(([key, name]) => [key, name]);
const MOUNTS = Object.entries({ wall: 'On a wall', free: 'Free standing' });
const UNITS = Object.entries({ F: '°F', C: '°C' });

const scaleOf = ({ units }: HeatOptions) => {
  const [factor, zero] = units === 'C' ? [1, 0] : [1.8, 32];
  return {
    unit: units === 'C' ? '°C' : '°F',
    rise: (kelvin: number) => roundTo(kelvin * factor, 1),
    exact: (celsius: number) => celsius * factor + zero,
    shown: (celsius: number) => roundTo(celsius * factor + zero, 1),
    celsius: (shown: number) => (shown - zero) / factor,
  };
};

function verdict({ total, canShed, dT, inside, extra, cfm }: HeatLoadResult, options: HeatOptions) {
  const { unit, rise, shown } = scaleOf(options);
  const airflow = bold(`${Math.ceil(cfm)} CFM`);
  const conditioner = html`Use an <b>enclosure air conditioner</b> sized for about ${Math.round(total * 3.412)} BTU/h.`;
  const isHot = inside > options.maxInside + 1e-9;
  const cooling =
    dT <= 0
      ? html`Outside air is ${dT ? `${rise(-dT)} ${unit} above` : 'at'} the panel's limit, so it cannot cool the panel.
          ${conditioner}`
      : dT < FAN_RISE - 1e-9
        ? html`Outside air is only ${rise(dT)} ${unit} below the panel's limit, so a fan can't do much (it would need about
          ${airflow}). ${conditioner}`
        : html`Fan to move the extra ${Math.round(extra)} W: about ${airflow} (filtered fan + exhaust grille), or an air
          conditioner if outside air is too warm.`;
  return html`
    <div class=${isHot ? 'verdict hot' : 'verdict'} role="status">
      <h3>${isHot ? 'Too hot without cooling' : 'OK without a fan'}</h3>
      <p>Heat inside: ${Math.round(total)} W</p>
      ${dT > 0 ? html`<p>The box can shed about ${Math.round(canShed)} W at a ${rise(dT)} ${unit} rise</p>` : nothing}
      <p>Inside would reach about ${shown(inside)} ${unit}</p>
      ${isHot ? html`<p>${cooling}</p>` : nothing}
    </div>`;
}

export function ctHeat(): void {
  const options = (ui.proj.heatOpts ??= { ...HEAT_OPTIONS });
  const [sheet] = sheetsOf(ui.proj, 'layout');
  const result = heatLoad(ui.proj, sheet, { ...options, depthMM: options.depthIn * 25.4 });
  const { unit, exact, celsius } = scaleOf(options);
  const source = sheet ? '' : ' (from the parts — add a Panel Layout sheet to pick the size)';
  const update = () => {
    ctHeat();
    return false;
  };
  const set = (change: Partial<HeatOptions>) => {
    Object.assign(options, change);
    ui.changed();
  };
  // Close keeps what was typed. What comes of it waits for Update: drawn as the field is left, it would push Close away
  // from under the pointer.
  const temperature = (label: string, key: 'ambient' | 'maxInside') =>
    field(
      `${label} (${unit})`,
      numberField(`ht-${key}`, exact(options[key]), { unit }, typed => set({ [key]: celsius(typed) })),
    );
  const list = (label: string, key: 'material' | 'mount' | 'units', entries: string[][]) => {
    const choose = (chosen: string) => {
      set({ [key]: chosen });
      ctHeat();
    };
    return field(label, choice(`ht-${key}`, entries, options[key], choose));
  };
  const losses = result.rows.map(({ tag, label, kind, watts, how }) =>
    row([bold(tag), label || kind, watts, how]),
  );
  const body = html`
    <div class="stack">
      <p class="dim">Enclosure ${result.enclosure.map(inches).join('×')} in${source}.</p>
      <div>
        ${temperature('Outside air, max', 'ambient')} ${temperature('Hottest allowed inside', 'maxInside')}
        ${field(
          'Enclosure depth (in)',
          numberField('ht-depth', options.depthIn, { unit: 'in', above: 0 }, depthIn => set({ depthIn })),
        )}
        ${list('Material', 'material', MATERIALS)} ${list('Mounting', 'mount', MOUNTS)} ${list('Units', 'units', UNITS)}
      </div>
      ${verdict(result, options)}
      <p class="dim">Estimate only, for planning. Typical part losses are used unless you put real watts in the Parts Catalog.</p>
    </div>
    <div class="scroll">
      ${table(['Tag', 'Part', 'Watts', 'From'], [...losses, row([bold('Total'), '', bold(result.total.toFixed(1)), ''])])}
    </div>`;
  form('PANEL HEAT LOAD', body, update, 'Update', {
    style: 'scroll electrical halves heat',
    others: [CLOSE],
  });
}
