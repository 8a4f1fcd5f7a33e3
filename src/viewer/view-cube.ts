// The cube in the corner: it shows how the main view stands and turns it to a face, an edge or a corner.
import {
  AmbientLight,
  BoxGeometry,
  BufferGeometry,
  CanvasTexture,
  DirectionalLight,
  DoubleSide,
  Line,
  LineBasicMaterial,
  LinearFilter,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  OrthographicCamera,
  PlaneGeometry,
  Raycaster,
  Scene,
  Sprite,
  SpriteMaterial,
  SRGBColorSpace,
  Vector2,
  Vector3,
  WebGLRenderer,
} from 'three';
import type { Sight } from './cameras';
import type { Theme } from './themes';

/**
 * Draws a small labelled cube in its own canvas and turns pointer positions on it into view
 * directions. A pointer event goes through `region()`, which casts a ray at the cube; the answer
 * is either marked by `showHL()` or, on a click, handed to the main view as a direction. The main
 * view's camera and target are the only source of the cube's own camera: `aim()` copies their
 * direction before each ray and each drawing, so the two cannot drift apart. `restyle()` paints
 * the face pictures anew from the theme.
 */
const SIZE = 120; // px
const EDGE_FROM = 0.465; // of the half edge 0.75: beyond it a point belongs to an edge or a corner
/**
 * A little outside the cube's own corner at -0.75, so that the axis lines do not coincide with its
 * edges.
 */
const CORNER = -0.78;

export interface CubeRegion {
  /**
   * Each part is -1, 0 or 1 and the length is not 1: (1, 0, 0) is a face, (1, 0, 1) an edge, (1,
   * 1, 1) a corner.
   */
  dir: Vector3;
  point: Vector3;
  normal: Vector3;
}

/**
 * The constructor already reads `T` and calls `requestRender()`, so both must work by then.
 */
interface Turned extends Pick<Sight, 'camera' | 'target'> {
  T: Theme;
  requestRender(): void;
  setViewDir(dir: Vector3): void;
}

export class ViewCube {
  readonly renderer = new WebGLRenderer({ antialias: true, alpha: true });
  readonly scene = new Scene();
  /**
   * The cube's half diagonal is 0.75 × √3, about 1.3, so it fits into 1.75 at any turn.
   */
  readonly camera = new OrthographicCamera(-1.75, 1.75, 1.75, -1.75, 0.1, 10);
  /**
   * In the order of BoxGeometry's sides: +X, -X, +Y, -Y, +Z, -Z. `mats` and `UPRIGHT` go by the
   * same index.
   */
  readonly names = ['RIGHT', 'LEFT', 'BACK', 'FRONT', 'TOP', 'BOTTOM'];
  readonly mats = this.names.map(() => new MeshLambertMaterial({ color: 0xffffff, transparent: true }));
  readonly cube = new Mesh(new BoxGeometry(1.5, 1.5, 1.5), this.mats);
  readonly hl = new Mesh(
    new PlaneGeometry(1, 1),
    new MeshBasicMaterial({
      color: '#3aa0ff',
      transparent: true,
      opacity: 0.45,
      depthTest: false,
      side: DoubleSide,
    }),
  );
  readonly ray = new Raycaster();

  constructor(
    readonly el: HTMLElement,
    readonly viewer: Turned,
  ) {
    this.renderer.setPixelRatio(2 * devicePixelRatio); // its words are small
    this.renderer.setSize(SIZE, SIZE);
    const canvas = this.renderer.domElement;
    el.append(canvas);
    const light = new DirectionalLight(0xffffff, 1.4);
    light.position.set(1, -2, 3);
    this.hl.renderOrder = 5;
    this.hl.visible = false;
    this.scene.add(new AmbientLight(0xffffff, 1.6), light, this.cube, this.hl, ...tripod());
    this.restyle();
    canvas.addEventListener('mousemove', e => this.showHL(this.region(e)));
    canvas.addEventListener('mouseleave', () => this.showHL(null));
    canvas.addEventListener('click', e => {
      const region = this.region(e);
      if (region) viewer.setViewDir(region.dir);
    });
  }

  /** Draws the faces in the colours of the theme. */
  restyle(): void {
    const { cubeFace, cubeEdge, cubeText } = this.viewer.T;
    this.names.forEach((name, i) => {
      const map = picture(128, g => {
        g.fillStyle = cubeFace;
        g.fillRect(0, 0, 128, 128);
        g.strokeStyle = cubeEdge;
        g.lineWidth = 3;
        g.strokeRect(1.5, 1.5, 125, 125);
        g.fillStyle = cubeText;
        g.font = `600 21px ${FONT}`;
        // The origin moves first, so that the word turns about its own middle and not about the
        // picture's corner.
        g.translate(64, 66);
        g.rotate(UPRIGHT[i]);
        g.fillText(name, 0, 0);
      });
      // Textures hold graphics memory until they are disposed of; on the first run there is none
      // yet.
      this.mats[i].map?.dispose();
      this.mats[i].map = map;
      // A material that gains its first map needs another shader program.
      this.mats[i].needsUpdate = true;
    });
    this.viewer.requestRender();
  }

