// The menu of the workspace switcher.
import type { MenuEntry, MenuItem } from '../../ui/menu';
import { setWorkspace } from './switch';
import { currentWorkspace, MANIFESTS } from './table';

/** The one that is shown has a tick in place of its picture. */
export function workspaceEntry(id: string): MenuEntry {
  const { name: label, icon } = MANIFESTS.get(id)?.switcher ?? { name: 'Design', icon: 'design' };
  const tick = currentWorkspace() === id && { check: true };
  return { label, icon, ...tick, run: () => setWorkspace(id) };
}

export function workspaceMenu(): MenuItem[] {
  const rows = [...MANIFESTS.values()].flatMap(
    ({ id, menu, switcher }) =>
      menu?.() ?? (switcher ? [{ order: switcher.order, item: workspaceEntry(id) }] : []),
  );
  return [workspaceEntry('design'), ...rows.sort((a, b) => a.order - b.order).map(({ item }) => item)];
}
