import { kept } from '../../app/document/part';
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'animation',
  switcher: { label: 'ANIMATION', name: 'Animation', icon: 'animation', order: 30, ring: true },
  tabs: TABS,
  keys: {
    anim_transform: 'M',
    anim_autoexplodeall: 'U',
    anim_manualexplode: 'E',
    anim_viewaction: 'Ctrl+R',
    anim_publish: 'P',
    anim_fit: 'F6',
    scripts: 'Shift+S',
  },
  controlKeys: true,
  document: { anim: kept() },
};
