// The render scene that a new design starts with. A design that has a scene, or a file, is left alone.
import { clamp } from '../../base/numbers';
import { designChanged } from '../document/hooks';
import { hex } from '../looks/appearances';
import { A } from '../state';
import { prefDefaults, prefs } from './store';

// biome-ignore format: a list
export const SCENE_KEYS = [
  'rn.env', 'rn.brightness', 'rn.background', 'rn.bg.0', 'rn.bg.1', 'rn.bg.2', 'rn.ground', 'rn.focal', 'rn.exposure',
];

/** Until the user has changed one of these preferences, a new design has no scene of its own. */
export function seedScene(): void {
  const [chosen, usual] = [prefs(), prefDefaults()];
  if (A.scene || A.path || A.features.length || SCENE_KEYS.every(key => chosen[key] === usual[key])) return;
  const number = (key: string) => Number(chosen[key]) || 0;
  A.scene = {
    environment: String(chosen['rn.env']),
    brightness: number('rn.brightness') / Number(usual['rn.brightness']),
    background: chosen['rn.background'] === 'Environment' ? 'environment' : 'solid',
    bgColor: hex(
      [0, 1, 2].reduce((rgb, i) => 256 * rgb + clamp(Math.round(number(`rn.bg.${i}`)), 0, 255), 0),
    ),
    ground: chosen['rn.ground'] !== false,
    focal: number('rn.focal'),
    // An exposure value: one more is half the light.
    exposure: 2 ** (Number(usual['rn.exposure']) - number('rn.exposure')),
  };
}

designChanged.push(seedScene);
