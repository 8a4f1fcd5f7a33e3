// The one table of all preferences: the window is drawn from it, and the defaults are read from it.
import type { PrefPage } from '../rows';
import { ELECTRONICS_PAGES } from './electronics';
import { GENERAL_PAGES } from './general';
import { SYSTEM_PAGES } from './system';
import { UNIT_PAGES } from './units';
import { WORKSPACE_PAGES } from './workspaces';

export const PREF_PAGES: Record<string, PrefPage> = {
  ...GENERAL_PAGES,
  ...WORKSPACE_PAGES,
  ...ELECTRONICS_PAGES,
  ...UNIT_PAGES,
  ...SYSTEM_PAGES,
};
