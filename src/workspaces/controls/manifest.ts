import { kept } from '../../app/document/part';
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'controls',
  switcher: { label: 'CONTROLS', name: 'Control Panel', icon: 'ct_sheet', order: 60 },
  tabs: TABS,
  document: { controls: kept(null, value => Array.isArray(value?.sheets)), ctSheet: kept() },
};
