// How the toolbar's panels are written down. A menu is one text: command ids in order, "/" for a
// line, and `"Label" (ids)` for a submenu.
import type { MenuItem } from '../../../ui/menu';

export type PanelRow = [name: string, tools: string[], menu: MenuItem[] | typeof SELECTION];

/** Stands for the menu of selection tools and filters, which changes with their state. */
export const SELECTION = '@selection';

/** Without a menu of its own, a panel lists its buttons. */
export const panel = (name: string, tools: string, menu = tools): PanelRow => [
  name,
  tools.split(' '),
  menu === SELECTION ? SELECTION : readMenu(menu),
];

function readMenu(text: string): MenuItem[] {
  return [...text.matchAll(/"([^"]+)" \(([^)]+)\)|\S+/g)].map(([word, label, ids]) => {
    if (label) return [label, ids.split(' ')];
    return word === '/' ? '-' : word;
  });
}
