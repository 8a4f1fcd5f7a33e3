// The window that tells whether the enclosure stays cool enough.
import { html, nothing } from 'lit-html';
import { row, table } from '../../../app/reports/report';
import { roundTo } from '../../../base/numbers';
import { HEAT_OPTIONS, type HeatOptions, sheetsOf } from '../../../engine/controls';
import { ENC_MATERIALS, type HeatLoadResult, heatLoad, inches } from '../../../engine/panel';
import { field, typed } from '../../../ui/form';
import { ui } from '../core';
import { bold, CLOSE, entry, picker, positive, showWindow } from './parts';

/** Below this rise, in K, outside air is too warm for a fan to help. */
const FAN_RISE = 5;

const scaleOf = ({ units }: HeatOptions) => {
  const [factor, zero] = units === 'C' ? [1, 0] : [1.8, 32];
  return {
    unit: units === 'C' ? '°C' : '°F',
    rise: (kelvin: number) => roundTo(kelvin * factor, 1),
    shown: (celsius: number) => roundTo(celsius * factor + zero, 1),
    celsius: (shown: number) => (shown - zero) / factor,
  };
};

function update(before: HeatOptions): void {
  const { shown, celsius } = scaleOf(before);
  const temperature = (key: 'ambient' | 'maxInside') => {
    const entered = Number(typed(`ht-${key}`));
    if (!entered || !Number.isFinite(entered)) return HEAT_OPTIONS[key];
    // What is shown is rounded, and must not creep as the unit is switched to and fro.
    return entered === shown(before[key]) ? before[key] : celsius(entered);
  };
  ui.proj.heatOpts = {
    ambient: temperature('ambient'),
    maxInside: temperature('maxInside'),
    depthIn: positive(typed('ht-depth')) || HEAT_OPTIONS.depthIn,
    material: typed('ht-material'),
    mount: typed('ht-mount'),
    units: typed('ht-units'),
  };
  ui.changed();
  ctHeat();
}

function verdict({ total, canShed, dT, inside, extra, cfm }: HeatLoadResult, options: HeatOptions) {
  const { unit, rise, shown } = scaleOf(options);
  const airflow = bold(`${Math.ceil(cfm)} CFM`);
  const cooling =
    dT < FAN_RISE - 1e-9
      ? html`Outside air is only ${rise(dT)} ${unit} below the panel's limit, so a fan can't do much (it would need about
          ${airflow}). Use an <b>enclosure air conditioner</b> sized for about ${Math.round(total * 3.412)} BTU/h.`
      : html`Fan to move the extra ${Math.round(extra)} W: about ${airflow} (filtered fan + exhaust grille), or an air
          conditioner if outside air is too warm.`;
  return html`
    <div class=${extra > 0 ? 'verdict hot' : 'verdict'} role="status">
      <h3>${extra > 0 ? 'Too hot without cooling' : 'OK without a fan'}</h3>
      <p>Heat inside: ${Math.round(total)} W</p>
      <p>The box can shed about ${Math.round(canShed)} W at a ${rise(dT)} ${unit} rise</p>
      <p>Inside would reach about ${shown(inside)} ${unit}</p>
      ${extra > 0 ? html`<p>${cooling}</p>` : nothing}
    </div>`;
}

export function ctHeat(): void {
  ui.proj.heatOpts ??= { ...HEAT_OPTIONS };
  const [options, [sheet]] = [ui.proj.heatOpts, sheetsOf(ui.proj, 'layout')];
  const result = heatLoad(ui.proj, sheet, { ...options, depthMM: options.depthIn * 25.4 });
  const { unit, shown } = scaleOf(options);
  const source = sheet ? '' : ' (from the parts — add a Panel Layout sheet to pick the size)';
  const apply = () => update(options);
  const losses = result.rows.map(({ tag, label, kind, watts, how }) =>
    row([bold(tag), label || kind, watts, how]),
  );
  const body = html`
    <div class="stack">
      <p class="dim">Enclosure ${result.enclosure.map(inches).join('×')} in${source}.</p>
      <div>
        ${field(`Outside air, max (${unit})`, entry('ht-ambient', shown(options.ambient)))}
        ${field(`Hottest allowed inside (${unit})`, entry('ht-maxInside', shown(options.maxInside)))}
        ${field('Enclosure depth (in)', entry('ht-depth', options.depthIn))}
        ${field(
          'Material',
          picker(
            'ht-material',
            ENC_MATERIALS.map(([key, name]) => [key, name]),
            options.material,
            apply,
          ),
        )}
        ${field(
          'Mounting',
          picker(
            'ht-mount',
            [
              ['wall', 'On a wall'],
              ['free', 'Free standing'],
            ],
            options.mount,
            apply,
          ),
        )}
        ${field(
          'Units',
          picker(
            'ht-units',
            [
              ['F', '°F'],
              ['C', '°C'],
            ],
            options.units,
            apply,
          ),
        )}
      </div>
      ${verdict(result, options)}
      <p class="dim">Estimate only, for planning. Typical part losses are used unless you put real watts in the Parts Catalog.</p>
    </div>
    <div class="scroll">
      ${table(['Tag', 'Part', 'Watts', 'From'], [...losses, row([bold('Total'), '', bold(result.total.toFixed(1)), ''])])}
    </div>`;
  showWindow('PANEL HEAT LOAD', 'halves heat', body, ['Update', apply], CLOSE);
}
