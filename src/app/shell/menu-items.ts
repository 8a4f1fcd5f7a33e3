// How the right-click menus are put together.
import type { MenuEntry, MenuItem } from '../../ui/menu';
import { hasCommand } from '../commands/table';

export const item = (label: string, run: () => unknown, icon?: string, key?: string): MenuEntry => ({
  label,
  icon,
  key,
  run: () => void run(),
});

/** A command is listed as soon as the program has it. */
export const commands = (...ids: string[]): string[] => ids.filter(hasCommand);

/** With a line between those groups that hold something. */
export const groups = (...list: MenuItem[][]): MenuItem[] =>
  list.filter(group => group.length).flatMap((group, i) => (i ? ['-', ...group] : group));
