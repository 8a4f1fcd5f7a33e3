// The scene that a design is photographed in, and what this window has rendered.
import { addState } from '../../app/state';

export interface RenderScene {
  environment: string;
  brightness: number;
  /** Degrees about the vertical. */
  rotation: number;
  background: 'environment' | 'solid';
  bgColor: string;
  ground: boolean;
  shadows: boolean;
  projection: 'perspective' | 'orthographic';
  exposure: number;
  /** In millimetres, for a frame 24 mm high. */
  focal: number;
  /** Of pictures that are as large as the view: "viewport", or a ratio such as "16:9". */
  aspect: string;
  /** Kept in the file; nothing goes by them. */
  flatten: boolean;
  reflections: boolean;
}

export interface RenderedImage {
  name: string;
  url: string;
  w: number;
  h: number;
  when: string;
  buf: Uint8Array;
  ext: 'png' | 'jpg';
}

export type RenderQuality = 'fast' | 'standard' | 'excellent';

declare module '../../app/state' {
  interface AppState {
    scene: Partial<RenderScene> | null;
    renders: RenderedImage[];
    renderQuality: RenderQuality;
    /** In minutes; nothing goes by it. */
    renderLimit: 'none' | '1' | '5';
    /** While the view spins; `angle` in radians. */
    turntable: { stop: boolean; angle: number; frames: number } | null;
  }
}

addState({ scene: null, renders: [], renderQuality: 'standard', renderLimit: 'none', turntable: null });

/** The colours of each one's swatch: sky and ground. */
export const ENVIRONMENTS = new Map([
  ['Photobooth', '#f3f4f7, #9a9ca3'],
  ['Grey Room', '#8d8d90, #3e3e41'],
  ['Soft Light', '#e9e9ec, #6a6a6e'],
  ['Warm Light', '#e2c79c, #5a4026'],
  ['Cool Light', '#9db3dc, #303a52'],
  ['Rim Highlights', '#444, #111'],
  ['Sharp Highlights', '#777, #1a1a1a'],
  ['Tranquil Blue', '#3f73cc, #8fa9c8'],
  ['Plaza', '#4d80d6, #746c61'],
  ['Dry Lake Bed', '#73a0d8, #b39a72'],
  ['Field', '#6699e6, #4f7a36'],
  ['Snowfield', '#b3ccf2, #f4f6fa'],
  ['Old Warehouse', '#5a4d40, #261f19'],
  ['Infinity Pool', '#3368c0, #1a5a80'],
]);

export const sceneDefaults = (): RenderScene => ({
  environment: 'Photobooth',
  brightness: 1,
  rotation: 0,
  background: 'environment',
  bgColor: '#1b1f26',
  ground: true,
  flatten: false,
  reflections: true,
  shadows: true,
  projection: 'perspective',
  exposure: 1,
  focal: 50,
  aspect: 'viewport',
});
