// The frame loop. It looks at every animation frame whether the picture would change and draws only then.
//
// Who changes something that is drawn need do nothing: the loop compares what the scene holds with the frame
// before (objects added, removed, moved, shown, hidden; geometry and material swapped or marked with
// `needsUpdate`; colour, opacity, order). What it cannot see, such as a new value of a shader input, is told
// with `viewer.requestRender()`. `afterTick` and `onAfterRender` run at every animation frame, drawn or not.
import { DoubleSide, type Material, type Object3D } from 'three';
import { toRadians } from '../base/numbers';
import { type Moving, setDepthRange, stepMove, syncOrtho } from './cameras';
import { gridMoved, type GridView, updateGrid } from './grid/index';
import { drawScene, fitGround, type Studio } from './render/look';

/** Everything that a frame draws or asks. */
interface Framed extends Studio, Moving, GridView {
  readonly renderer: Studio['renderer'];
  readonly viewLog: ChangeLog;
  readonly sceneLog: ChangeLog;
  renderWanted: boolean;
  readonly pixelRatio: number;
  readonly cube: { render(): void };
  resize(): void;
  renderPanes(): void;
  updateGridLabels(): void;
  emit(name: 'drawn'): void;
  afterTick: (() => void) | null;
  onAfterRender?: (() => void) | null;
}

/** Compares a run of numbers with the run before it. */
export class ChangeLog {
  private seen: number[] = [];
  private count = 0;
  private differs = false;

  put(x: number): void {
    if (!Object.is(this.seen[this.count], x)) {
      this.seen[this.count] = x;
      this.differs = true;
    }
    this.count++;
  }
  putAll(list: ArrayLike<number>): void {
    for (let i = 0; i < list.length; i++) this.put(list[i]);
  }
  /** Ends the run: true when it differs from the last one. */
  end(): boolean {
    const changed = this.differs || this.count !== this.seen.length;
    this.seen.length = this.count;
    this.count = 0;
    this.differs = false;
    return changed;
  }
}

const versionOf = (attribute: any): number => (attribute ? (attribute.data ?? attribute).version : -1);

function logMaterial(log: ChangeLog, m: Material & Record<string, any>): void {
  log.put(m.id);
  // Both sides of a translucent face are drawn one after the other, and each draw raises the version.
  if (!m.transparent || m.side !== DoubleSide || m.forceSinglePass) log.put(m.version);
  log.put(m.opacity);
  log.put(m.side);
  log.put((m.visible ? 1 : 0) + (m.transparent ? 2 : 0) + (m.depthTest ? 4 : 0) + (m.depthWrite ? 8 : 0));
  log.put(m.clippingPlanes?.length ?? 0);
  if (m.color) {
    log.put(m.color.r);
    log.put(m.color.g);
    log.put(m.color.b);
  }
  if (m.map) log.put(m.map.version);
  if (m.linewidth) log.put(m.linewidth);
}

function logTree(log: ChangeLog, object: Object3D & Record<string, any>, grid: Object3D | null): void {
  log.put(object.id);
  log.put(object.visible ? 1 : 0);
  if (!object.visible) return;
  const { position: p, quaternion: q, scale: s } = object;
  if (object.matrixAutoUpdate) {
    log.put(p.x);
    log.put(p.y);
    log.put(p.z);
    log.put(q.x);
    log.put(q.y);
    log.put(q.z);
    log.put(q.w);
    log.put(s.x);
    log.put(s.y);
    log.put(s.z);
  } else log.putAll(object.matrix.elements);
  if (object === grid) return; // its quad follows the view
  log.put(object.renderOrder);
  const g = object.geometry;
  if (g) {
    log.put(g.id);
    log.put(versionOf(g.attributes.position ?? g.attributes.instanceStart));
    log.put(versionOf(g.attributes.color ?? g.attributes.instanceColorStart));
    log.put(versionOf(g.attributes.instanceStart));
    log.put(versionOf(g.index));
    log.put(g.drawRange.start);
    log.put(g.drawRange.count);
    if (object.isInstancedMesh) {
      log.put(object.count ?? 0);
      log.put(object.instanceMatrix.version);
      log.put(versionOf(object.instanceColor));
    }
  }
  if (Array.isArray(object.material)) for (const m of object.material) logMaterial(log, m);
  else if (object.material) logMaterial(log, object.material);
  if (object.isLight) {
    log.put(object.intensity);
    log.put(object.color.getHex());
  }
  for (const child of object.children) logTree(log, child, grid);
}

// ------------------------------------------------------------------ one frame

export function placeKeyLight(v: Studio & Pick<Moving, 'target'>): void {
  fitGround(v);
  const { keyLight: light, shadowAnchor: anchor } = v;
  if (v.renderCfg && anchor) {
    const { c, r } = anchor;
    const a = toRadians(v.renderCfg.rotation ?? 0) + 0.6;
    light.position.set(c.x + Math.sin(a) * 2.5 * r, c.y - Math.cos(a) * 2.5 * r, c.z + 3.5 * r);
    light.target.position.copy(c);
  } else {
    light.position.copy(v.camera.position);
    light.position.z += 50;
    light.target.position.copy(v.target);
  }
}

/** Camera move, key light, matrices: cheap, and done in every frame. */
function prepare(v: Framed): void {
  stepMove(v);
  placeKeyLight(v);
  setDepthRange(v);
  v.camera.updateMatrixWorld();
  if (v.projection === 'orthographic') syncOrtho(v);
}

function logView(v: Framed, log: ChangeLog): void {
  log.putAll(v.cam.matrixWorld.elements);
  log.putAll(v.cam.projectionMatrix.elements);
  log.put(v.renderer.domElement.width);
  log.put(v.renderer.domElement.height);
  log.put(v.grid?.visible ? 1 : 0); // its numbers go with it
}

function draw(v: Framed): void {
  v.renderWanted = false;
  logView(v, v.viewLog);
  const refresh = v.viewLog.end() || v.groundGrid.dirty;
  if (refresh) updateGrid(v);
  drawScene(v, v.renderer, v.cam);
  v.emit('drawn'); // the picture can be read until this task ends
  v.renderPanes();
  v.cube.render();
  if (refresh) v.updateGridLabels();
  v.groundGrid.dirty = false;
}

/** Draws a frame now, changed or not. */
export function tick(v: Framed): void {
  prepare(v);
  draw(v);
  v.afterTick?.();
}

function changed(v: Framed): boolean {
  if (v.renderer.getPixelRatio() !== v.pixelRatio) v.resize(); // the window went to another display
  const gridMoves = gridMoved(v);
  logView(v, v.sceneLog);
  logTree(v.sceneLog, v.scene, v.grid);
  return v.sceneLog.end() || gridMoves || v.renderWanted;
}

export function startLoop(v: Framed): void {
  let told = '';
  const frame = () => {
    requestAnimationFrame(frame); // first, so that a failure below does not end the loop
    prepare(v);
    if (changed(v)) draw(v);
    v.afterTick?.();
    try {
      v.onAfterRender?.();
    } catch (error) {
      // A hook that fails does so sixty times a second: once on the console is enough.
      if (told !== String(error)) console.warn('onAfterRender:', error);
      told = String(error);
    }
  };
  requestAnimationFrame(frame);
}
