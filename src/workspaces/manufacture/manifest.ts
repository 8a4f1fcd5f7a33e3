import { kept } from '../../app/document/part';
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'manufacture',
  switcher: { label: 'MANUFACTURE', name: 'Manufacture', icon: 'mfg_setup', order: 80, ring: true },
  tabs: TABS,
  keys: { mfg_generate: 'Ctrl+G', log: 'Ctrl+L', scripts: 'Shift+S' },
  controlKeys: true,
  document: { cam: kept() },
};
