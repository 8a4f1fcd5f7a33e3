import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'render',
  switcher: { label: 'RENDER', name: 'Render', icon: 'render', order: 20, ring: true },
  tabs: TABS,
  keys: { appearance: 'A', scripts: 'Shift+S' },
};
