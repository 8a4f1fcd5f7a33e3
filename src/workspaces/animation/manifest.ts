/*
 * Tells the application how the animation workspace appears: its switcher entry, tabs, keys,
 * command names and its part of the document. Importing follow matters for its effect alone: it
 * registers the followers, so storyboards keep up with the model even before the editor has been
 * loaded.
 */
import type { Manifest } from '../../app/workspace/types';
import './follow';
import { animPart } from './state';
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
  commands: {
    anim_newboard: 'New Storyboard',
    anim_renameboard: ['Rename Storyboard', 'anim_newboard'],
    anim_deleteboard: ['Delete Storyboard', 'delete'],
    anim_transform: 'Transform Components',
    anim_restore: 'Restore Home',
    anim_autoexplode: 'Auto Explode: One Level',
    anim_autoexplodeall: 'Auto Explode: All Levels',
    anim_manualexplode: 'Manual Explode',
    anim_hide: ['Hide Components', 'hide'],
    anim_show: ['Show Components', 'show'],
    anim_callout: 'Create Callout',
    anim_viewaction: ['Create View Action', 'anim_view'],
    anim_lookat: ['Look At', 'lookat'],
    anim_fit: ['Fit', 'fit'],
    anim_publish: 'Publish Video',
    anim_publishframes: ['Publish Image Sequence', 'canvas'],
  },
  document: { anim: animPart },
  // Loaded on demand, and with it the dialogs, the player and the style sheet. Importing the
  // editor here statically would bring them all in at the start.
  editor: () => import('./editor'),
};
