// The electrical rule check of a schematic.
import { placeOf } from './geometry';
import { deviceById } from './library/registry';
import { extractNets, pinKey } from './nets';
import { partPins } from './placement';
import type { ElecIssue, Schematic } from './types';

export function erc(sch: Schematic): ElecIssue[] {
  const { nets } = extractNets(sch);
  const parts = sch.parts.filter(part => !deviceById(part.dev)?.supply);
  const issues: ElecIssue[] = [];

  const connected = new Set(nets.flatMap(net => net.pins.map(pinKey)));
  for (const part of parts)
    for (const pin of partPins(part))
      if (!connected.has(`${part.ref}.${pin.n}`))
        issues.push({
          kind: 'warning',
          text: `${part.ref} pin ${pin.name || pin.n} is not connected`,
          at: pin.p,
        });

  for (const { name, pins, wires, supplies, points } of nets) {
    if (pins.length === 1 && !supplies.length)
      issues.push({
        kind: 'warning',
        text: `Net ${name} has only one pin (${pinKey(pins[0])})`,
        at: points[0],
      });
    if (!pins.length && wires.length)
      issues.push({ kind: 'warning', text: `Net ${name} has wires but no pins`, at: points[0] });
  }

  const seen = new Set<string>();
  for (const part of parts) {
    if (seen.has(part.ref))
      issues.push({ kind: 'error', text: `Duplicate reference ${part.ref}`, at: placeOf(part) });
    seen.add(part.ref);
  }

  for (const { names, supplies, points } of nets)
    if (supplies.length && names.length > 1)
      issues.push({
        kind: 'error',
        text: `Supplies ${names.join(' and ')} are shorted together`,
        at: points[0],
      });
  return issues;
}
