// What the toolbar shows while pictures are set up and rendered.
import { type Panel, SELECTION } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  RENDER: [
    { name: 'SETUP', tools: ['appearance', 'scenesettings', 'texmap', 'decal'] },
    { name: 'IN-CANVAS RENDER', tools: ['incanvas', 'incanvassettings'] },
    { name: 'RENDER', tools: ['render'], menu: ['render', 'turntable', 'rendergallery'] },
    { name: 'SELECT', tools: ['mselect'], menu: SELECTION },
  ],
};
