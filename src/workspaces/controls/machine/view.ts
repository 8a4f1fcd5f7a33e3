// The 3D picture of the machine on show, with a scene and a canvas of its own. It has no loop:
// a frame is drawn when the machine, the camera or the size has changed.
import {
  Box3,
  Color,
  DirectionalLight,
  GridHelper,
  HemisphereLight,
  Mesh,
  MeshLambertMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three';
import { toRadians } from '../../../base/numbers';
import type { MachineSheet } from '../../../engine/controls';
import { type MachineState, newState } from '../../../engine/machine';
import { MachinePicture } from './models';
import { aim, fitted, HOME, type Orbit, panned, turned, zoomed } from './orbit';

const FLOOR = 9000;

function workshop(): Scene {
  const sky = new HemisphereLight('#fff', '#3a4350', 1.5);
  sky.position.set(0, 1, 0);
  const sun = new DirectionalLight('#fff', 1.6);
  sun.position.set(1500, 3000, 2000);
  const floor = new Mesh(
    new PlaneGeometry(FLOOR, FLOOR).rotateX(-Math.PI / 2),
    new MeshLambertMaterial({ color: '#2a323d' }),
  );
  floor.position.y = -1;
  const scene = new Scene();
  scene.background = new Color('#1b222b');
  return scene.add(sky, sun, floor, new GridHelper(FLOOR, 45, '#4b5562', '#343c48'));
}

interface Built {
  sheetId: string;
  /** The parts as text. */
  sig: string;
  picture: MachinePicture;
  /** Shown while the simulator is stopped. */
  idle: MachineState;
}

export class MachineView {
  readonly renderer = new WebGLRenderer({ antialias: true });
  readonly area = Object.assign(document.createElement('div'), { className: 'picture' });
  cam: Orbit = HOME;
  built: Built | null = null;
  private readonly scene = workshop();
  private readonly camera = new PerspectiveCamera(38, 1, 20, 40_000);
  private live: MachineState | null = null;
  /** What the last frame was asked for. */
  private moment = '';
  private frame = 0;
  private size = '';

  constructor() {
    this.area.append(this.renderer.domElement);
    new ResizeObserver(() => this.draw()).observe(this.area);
    this.renderer.domElement.addEventListener('webglcontextrestored', () => this.invalidate());
    this.followPointer(this.renderer.domElement);
  }

  private followPointer(canvas: HTMLCanvasElement): void {
    let grip: { x: number; y: number; cam: Orbit; gesture: typeof turned } | null = null;
    canvas.addEventListener('pointerdown', ({ clientX: x, clientY: y, button, shiftKey, pointerId }) => {
      grip = { x, y, cam: this.cam, gesture: button || shiftKey ? panned : turned };
      canvas.setPointerCapture(pointerId);
    });
    canvas.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (grip) this.look(grip.gesture(grip.cam, clientX - grip.x, clientY - grip.y));
    });
    canvas.addEventListener('lostpointercapture', () => (grip = null));
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      this.look(zoomed(this.cam, event.deltaY));
    };
    canvas.addEventListener('wheel', onWheel, { passive: false });
  }

  private look(cam: Orbit): void {
    this.cam = cam;
    this.invalidate();
  }

  fitCamera(): void {
    if (this.built) this.look(fitted(this.cam, new Box3().setFromObject(this.built.picture.parts)));
  }

  private build(sheet: MachineSheet): void {
    const [old, sig] = [this.built, JSON.stringify(sheet.parts)];
    if (old?.sig === sig && old.sheetId === sheet.id) return;
    const [picture, idle] = [new MachinePicture(sheet), newState(sheet)];
    picture.show(idle);
    this.built = { sheetId: sheet.id, sig, picture, idle };
    this.scene.add(picture.root);
    // Shaders that the new picture needs as well are kept if it asks for them first.
    if (old) this.renderer.compile(picture.root, this.camera, this.scene);
    old?.picture.dispose();
    this.moment = '';
    // An edit keeps the user's view.
    if (old?.sheetId !== sheet.id) this.fitCamera();
  }

  /** `live` is the machine's state in a run. */
  show(sheet: MachineSheet, live: MachineState | null): void {
    this.build(sheet);
    const moment = JSON.stringify([
      live?.t,
      [...(live?.parts.values() ?? [])].map(s => [s.fault, s.pressed]),
    ]);
    this.live = live;
    if (moment !== this.moment) this.invalidate();
    this.moment = moment;
  }

  /** Ticks that come faster than the screen takes frames share one. */
  private invalidate(): void {
    this.frame ||= requestAnimationFrame(() => this.draw());
  }

  draw(): void {
    const { renderer, camera, built, area } = this;
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    if (!built || !area.offsetParent) return;
    const [w, h] = [Math.max(50, area.clientWidth), Math.max(50, area.clientHeight)];
    const ratio = Math.min(2, devicePixelRatio);
    if (this.size !== `${w} ${h} ${ratio}`) {
      this.size = `${w} ${h} ${ratio}`;
      renderer.setDrawingBufferSize(w, h, ratio);
      camera.aspect = w / h;
      camera.updateProjectionMatrix();
    }
    aim(camera, this.cam);
    built.picture.show(this.live ?? built.idle);
    built.picture.keepLegible((2 * this.cam.dist * Math.tan(toRadians(camera.fov / 2))) / h);
    renderer.render(this.scene, camera);
  }
}
