// Schematics for tests, from lines such as "R1 R 1k a GND": reference, device, value, then a net for each pin.
import { addPart, newSchematic } from '../elec/document';
import { partPins } from '../elec/placement';
import type { Schematic } from '../elec/types';
import { circuitFrom } from './circuit';
import { simulate } from './simulate.job';
import type { CircuitSimOptions, CircuitSimResult } from './types';

/** "_" in a value is a blank, "-" as a net leaves the pin open, and a line of one word is a supply symbol. */
export function schematicOf(lines: string): Schematic {
  const sch = newSchematic();
  for (const [k, line] of lines
    .trim()
    .split(/\s*[\n;]\s*/)
    .entries()) {
    const [ref, dev = 'VCC', value = ref, ...nets] = line.split(/\s+/);
    const part = addPart(sch, dev, 30.48 * k, 0, { ref, value: value.replaceAll('_', ' ') });
    for (const [i, { p }] of partPins(part).entries()) {
      const net = nets[i] ?? ref;
      if (net !== '-') sch.labels.push({ id: `l${k}.${i}`, net, x: p[0], y: p[1], rot: 0 });
    }
  }
  return sch;
}

export function solved<T extends CircuitSimResult['type']>(
  type: T,
  lines: string,
  more: CircuitSimOptions = {},
) {
  const options = { ...more, type };
  const result = simulate({ circuit: circuitFrom(schematicOf(lines), options), options });
  return result as Extract<CircuitSimResult, { type: T }>;
}

export const BLINKER = `+5V
  R1 R 1k +5V c1; R2 R 1k +5V c2; R3 R 47k +5V b1; R4 R 46k +5V b2
  C1 C 1u c1 b2; C2 C 1u c2 b1; Q1 NPN 2N3904 b1 c1 GND; Q2 NPN 2N3904 b2 c2 GND`;

/** The time between the last two rises through `level`. */
export function periodOf(t: number[], v: number[], level: number): number {
  const rises = t.flatMap((time, k) =>
    v[k - 1] < level && v[k] >= level
      ? [time - ((time - t[k - 1]) * (v[k] - level)) / (v[k] - v[k - 1])]
      : [],
  );
  return rises.at(-1)! - rises.at(-2)!;
}
