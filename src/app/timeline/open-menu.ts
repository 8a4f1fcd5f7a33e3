import { type MenuItem, openMenu } from '../../ui/menu';

/** The next chip is often right-clicked while the menu of the last one is open. */
export function openAboveBar(items: MenuItem[], x: number, y: number): void {
  const above = document.getElementById('timeline')?.getBoundingClientRect().top;
  openMenu(items, x, y, { above: above || undefined });
}
