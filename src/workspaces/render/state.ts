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
  /** Kept in the file; nothing goes by them. */
  flatten: boolean;
  reflections: boolean;
  aspect: string;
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
    /** While the view spins; `angle` in radians. */
    turntable: { stop: boolean; angle: number; frames: number } | null;
  }
}

addState({ scene: null, renders: [], renderQuality: 'standard', turntable: null });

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
