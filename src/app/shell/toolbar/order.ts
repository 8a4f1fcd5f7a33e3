import { MANIFESTS } from '../../workspace/table';
import { DESIGN_PANELS } from './design-tabs';
import { type Panel, panelCommands } from './panels';

/** The panels of every tab; those of the design come first. */
export const allPanels = (): Panel[] =>
  [DESIGN_PANELS, ...[...MANIFESTS.values()].map(({ tabs }) => tabs ?? {})].flatMap(tabs =>
    Object.values(tabs).flat(),
  );

export const toolbarOrder = (): string[] => allPanels().flatMap(panelCommands);
