// The design's circuit with its stored settings, for the dialog, the netlist command and scripts.
import { A } from '../../../app/state';
import { circuitFrom } from '../../../engine/spice/circuit';
import { netlistText } from '../../../engine/spice/netlist';
import { optionsOf } from '../../../engine/spice/settings';
import { simulate } from '../../../engine/spice/simulate.job';
import type { CircuitSimOptions } from '../../../engine/spice/types';

/** What `simulate` takes. Throws a sentence when the circuit lacks ground or power. */
export function simulationInput(overrides: CircuitSimOptions = {}) {
  const options = { ...optionsOf(A.elec.sim), ...overrides };
  return { circuit: circuitFrom(A.elec.sch, options), options };
}

export function spiceText(): string {
  const { circuit, options } = simulationInput();
  return netlistText(circuit, A.docName, options);
}

/** The result with records in place of maps. */
export function simulateForScript(given?: CircuitSimOptions): Record<string, unknown> {
  const overrides = Object.entries(given ?? {}).filter(([, value]) => value != null);
  const result = simulate(simulationInput(Object.fromEntries(overrides)));
  return Object.fromEntries(
    Object.entries(result).map(([key, value]) => [
      key,
      value instanceof Map ? Object.fromEntries(value) : value,
    ]),
  );
}
