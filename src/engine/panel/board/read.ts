// Panelboards that come from a file are made sound here, once. Members that are not known stay.
import { isNumber } from '../../../base/checks';
import { BAD, items, like, type Reader, record, Sieve } from '../../../base/sieve';
import { fits, newCircuit, newPanel, type Panel, type PanelCircuit } from './model';

/** No panelboard has more; each space is a row of boxes on the screen. */
const MOST_SPACES = 252;

const isCount = (value: number, most: number) => Number.isInteger(value) && value >= 1 && value <= most;

/** An emptied box is a zero. */
const figure: Reader = value => (value === '' ? 0 : isNumber(value) ? value : BAD);
const PANEL = record({ ...like(newPanel(), figure), id: like({ id: '' }).id });
const CIRCUIT = record(like(newCircuit(), figure));

/** `dropped` counts the malformed records and values that were left out. */
export function readPanels(list: unknown[]): { panels: Panel[]; dropped: number } {
  const sieve = new Sieve();
  const panels: Panel[] = [];
  for (const { circuits, ...rest } of items(PANEL)(list, sieve) as Panel[]) {
    const panel: Panel = { ...rest, circuits: {} };
    if (!panel.id || panels.some(({ id }) => id === panel.id)) panel.id = newPanel().id;
    if (!isCount(panel.spaces, MOST_SPACES)) panel.spaces = MOST_SPACES / 3;
    for (const [key, held] of Object.entries(circuits)) {
      const [n, circuit] = [Number(key), CIRCUIT(held, sieve) as PanelCircuit | typeof BAD];
      const sound =
        circuit !== BAD &&
        isCount(n, panel.spaces) &&
        isCount(circuit.poles, 3) &&
        !fits(panel, n, circuit.poles);
      if (sieve.passes(sound) && circuit !== BAD) panel.circuits[n] = circuit;
    }
    panels.push(panel);
  }
  return { panels, dropped: sieve.dropped };
}
