import type { Manifest } from '../../app/workspace/types';
import { NAMES } from './names';
import { controlsParts } from './state';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'controls',
  switcher: { label: 'CONTROLS', name: 'Control Panel', icon: 'ct_sheet', order: 60 },
  tabs: TABS,
  commands: NAMES,
  document: controlsParts,
  editor: () => import('./editor'),
};
