// The simulation settings as they are stored with a design, typed texts and all, and the options they stand for.
import type { StoredSimulation } from '../elec/types';
import type { CircuitSimOptions } from './types';
import { megaFor, positive, settingValue } from './values';

export const settingsOf = (stored: Partial<StoredSimulation> = {}): StoredSimulation => ({
  type: stored.type ?? 'op',
  tstop: stored.tstop ?? '10m',
  tstep: stored.tstep ?? '',
  start: stored.start ?? 'op',
  fstart: stored.fstart ?? '10',
  fstop: stored.fstop ?? '1meg',
  points: stored.points ?? 20,
  vcc: stored.vcc ?? 5,
  closed: stored.closed ?? {},
  pot: stored.pot ?? {},
  probes: stored.probes ?? null,
});

export type TypedSetting = 'tstop' | 'tstep' | 'fstart' | 'fstop' | 'vcc';
const WANTED: Record<TypedSetting, [caption: string, example: string]> = {
  tstop: ['Run for', 'a time such as 10m or 0.5 s'],
  tstep: ['Time step', 'a time such as 10u'],
  fstart: ['From', 'a frequency such as 10'],
  fstop: ['to', 'a frequency such as 1meg'],
  vcc: ['VCC', 'a voltage such as 5 or 3.3'],
};

const readSetting = (key: TypedSetting, text: string) =>
  settingValue(key === 'fstart' || key === 'fstop' ? megaFor(text) : text);

/** Why the text cannot be the setting. An empty one leaves it to the analysis. */
export function settingProblem(key: TypedSetting, text: string): string | undefined {
  const value = readSetting(key, text);
  const fits = !text.trim() || (key === 'vcc' ? Number.isFinite(value) : positive(value));
  return fits ? undefined : `Type ${WANTED[key][1]}`;
}

/** Throws a sentence where a setting cannot be read. */
export function optionsOf(stored?: Partial<StoredSimulation>): CircuitSimOptions {
  const settings = settingsOf(stored);
  const { type, start, points, closed, pot } = settings;
  const read = (key: TypedSetting) => {
    const text = String(settings[key]);
    if (settingProblem(key, text))
      throw new Error(`${WANTED[key][0]} "${text}": ${settingProblem(key, text)}`);
    return text.trim() ? readSetting(key, text) : undefined;
  };
  return {
    type,
    start,
    tstop: read('tstop') ?? 0.01,
    tstep: read('tstep'),
    fstart: read('fstart') ?? 10,
    fstop: read('fstop') ?? 1e6,
    points: points || 20,
    vcc: read('vcc') ?? 5,
    closed,
    pot,
  };
}
