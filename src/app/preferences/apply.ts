// Makes the running window follow the preferences.
import { tipsOn } from '../../ui/tooltip';
import { taperShown } from '../commands/hooks';
import { drawBrowser } from '../document/hooks';
import { startAutosave } from '../document/design-file/recovery';
import { LENGTH_UNITS } from '../document/units';
import { setGraphics, showGrid } from '../shell/bars/view-settings';
import { setTheme, theme } from '../shell/theme';
import { A } from '../state';
import type { PreferenceRecord, PrefValue } from './rows';
import { SCENE_KEYS, seedScene } from './scene';
import { savePrefs } from './store';

const CUBE_SCALES = new Map<PrefValue, number>([
  ['Tiny', 0.55],
  ['Small', 0.75],
  ['Large', 1.3],
]);
const PRESETS = new Map<PrefValue, Parameters<typeof setGraphics>[0]>([
  ['Performance', 'perf'],
  ['Balanced', 'balanced'],
  ['Quality', 'quality'],
]);

function followTheme(chosen: PrefValue): void {
  const light =
    chosen === 'Match Device Theme'
      ? matchMedia('(prefers-color-scheme: light)').matches
      : chosen === 'Light';
  if (light !== (theme() === 'light')) setTheme(light ? 'light' : 'dark');
}

function scaleCube(size: PrefValue): void {
  const scale = String(CUBE_SCALES.get(size) ?? 1);
  Object.assign(document.getElementById('cube')!.style, { scale, transformOrigin: 'top right' });
}

/** What each key does. The others are only kept, and the window dims them. */
export const EFFECTS: Record<string, (value: PrefValue) => unknown> = {
  'general.theme': followTheme,
  'general.orbit': type => (A.viewer.orbitMode = type === 'Free Orbit' ? 'free' : 'constrained'),
  'general.reverseZoom': on => (A.viewer.zoomDir = on === true ? 1 : -1),
  'general.revOrbit': on => (A.viewer.orbitDir = on === true ? -1 : 1),
  'general.revPan': on => (A.viewer.panDir = on === true ? -1 : 1),
  'general.cameraPivot': on => (A.viewer.zoomToCursor = on !== false),
  'general.tooltips': on => tipsOn.fill(() => on !== false),
  'general.spaceRepeat': on => (A.spaceRepeat = on !== false),
  'general.cubeSize': scaleCube,
  'general.autosaveMin': startAutosave,
  'design.autoLook': when => (A.autoLook = String(when)),
  'design.autoHide': on => (A.autoHideSketch = on !== false),
  'ud.precision': sample => (A.precision = Math.min(6, String(sample).replace(/^0\.?/, '').length)),
  'du.design': unit => (A.defaultUnits = LENGTH_UNITS.find(([known]) => known === unit)?.[0] ?? 'mm'),
  'gfx.animate': on => (A.viewer.animDur = on === false ? 0 : 450),
  'gfx.groundPlane': on => showGrid(on !== false),
  // "Custom" leaves it to the navigation bar's menu.
  'gfx.preset': preset => PRESETS.has(preset) && setGraphics(PRESETS.get(preset)!),
  ...Object.fromEntries(SCENE_KEYS.map(key => [key, seedScene])),
  'pv.taper': on => taperShown.fill(() => on !== false),
};

export function applyPrefs(record: PreferenceRecord): void {
  savePrefs(record);
  for (const [key, effect] of Object.entries(EFFECTS)) effect(record[key]);
  drawBrowser();
}
