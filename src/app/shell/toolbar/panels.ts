// A panel of the toolbar: some buttons over a label that opens its menu.
import type { MenuItem } from '../../../ui/menu';

export interface Panel {
  name: string;
  /** Ids of the commands that have a button. */
  tools: string[];
  /** Without one, the menu lists the buttons. */
  menu?: MenuItem[] | typeof SELECTION;
}

/** Stands for the menu of selection tools and filters, which changes with their state. */
export const SELECTION = '@selection';

/** The commands of a menu and its submenus, in order. */
export const menuCommands = (menu: Panel['menu'] = []): string[] =>
  menu === SELECTION
    ? []
    : menu.flatMap(item => {
        if (Array.isArray(item)) return menuCommands(item[1]);
        return typeof item === 'string' && item !== '-' ? [item] : [];
      });

export const panelCommands = ({ tools, menu }: Panel): string[] => [...menuCommands(menu), ...tools];
