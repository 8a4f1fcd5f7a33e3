// The rows of the simulation dialog. Each control reports its own change; texts are kept as they are typed.
import { html, nothing } from 'lit-html';
import { clamp } from '../../../base/numbers';
import type { Schematic, StoredSimulation } from '../../../engine/elec/types';
import { settingProblem, type TypedSetting } from '../../../engine/spice/settings';
import { choice, field, slidTo } from '../../../ui/form';
import { checkedField } from '../../../ui/number-field';

const controlOf = (event: Event) => event.target as HTMLInputElement;

const TYPES: [string, string][] = [
  ['op', 'Settled voltages and currents'],
  ['tran', 'How it moves over time'],
  ['ac', 'How it changes with frequency'],
];
const STARTS: [string, string][] = [
  ['op', 'The settled state'],
  ['zero', 'Everything at zero (power just switched on)'],
];

export function settingRows(
  sch: Schematic,
  sim: StoredSimulation,
  set: (change: Partial<StoredSimulation>) => void,
) {
  const refsOf = (dev: string) => sch.parts.filter(part => part.dev === dev).map(part => part.ref);
  const line = (label: string, controls: unknown) =>
    field(label, html`<span class="line">${controls}</span>`);

  const text = (key: TypedSetting, placeholder: string, note: string) => html`
    ${checkedField(
      { id: `sim-${key}`, example: placeholder },
      String(sim[key]),
      typed => settingProblem(key, typed),
      typed => set({ [key]: typed }),
    )}
    <span class="faint">${note}</span>`;

  const pick = (key: 'type' | 'start', options: [string, string][]) =>
    html`<span class="wide">${choice(`sim-${key}`, options, sim[key], chosen => set({ [key]: chosen }))}</span>`;

  const switchBox = (ref: string) => html`
    <label class="check">
      <input type="checkbox" .checked=${sim.closed[ref] === true}
        @change=${(event: Event) => set({ closed: { ...sim.closed, [ref]: controlOf(event).checked } })}>${ref}
    </label>`;

  const wiper = (ref: string) => {
    const percent = Math.round(100 * clamp(sim.pot[ref] ?? 0.5, 0, 1));
    const move = (event: Event) => set({ pot: { ...sim.pot, [ref]: slidTo(event) / 100 } });
    return line(
      `${ref} wiper`,
      html`<input type="range" class="slider wide" style="--at: ${percent}" .value=${String(percent)} @input=${move}>${percent}%`,
    );
  };

  const overTime = () => [
    line('Run for', text('tstop', '10m', 'seconds (10m = 10 ms)')),
    line('Time step', text('tstep', 'automatic', 'blank = 1/1000 of the run')),
    line('Start from', pick('start', STARTS)),
  ];
  const switches = refsOf('SW');
  return html`
    ${line('Work out', pick('type', TYPES))}
    ${sim.type === 'tran' ? overTime() : nothing}
    ${sim.type === 'ac' ? line('From', [text('fstart', '10', 'to'), text('fstop', '1meg', 'Hz')]) : nothing}
    ${refsOf('VCC').length ? line('VCC is', text('vcc', '5', 'volts (only for the VCC symbol)')) : nothing}
    ${switches.length ? html`<div class="field"><span>Switches closed</span><span class="boxes">${switches.map(switchBox)}</span></div>` : nothing}
    ${refsOf('POT').map(wiper)}`;
}