  /** The face, edge or corner under the pointer. */
  region(e: { clientX: number; clientY: number }): CubeRegion | null {
    const r = this.renderer.domElement.getBoundingClientRect();
    // From pixels to the range -1 to 1 with Y up: 30 px from the left and top of a 120 px canvas
    // gives (-0.5, 0.5).
    const at = new Vector2(
      ((e.clientX - r.left) / r.width) * 2 - 1,
      1 - ((e.clientY - r.top) / r.height) * 2,
    );
    // The main camera may have moved since the cube was last drawn, and the ray depends on this
    // one's matrices.
    this.aim();
    this.ray.setFromCamera(at, this.camera);
    const [hit] = this.ray.intersectObject(this.cube, false);
    if (!hit) return null;
    // A hit at (0.75, 0.2, 0.6) gives (1, 0, 1), the edge of RIGHT and TOP. The part across the
    // face is always 0.75, so the direction is never zero.
    const sign = (x: number) => (Math.abs(x) > EDGE_FROM ? Math.sign(x) : 0);
    const { x, y, z } = hit.point;
    return {
      dir: new Vector3(sign(x), sign(y), sign(z)),
      point: hit.point,
      normal: hit.face!.normal.clone(),
    };
  }

  showHL(region: CubeRegion | null): void {
    const { hl } = this;
    // Moves over the empty part of the canvas cost no drawing.
    if (!region && !hl.visible) return;
    hl.visible = !!region;
    if (region) {
      const { dir, normal } = region;
      hl.position.copy(normal).multiplyScalar(0.751);
      const size: number[] = [];
      // The two axes that lie in the face; the third one's product with the normal is 1 or -1.
      const axes = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)].filter(
        axis => Math.abs(axis.dot(normal)) < 0.5,
      );
      for (const axis of axes) {
        const k = dir.dot(axis);
        // With k = 1 the strip covers 0.45 to 0.75 along this axis; with k = 0 it covers the
        // middle, -0.45 to 0.45.
        hl.position.addScaledVector(axis, 0.6 * k);
        size.push(k ? 0.3 : 0.9);
      }
      // The cross product keeps the basis right-handed, as a rotation must be. On the Y faces it
      // is X × Z = -Y, so BACK shows the plane's reverse, which DoubleSide lets through.
      hl.matrix.makeBasis(axes[0], axes[1], axes[0].clone().cross(axes[1]));
      hl.quaternion.setFromRotationMatrix(hl.matrix);
      hl.scale.set(size[0], size[1], 1);
    }
    this.render();
  }

  private aim(): void {
    const { camera, target } = this.viewer;
    // The fixed distance of 5 keeps the cube's size the same however far the main view is zoomed.
    this.camera.position.copy(camera.position).sub(target).normalize().multiplyScalar(5);
    // `lookAt` reads `up`, so this comes first; it carries over the roll of the main camera.
    this.camera.up.set(0, 1, 0).applyQuaternion(camera.quaternion);
    this.camera.lookAt(0, 0, 0);
    // A ray can be cast without a drawing before it, and only a drawing would update the matrices
    // by itself.
    this.camera.updateMatrixWorld();
  }

  render(): void {
    this.aim();
    this.renderer.render(this.scene, this.camera);
  }
}

/** The system's own: a canvas does not wait for a typeface that is still loading. */
const FONT = '"Segoe UI", Arial, sans-serif';
/** How far each face's picture is turned, so that its word stands upright with Z up. */
const UPRIGHT = [-Math.PI / 2, Math.PI / 2, Math.PI, 0, 0, 0];

/** Two dots for each unit, about as many as are shown: a smaller copy of the picture would blur its words. */
function picture(size: number, paint: (g: CanvasRenderingContext2D) => void): CanvasTexture {
  const canvas = document.createElement('canvas');
  // `paint` works in units of `size`; the scale below spreads them over twice as many pixels.
  canvas.width = canvas.height = 2 * size;
  const g = canvas.getContext('2d')!;
  g.scale(2, 2);
  g.textAlign = 'center';
  g.textBaseline = 'middle';
  paint(g);
  const map = new CanvasTexture(canvas);
  // Canvas colours are sRGB; unmarked, they would be taken as linear and come out too pale.
  map.colorSpace = SRGBColorSpace;
  map.minFilter = LinearFilter;
  map.generateMipmaps = false;
  return map;
}

function tripod() {
  const axes: [string, string, string][] = [
    ['X', '#c0392b', '#d0473b'],
    ['Y', '#2e9e4a', '#3aa757'],
    ['Z', '#2f5fd0', '#3f6fe0'],
  ];
  return axes.flatMap(([name, colour, ink], i) => {
    const from = new Vector3(CORNER, CORNER, CORNER);
    // For X the line runs from (-0.78, -0.78, -0.78) to (1.27, -0.78, -0.78), and its letter sits
    // a little beyond, at 1.42.
    const to = from.clone().setComponent(i, CORNER + 2.05);
    const line = new Line(
      new BufferGeometry().setFromPoints([from, to]),
      new LineBasicMaterial({ color: colour }),
    );
    const map = picture(64, g => {
      g.fillStyle = ink;
      g.font = `bold 40px ${FONT}`;
      g.fillText(name, 32, 34);
    });
    const letter = new Sprite(new SpriteMaterial({ map, depthTest: false }));
    letter.scale.setScalar(0.42);
    letter.position.copy(from).setComponent(i, 1.42);
    letter.renderOrder = -1; // a letter behind the cube does not cover it
    return [line, letter];
  });
}
