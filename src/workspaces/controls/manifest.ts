import type { Manifest } from '../../app/workspace/types';
import { NAMES } from './names';
import { controlsParts } from './state';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'controls',
  switcher: { label: 'CONTROLS', name: 'Control Panel', icon: 'ct_sheet', order: 60 },
  tabs: TABS,
  // Without keys of its own it would take those of the model, which is out of sight here.
  keys: { scripts: 'Shift+S' },
  commands: NAMES,
  document: controlsParts,
  editor: () => import('./editor'),
};
