// Panelboards that come from a file are made sound here, once. Members that are not known stay.
import { isNumber, isRecord } from '../../../base/checks';
import { fits, newCircuit, newPanel, type Panel } from './model';

/** No panelboard has more; each space is a row of boxes on the screen. */
const MOST_SPACES = 252;

const isCount = (value: number, most: number) => Number.isInteger(value) && value >= 1 && value <= most;

/** `dropped` counts the malformed records and values that were left out. */
export function readPanels(list: unknown[]): { panels: Panel[]; dropped: number } {
  let dropped = 0;
  const like = <T extends object>(model: T, raw: Record<string, unknown>): T => {
    const record = { ...raw };
    for (const [name, fresh] of Object.entries(model)) {
      const value = raw[name];
      if (typeof fresh === 'number' ? isNumber(value) : value && typeof value === typeof fresh) continue;
      if (typeof fresh === 'number' && value === '') record[name] = 0;
      else if (typeof fresh === 'string' && value === '') record[name] = '';
      else {
        if (value != null) dropped++;
        record[name] = fresh;
      }
    }
    return record as T;
  };
  const panels: Panel[] = [];
  for (const raw of list) {
    if (!isRecord(raw)) {
      dropped++;
      continue;
    }
    const fresh = newPanel();
    const { circuits, ...rest } = like(fresh, raw);
    const panel: Panel = { ...rest, circuits: {} };
    if (panels.some(({ id }) => id === panel.id)) panel.id = fresh.id;
    if (!isCount(panel.spaces, MOST_SPACES)) panel.spaces = MOST_SPACES / 3;
    for (const [key, held] of Object.entries(circuits)) {
      const [n, circuit] = [Number(key), isRecord(held) && like(newCircuit(), held)];
      if (circuit && isCount(n, panel.spaces) && isCount(circuit.poles, 3) && !fits(panel, n, circuit.poles))
        panel.circuits[n] = circuit;
      else dropped++;
    }
    panels.push(panel);
  }
  return { panels, dropped };
}
