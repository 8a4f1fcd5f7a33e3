// The toolbar's tabs and which panels each one shows.
import type { PanelRow } from './panels';
import { DESIGN_PANELS } from './design-tabs';
import { WORKSPACE_PANELS } from './panels-workspaces';

export const PANELS: Record<string, PanelRow[]> = {
  ...DESIGN_PANELS,
  ...WORKSPACE_PANELS,
  LAYOUT: WORKSPACE_PANELS.SCHEDULE,
};

export const TAB_ORDER = ['SOLID', 'SURFACE', 'MESH', 'SHEET METAL', 'PLASTIC', 'MANAGE', 'UTILITIES'];
export const MFG_TABS = ['MILLING', 'TURNING', 'ADDITIVE', 'INSPECTION', 'FABRICATION', 'UTILITIES'];
