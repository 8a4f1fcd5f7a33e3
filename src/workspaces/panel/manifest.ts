import { kept } from '../../app/document/part';
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'panel',
  switcher: { label: 'PANEL', name: 'Panel', icon: 'grid4', order: 50 },
  tabs: TABS,
  document: { panels: kept([], Array.isArray), panelCur: kept() },
};
