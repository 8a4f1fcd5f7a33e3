// Side views. The main view keeps the top left rectangle with everything that lies over it; one second renderer
// draws all other rectangles into one canvas laid over the view.
import { type Box3, type Group, OrthographicCamera, Vector3, WebGLRenderer } from 'three';
import { clamp } from '../base/numbers';
import type { Vec3 } from '../base/vec';
import { type Model, modelBox } from './cameras';
import type { GroundGrid } from './grid/index';
import { drawScene, type Studio } from './render/look';
import './panes.css';

export type Side = 'top' | 'front' | 'right';
/** x, y, width, height; as shares of the container, or in pixels, from its top left corner. */
type Rect = [number, number, number, number];

export interface ViewPane {
  dir: Side;
  f: Rect;
  cam: OrthographicCamera;
  div: HTMLElement;
  look: Vector3;
  c: Vector3;
  half: number;
  moved: boolean;
  rect: Rect;
}

/** A view with others beside it. */
interface Divided extends Studio, Model {
  readonly container: HTMLElement;
  viewports: number;
  panes: ViewPane[] | null;
  r2?: WebGLRenderer;
  readonly cube: { readonly el: HTMLElement };
  readonly manipGroup: Group;
  readonly groundGrid: GroundGrid;
  zoomDir: number;
  panDir: number;
  resize(): void;
  setView(name: string): void;
}

export const LAYOUTS: Record<number, { main: Rect; panes: [Side, Rect][] }> = {
  1: { main: [0, 0, 1, 1], panes: [] },
  2: { main: [0, 0, 0.5, 1], panes: [['top', [0.5, 0, 0.5, 1]]] },
  3: {
    main: [0, 0, 0.5, 1],
    panes: [
      ['top', [0.5, 0, 0.5, 0.5]],
      ['front', [0.5, 0.5, 0.5, 0.5]],
    ],
  },
  4: {
    main: [0, 0, 0.5, 0.5],
    panes: [
      ['top', [0.5, 0, 0.5, 0.5]],
      ['front', [0, 0.5, 0.5, 0.5]],
      ['right', [0.5, 0.5, 0.5, 0.5]],
    ],
  },
};

const SIDES: Record<Side, { look: Vec3; up: Vec3; label: string }> = {
  top: { look: [0, 0, 1], up: [0, 1, 0], label: 'TOP' },
  front: { look: [0, -1, 0], up: [0, 0, 1], label: 'FRONT' },
  right: { look: [1, 0, 0], up: [0, 0, 1], label: 'RIGHT' },
};

const CUBE_MARGIN = 14; // px from the right edge of the main view

export function paneSize(v: Pick<Divided, 'viewports' | 'container'>): [number, number] {
  const [, , w, h] = LAYOUTS[v.viewports].main;
  return [Math.round(v.container.clientWidth * w), Math.round(v.container.clientHeight * h)];
}

export function setLayout(v: Divided, n: number): void {
  if (!Object.hasOwn(LAYOUTS, n)) n = 1;
  if (n === v.viewports && (n === 1 || v.panes)) return;
  v.viewports = n;
  for (const pane of v.panes ?? []) pane.div.remove();
  v.panes = null;
  if (n > 1) {
    v.r2 ??= secondRenderer();
    if (!v.r2.domElement.isConnected) v.renderer.domElement.after(v.r2.domElement);
    v.panes = LAYOUTS[n].panes.map(([side, f]) => makePane(v, side, f));
  } else v.r2?.domElement.remove();
  Object.assign(v.renderer.domElement.style, n > 1 ? { position: 'absolute', left: 0, top: 0 } : UNPLACED);
  v.resize();
  if (n === 1) placeCube(v);
  for (const pane of v.panes ?? []) fitPane(v, pane);
  v.groundGrid.dirty = true;
  v.requestRender();
}
const UNPLACED = { position: '', left: '', top: '' };

function secondRenderer(): WebGLRenderer {
  const r = new WebGLRenderer({ antialias: true, alpha: true });
  r.setPixelRatio(devicePixelRatio);
  r.setClearColor(0x000000, 0);
  r.autoClear = false;
  r.domElement.className = 'vpanes';
  Object.assign(r.domElement.style, {
    position: 'absolute',
    left: 0,
    top: 0,
    pointerEvents: 'none',
    zIndex: 1,
  });
  return r;
}

function placeCube(v: Divided): void {
  const wrapper = v.cube?.el.parentElement;
  if (!wrapper) return;
  const right = v.container.clientWidth - paneSize(v)[0] + CUBE_MARGIN;
  wrapper.style.right = v.viewports > 1 ? `${right}px` : '';
}

export function layoutPanes(v: Divided): void {
  if (!v.panes || !v.r2) return;
  const { clientWidth: w, clientHeight: h } = v.container;
  v.r2.setPixelRatio(v.renderer.getPixelRatio());
  v.r2.setSize(w, h);
  for (const pane of v.panes) {
    const [x, y, pw, ph] = pane.f;
    pane.rect = [Math.round(x * w), Math.round(y * h), Math.round(pw * w), Math.round(ph * h)];
    const [left, top, width, height] = pane.rect.map(n => `${n}px`);
    Object.assign(pane.div.style, { left, top, width, height });
    aimPane(v, pane);
  }
  placeCube(v);
}

