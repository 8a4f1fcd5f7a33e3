// Putting breakers into the panel on show, changing and moving them.
import { item } from '../../app/shell/menu-items';
import { fits, moveCircuit, newCircuit, nextFree, occupancy } from '../../engine/panel/board';
import { askNumber } from '../../ui/form';
import { type MenuItem, openMenu } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { current, drawPanel, edit } from './panels';

export const POLES = [1, 2, 3];

/** A choice that was refused goes back to what the panel holds. */
function refuse(why: string): void {
  toast(why, 'err');
  drawPanel();
}

export function focusCircuit(n: number): void {
  const box = document.querySelector<HTMLInputElement>(`#panelws input[name="${n}:desc"]`);
  box?.focus();
  box?.select();
}

function placeAt(n: number, poles: number): void {
  const refusal = fits(current(), n, poles);
  if (refusal) return void refuse(refusal);
  edit(() => (current().circuits[n] = newCircuit(poles > 1 ? { poles, amps: 30, wire: '10' } : {})));
  focusCircuit(n);
}

export function addCircuit(poles: number): void {
  const n = nextFree(current(), poles);
  if (n) placeAt(n, poles);
  else refuse(`No room left for a ${poles}-pole breaker`);
}

export function setPoles(n: number, poles: number): void {
  const refusal = fits(current(), n, poles);
  if (refusal) refuse(refusal);
  else edit(() => (current().circuits[n].poles = poles));
}

export function setSpaces(spaces: number): void {
  if ([...occupancy(current()).keys()].some(n => n > spaces))
    refuse(`Some circuits sit in spaces past ${spaces} — move them first`);
  else edit(() => (current().spaces = spaces));
}

async function move(from: number): Promise<void> {
  const proposal = nextFree(current(), current().circuits[from].poles);
  const spaces = { whole: true, least: 1, most: current().spaces };
  const to = await askNumber(`Move circuit ${from} to space`, proposal || undefined, spaces);
  if (to === null || to === from) return;
  const refusal = moveCircuit(structuredClone(current()), from, to);
  if (refusal) refuse(refusal);
  else edit(() => moveCircuit(current(), from, to));
}

function slotItems(n: number): MenuItem[] {
  const held = occupancy(current()).get(n);
  if (!held)
    return [{ head: `Space ${n}` }, ...POLES.map(p => item(`${p}-pole breaker here`, () => placeAt(n, p)))];
  return [
    { head: `Circuit ${held.start}` },
    item('Move to space…', () => move(held.start)),
    item('Mark as SPARE', () => edit(() => Object.assign(held.circuit, { desc: 'SPARE', va: 0 }))),
    item('Clear (make a space)', () => edit(() => delete current().circuits[held.start])),
  ];
}

export function slotMenu(n: number, event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
  openMenu(slotItems(n), event.clientX, event.clientY);
}
