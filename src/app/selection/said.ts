// The status line says how much is selected.
import { setStatus } from '../../ui/status';
import { A } from '../state';

let said = '';

export function saySelection(): void {
  const count = A.selection.length;
  said = count ? `${count} selected — Delete removes body, V hides, E/Q/F/H/M use the selection` : 'Ready';
  setStatus(said);
}

/** The selection may have gone with a body or a design. Anything else that the line says stays. */
export function keepSelectionSaid(): void {
  const line = globalThis.document?.getElementById('status');
  if (said && line?.textContent === said) saySelection();
}
