// What is selected, with everything that shows it.
import { displayPlanes } from '../display/datums';
import { refreshOverlay } from '../display/overlay';
import { updateSelInfo } from '../shell/info';
import { A } from '../state';
import type { SelectionItem } from './types';

export function select(items: SelectionItem[]): void {
  A.selection = items;
  refreshOverlay();
  displayPlanes();
  updateSelInfo();
}
