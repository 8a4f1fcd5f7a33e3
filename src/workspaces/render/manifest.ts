import { optional } from '../../app/document/design-file/part';
import type { Manifest } from '../../app/workspace/types';
import './state';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'render',
  switcher: { label: 'RENDER', name: 'Render', icon: 'render', order: 20, ring: true },
  tabs: TABS,
  keys: { appearance: 'A', scripts: 'Shift+S' },
  commands: {
    scenesettings: ['Scene Settings', 'render'],
    texmap: ['Texture Map Controls', 'appearance'],
    incanvas: 'In-canvas Render',
    incanvassettings: 'In-canvas Render Settings',
    render: ['Render', 'renderimg'],
    rendergallery: 'Rendering Gallery',
    turntable: 'Turntable',
  },
  document: { scene: optional('scene') },
  editor: () => import('./editor'),
};
