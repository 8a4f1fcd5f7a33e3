import { PerspectiveCamera, Vector3 } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { A } from '../../app/state';
import { notes } from '../../ui/messages';
import { renderStill } from './stills';
import { turntable } from './turntable';

const keys = new EventTarget();
const START = [130, -70, 50];
const camera = new PerspectiveCamera();

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 10));
  vi.stubGlobal('addEventListener', keys.addEventListener.bind(keys));
  vi.stubGlobal('removeEventListener', keys.removeEventListener.bind(keys));
  camera.position.fromArray(START);
  camera.up.set(0, 0, 1);
  const viewer = {
    camera,
    target: new Vector3(30, 10, 5),
    projection: 'perspective',
    container: { classList: { toggle: (_: string, on: boolean) => on } },
    setRenderMode: (renderCfg: object | null) => Object.assign(viewer, { renderCfg }),
    renderImage: () => Promise.reject(new Error('no memory')),
  };
  Object.assign(A, { viewer, inCanvas: false });
});
afterEach(() => void vi.useRealTimers());

const seenFrom = () => camera.position.toArray().map(v => Math.round(v));

test('one turn in 2 s is on the far side after 1 s, and ends where it began', async () => {
  void turntable({ seconds: 2, dir: 'cw' });
  void turntable({ seconds: 9, turns: 5 });
  await vi.advanceTimersByTimeAsync(500);
  expect(seenFrom()).toEqual([-50, -90, 50]);
  await vi.advanceTimersByTimeAsync(500);
  expect(seenFrom()).toEqual([-70, 90, 50]);
  await vi.advanceTimersByTimeAsync(1000);
  expect([camera.position.toArray(), A.turntable]).toEqual([START, null]);
});

test('a spin lasts half a second at the least, and Escape puts the camera back', async () => {
  void turntable({ seconds: 0.1, turns: 0.3 });
  await vi.advanceTimersByTimeAsync(490);
  expect(A.turntable).not.toBeNull();
  await vi.advanceTimersByTimeAsync(10);
  expect([camera.position.toArray(), A.turntable]).toEqual([START, null]);

  void turntable({});
  await vi.advanceTimersByTimeAsync(300);
  keys.dispatchEvent(Object.assign(new Event('keydown'), { key: 'Escape' }));
  await vi.advanceTimersByTimeAsync(10);
  expect([camera.position.toArray(), A.turntable]).toEqual([START, null]);
});

test.each([
  ['viewport', '1200 × 500'],
  ['1:1', '500 × 500'],
  ['3:2', '750 × 500'],
])('a picture as large as the view has the aspect ratio of the scene: %s', (aspect, size) => {
  Object.assign(A, { scene: { aspect } });
  Object.assign(A.viewer, { paneSize: [1200, 500] });
  void renderStill({ where: 'local', size: 'viewport', w: 1920, h: 1080, format: 'png' });
  expect(notes.at(-1)).toBe(`Rendering ${size}…`);
});

test('a still that fails says so and takes the render look off again', async () => {
  void renderStill({ where: 'local', size: 'custom', w: 0, h: 200, format: 'png' });
  expect([notes.at(-1), A.inCanvas]).toEqual(['Rendering 1920 × 200…', true]);
  await vi.advanceTimersByTimeAsync(60);
  expect([notes.at(-1), A.inCanvas, A.viewer.renderCfg, A.renders]).toEqual([
    'Render failed: no memory',
    false,
    null,
    [],
  ]);
});
