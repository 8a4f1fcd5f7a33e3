// What the toolbar shows while storyboards are made.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  ANIMATION: [
    {
      name: 'STORYBOARD',
      tools: ['anim_newboard'],
      menu: ['anim_newboard', 'anim_renameboard', 'anim_deleteboard'],
    },
    {
      name: 'TRANSFORM',
      tools: ['anim_transform', 'anim_restore', 'anim_autoexplode', 'anim_manualexplode'],
      menu: [
        'anim_transform', 'anim_restore', 'anim_autoexplode', 'anim_autoexplodeall', 'anim_manualexplode',
        'anim_hide', 'anim_show',
      ],
    },
    { name: 'ANNOTATION', tools: ['anim_callout'] },
    { name: 'VIEW', tools: ['anim_viewaction', 'anim_lookat', 'anim_fit'] },
    { name: 'PUBLISH', tools: ['anim_publish'], menu: ['anim_publish', 'anim_publishframes'] },
  ],
};
