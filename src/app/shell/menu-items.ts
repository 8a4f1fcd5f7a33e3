// How the right-click menus are put together.
import type { MenuEntry, MenuItem } from '../../ui/menu';

export const item = (label: string, run: () => unknown, icon?: string, key?: string): MenuEntry => ({
  label,
  icon,
  key,
  run: () => void run(),
});

/** Greyed, in its place among the others. */
export const never = (label: string, icon?: string): MenuEntry => ({ label, icon, na: true });

/** With a line between those groups that hold something. */
export const groups = (...list: MenuItem[][]): MenuItem[] =>
  list.filter(group => group.length).flatMap((group, i) => (i ? ['-', ...group] : group));
