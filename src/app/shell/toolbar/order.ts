import { MANIFESTS, manifestNow } from '../../workspace/table';
import { DESIGN_PANELS } from './design-tabs';
import { type Panel, panelCommands } from './panels';

/** The panels of every tab; those of the workspace on show come first. */
export function allPanels(): Panel[] {
  const tables = [manifestNow()?.tabs, DESIGN_PANELS, ...[...MANIFESTS.values()].map(({ tabs }) => tabs)];
  return [...new Set(tables)].flatMap(tabs => Object.values(tabs ?? {}).flat());
}

export const toolbarOrder = (): string[] => allPanels().flatMap(panelCommands);
