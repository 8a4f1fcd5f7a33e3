// How the view shows the design: projection, panes, what is visible, and which panels lie around it.
import { toast } from '../../../ui/messages';
import { setStatus } from '../../../ui/status';
import { displayBodies } from '../../display/bodies';
import { displayPlanes } from '../../display/datums';
import { displaySketches } from '../../display/sketches';
import { analysesShown, displayFaceGroups, drawBrowser } from '../../document/hooks';
import { A } from '../../state';
import { editorNow } from '../../workspace/table';
import { provided } from '../actions';
import { type Layout, saveUi } from '../state';
import { readStore, writeStore } from '../store';

export function setProjection(id: string): void {
  A.viewer.setProjection(id === 'orthographic' ? 'orthographic' : 'perspective');
  const follows = A.projection === 'orthofaces';
  A.projection = id;
  if (!follows) followFaces();
  writeStore('projection', id);
}

/** Perspective that turns flat while a side of the model is seen straight on. A sketch has its own rule. */
function followFaces(): void {
  if (A.projection !== 'orthofaces') return;
  requestAnimationFrame(followFaces);
  if (A.mode === 'sketch') return;
  const { camera, target, anim } = A.viewer;
  const towards = camera.position.clone().sub(target).normalize().toArray().map(Math.abs);
  const flat = !anim && Math.max(...towards) > 0.999999;
  A.viewer.setProjection(flat ? 'orthographic' : 'perspective');
}

/** Where the picture's name is not the menu's. */
const PAINTED: Record<string, string> = { tranquil: 'Tranquil Blue', snow: 'Snowfield' };

export function setEnvironment(id: string, label: string): void {
  A.env = id;
  A.viewer.setSurroundings(PAINTED[id] ?? label);
  toast(`Environment: ${label}`);
}

export function setViewports(count: number): void {
  A.viewports = count;
  A.viewer.setLayout(count);
  writeStore('viewports', String(count));
  const views = `Viewports: ${count} views. Double-click a side view to turn the main view to it.`;
  setStatus(count > 1 ? views : 'Ready');
}

/** Projection and number of views as they were chosen last. */
export function restoreView(): void {
  setProjection(readStore('projection') || 'orthographic');
  const count = Number(readStore('viewports'));
  if ([2, 3, 4].includes(count)) setViewports(count);
}

/** The sheet or sketch of an editor that has one, else the model. */
export const fitView = (): unknown => editorNow()?.fit?.() || A.viewer.fit();

export const setVS = (style: string): void => A.viewer.setVisualStyle(style);

/** Sharper or faster: how many pixels are drawn for each one of the screen. */
const SHARPNESS = { perf: 0.75, balanced: 1, quality: 1.5 };

export function setGraphics(preset: keyof typeof SHARPNESS): void {
  A.gfx = preset;
  A.viewer.sharpness = SHARPNESS[preset];
}

export const gridShown = (): boolean => !!A.viewer.grid?.visible;

export function showGrid(on: boolean): void {
  A.vis.origins = on;
  if (A.viewer.grid) A.viewer.grid.visible = on;
  A.viewer.requestRender();
  drawBrowser();
}

function applyVisibility(): void {
  const { sketches, origins, bodies } = A.vis;
  A.hideAllSketches = !sketches;
  if (A.viewer.grid) A.viewer.grid.visible = origins;
  A.viewer.bodyGroup.visible = bodies;
  displayBodies();
  displaySketches();
  displayPlanes();
  displayFaceGroups();
  A.viewer.requestRender();
  drawBrowser();
}

export function showKind(kind: string, on = true): void {
  if (A.vis[kind] === on) return;
  A.vis[kind] = on;
  // Only then: an open dialog shows an analysis of its own.
  if (kind === 'analysis') for (const show of analysesShown) show();
  applyVisibility();
}

const REGIONS: Partial<Record<keyof Layout, string>> = {
  browser: 'browser',
  comments: 'comments',
  timeline: 'timeline',
  navbar: 'navbar',
  cube: 'cube',
};

/** Shows or hides a panel of the window. */
export function uiToggle(key: keyof Layout): void {
  A.ui[key] = !A.ui[key];
  saveUi(A.ui);
  const region = REGIONS[key];
  if (region) document.getElementById(region)!.hidden = !A.ui[key];
  else provided('dataPanel')?.(A.ui[key]);
}

export function toggleFullScreen(): void {
  if (document.fullscreenElement) return void document.exitFullscreen();
  document.documentElement
    .requestFullscreen()
    // Escape goes on cancelling commands.
    .then(() => (navigator as any).keyboard?.lock(['Escape']))
    .catch(() => toast('This window cannot fill the screen'));
}