export function renderPanes(v: Divided): void {
  if (!v.panes || !v.r2) return;
  const { r2, scene, grid, manipGroup } = v;
  r2.setScissorTest(false);
  r2.setClearColor(0x000000, 0); // a solid background has left its own
  r2.clear();
  r2.setScissorTest(true);
  const hidden = [grid, manipGroup].filter(group => group?.visible);
  for (const group of hidden) group!.visible = false;
  const { environment } = scene;
  takeLook(v, r2);
  try {
    for (const { rect, cam } of v.panes) {
      const [x, y, w, h] = rect;
      const bottom = v.container.clientHeight - y - h;
      r2.setViewport(x, bottom, w, h);
      r2.setScissor(x, bottom, w, h);
      drawScene(v, r2, cam);
    }
  } finally {
    for (const group of hidden) group!.visible = true;
    scene.environment = environment;
    r2.setScissorTest(false);
  }
}

/** The render look, which lies partly in the main view's renderer. */
function takeLook(v: Divided, r2: WebGLRenderer): void {
  r2.toneMapping = v.renderer.toneMapping;
  r2.toneMappingExposure = v.renderer.toneMappingExposure;
  r2.shadowMap.enabled = v.renderer.shadowMap.enabled;
  r2.shadowMap.type = v.renderer.shadowMap.type;
  // The prepared surroundings belong to the main view; from their picture the second renderer makes its own.
  for (const { env, equirect } of v.envCache.values())
    if (v.scene.environment === env) v.scene.environment = equirect;
}

// ------------------------------------------------------------------ one pane

const ratio = (pane: ViewPane) => pane.rect[2] / Math.max(1, pane.rect[3]);
const rightOf = (pane: ViewPane) => pane.cam.up.clone().cross(pane.look).normalize();

function aimPane(v: Divided, pane: ViewPane): void {
  const { cam, half, c, look } = pane;
  const a = half * ratio(pane);
  Object.assign(cam, { left: -a, right: a, top: half, bottom: -half, near: 1, far: 150000 });
  cam.position.copy(c).addScaledVector(look, 50000);
  cam.lookAt(c);
  cam.updateProjectionMatrix();
  cam.updateMatrixWorld();
  v.requestRender();
}

export function fitPane(v: Divided, pane: ViewPane, box: Box3 = modelBox(v)): void {
  if (box.isEmpty()) box = box.clone().set(new Vector3(-100, -100, 0), new Vector3(100, 100, 0));
  const size = box.getSize(new Vector3());
  const extent = (axis: Vector3) =>
    Math.abs(axis.x) * size.x + Math.abs(axis.y) * size.y + Math.abs(axis.z) * size.z;
  box.getCenter(pane.c);
  const across = extent(rightOf(pane)) / 2 / (ratio(pane) || 1);
  pane.half = Math.max(2, Math.max(extent(pane.cam.up) / 2, across) * 1.2);
  pane.moved = false;
  aimPane(v, pane);
}

/** The world point under a pixel, measured from the pane's top left corner. */
export function paneWorld(pane: ViewPane, x: number, y: number): Vector3 {
  const [, , w, h] = pane.rect;
  return pane.c
    .clone()
    .addScaledVector(rightOf(pane), ((2 * x) / w - 1) * pane.half * ratio(pane))
    .addScaledVector(pane.cam.up, (1 - (2 * y) / Math.max(1, h)) * pane.half);
}

function makePane(v: Divided, dir: Side, f: Rect): ViewPane {
  const { look, up, label } = SIDES[dir];
  const cam = new OrthographicCamera(-1, 1, 1, -1, 0.1, 200000);
  cam.up.set(...up);
  const div = document.createElement('div');
  div.className = f[0] ? 'vpane' : 'vpane leftmost';
  div.dataset.dir = dir;
  div.title = `Double-click to turn the main view to ${label.toLowerCase()}. Wheel zooms, middle-drag pans.`;
  const caption = document.createElement('span');
  caption.className = 'vplabel';
  caption.textContent = label;
  div.append(caption);
  v.container.append(div);
  const pane: ViewPane = {
    dir,
    f,
    cam,
    div,
    look: new Vector3(...look),
    c: new Vector3(),
    half: 100,
    moved: false,
    rect: [0, 0, 1, 1],
  };
  bindPane(v, pane);
  return pane;
}

function bindPane(v: Divided, pane: ViewPane): void {
  const { div } = pane;
  let last: [number, number] | null = null;
  div.addEventListener('contextmenu', e => e.preventDefault());
  div.addEventListener('dblclick', () => v.setView(pane.dir));
  div.addEventListener(
    'wheel',
    e => {
      e.preventDefault();
      const k = 1.0015 ** (e.deltaY * v.zoomDir);
      const r = div.getBoundingClientRect();
      const under = paneWorld(pane, e.clientX - r.left, e.clientY - r.top);
      pane.half = clamp(pane.half * k, 0.5, 100000);
      pane.c.sub(under).multiplyScalar(k).add(under);
      pane.moved = true;
      aimPane(v, pane);
    },
    { passive: false },
  );
  div.addEventListener('pointerdown', e => {
    if (e.button !== 1) return;
    e.preventDefault();
    last = [e.clientX, e.clientY];
    div.setPointerCapture(e.pointerId);
  });
  div.addEventListener('pointermove', e => {
    if (!last) return;
    const s = ((2 * pane.half) / Math.max(1, div.clientHeight)) * v.panDir;
    pane.c
      .addScaledVector(rightOf(pane), -(e.clientX - last[0]) * s)
      .addScaledVector(pane.cam.up, (e.clientY - last[1]) * s);
    last = [e.clientX, e.clientY];
    pane.moved = true;
    aimPane(v, pane);
  });
  const end = (e: PointerEvent) => {
    last = null;
    if (div.hasPointerCapture(e.pointerId)) div.releasePointerCapture(e.pointerId);
  };
  div.addEventListener('pointerup', end);
  div.addEventListener('pointercancel', end);
}
