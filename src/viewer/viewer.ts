// The 3D view of a design window. The class keeps the fields, which other parts of the program read and set
// between frames; the work lies in the files beside it. What is drawn when is told in frame.ts: scene groups may
// be changed directly, and `requestRender()` is for changes that the scene's objects do not show.
import {
  type Box3,
  type BufferGeometry,
  type Camera,
  DirectionalLight,
  Group,
  HemisphereLight,
  type Mesh,
  Object3D,
  OrthographicCamera,
  PerspectiveCamera,
  type Plane,
  type PMREMGenerator,
  Raycaster,
  Scene,
  Vector2,
  Vector3,
  WebGLRenderer,
} from 'three';
import type { FaceGroup } from '../engine/kernel/types';
import * as shaders from './analysis/shaders';
import { type Paint, setPaint, setShading, type Shading } from './analysis/shading';
import * as bodies from './bodies';
import * as cameras from './cameras';
import type { CameraMove, PointLike } from './cameras';
import { ChangeLog, startLoop, tick } from './frame';
import { GeometryStore } from './geometry';
import * as grid from './grid/index';
import { updateGridLabels } from './grid/labels';
import * as navigation from './navigation';
import * as panes from './panes';
import { pick } from './picking';
import * as look from './render/look';
import * as section from './section';
import { renderImage, type StillOptions } from './render/stills';
import { applyVS, setVisualStyle } from './styles';
import * as textures from './render/textures';
import { THEMES } from './themes';
import { setTheme } from './set-theme';
import type { BodyDisplayInput, DisplayedBody, DisplayedEdge, PickFlags } from './types';
import { ViewCube } from './view-cube';

/**
 * Holds the state of one 3D view and passes itself to functions of the neighbouring modules, which
 * do the work on these fields. Most methods are therefore thin: they fix the arguments and leave
 * the rest to the module. The constructor builds cameras and scene, then the grid, the cube and
 * the navigation, and starts the loop last, when all that a frame reads is there. Changes reach
 * the screen through the loop, with `requestRender()` setting a flag for it. Size changes go
 * through `resize()`, which brings the renderer, the camera and the side views into line.
 */
export class Viewer {
  static readonly LAYOUTS = panes.LAYOUTS;
  static readonly texture = textures.texture;

  // Scene, cameras, lights
  readonly renderer = new WebGLRenderer({
    antialias: true,
    alpha: true,
    stencil: true,
    powerPreference: 'high-performance',
  });
  readonly scene = new Scene();
  /**
   * Both cameras exist throughout; `cam` tells which one is in use.
   */
  readonly camera: PerspectiveCamera;
  readonly ortho: OrthographicCamera;
  /**
   * The point that the camera looks at. The vector is changed in place and never replaced, so
   * others may hold on to it.
   */
  readonly target = new Vector3();
  projection: 'perspective' | 'orthographic' = 'perspective';
  readonly hemi = new HemisphereLight('#ffffff', '#2a2d33', 1.25);
  readonly keyLight = new DirectionalLight('#ffffff', 1.9);
  /**
   * Parent of the six groups below, so that they can be reached as one; the lights stay outside
   * it.
   */
  readonly world = new Group();
  readonly bodyGroup = new Group();
  readonly sketchGroup = new Group();
  readonly overlay = new Group();
  readonly planeGroup = new Group();
  readonly manipGroup = new Group();
  readonly helpers = new Group();
  readonly raycaster = new Raycaster();
  readonly mouse = new Vector2();

  // Navigation, set by the preferences and the navigation bar
  zoomDir = -1;
  orbitDir = 1;
  panDir = 1;
  zoomToCursor = true;
  orbitMode: 'constrained' | 'free' = 'constrained';
  navOverride: 'orbit' | 'pan' | 'zoom' | null = null;
  animDur?: number;
  anim: CameraMove | null = null;

  openSketch: cameras.Model['openSketch'] = null;

  // Hooks of the frame loop
  afterTick: (() => void) | null = null;
  onAfterRender?: (() => void) | null;
  /**
   * The lists are replaced and not changed in place: see `on()`.
   */
  readonly listeners = new Map<string, ((...args: any[]) => void)[]>();
  /**
   * True from the start, so that a first frame is wanted before anyone asks.
   */
  renderWanted = true;
  /** Pixels drawn for each one of the display. */
  sharpness = 1;
  readonly viewLog = new ChangeLog();
  readonly sceneLog = new ChangeLog();

  // Bodies, theme, style
  bodies: DisplayedBody[] = [];
  readonly geometries = new GeometryStore();
  /**
   * `setTheme` puts another entry of THEMES here. It needs a value before the constructor runs,
   * since the cube reads its colours there.
   */
  T = THEMES.dark;
  /**
   * A key of the style table. `applyVS` treats an unknown one as `edges`, and draws plain shaded
   * faces whatever it says while `renderCfg` is set.
   */
  visualStyle = 'edges';

  readonly groundGrid = new grid.GroundGrid();

  // Side views
  viewports = 1;
  /**
   * Null while there are no side views, hence the empty list that `fit()` puts in its place.
   */
  panes: panes.ViewPane[] | null = null;
  r2?: WebGLRenderer;
  readonly cube: ViewCube;

  // Render look
  renderCfg: look.RenderSettings | null = null;
  /** What lights the part while it is modelled. */
  surroundings = 'Photobooth';
  readonly envCache = new Map<string, look.Environment>();
  pmrem?: PMREMGenerator;
  ground?: Mesh;
  shadowAnchor: { c: Vector3; r: number } | null = null;
  renderWasOn = false;
  gridWanted = true;

  // Section and analysis shading, which every new body takes on
  clip: section.ClipPlane | null = null;
  clipPlanes: Plane[] = [];
  shadings: Shading[] = [];
  /** From the triangles of a body to their coloured copy. */
  painted = new Map<BufferGeometry, BufferGeometry>();

  constructor(
    readonly container: HTMLElement,
    cubeElement: HTMLElement,
  ) {
    // With an alpha of 0 the page behind the canvas shows wherever nothing is drawn.
    this.renderer.setClearColor(0x000000, 0);
    this.renderer.domElement.classList.add('view-canvas');
    // In front of the container's other children in the document, so that those in the same
    // stacking layer are painted over it.
    container.prepend(this.renderer.domElement);

    // A setting for all of three.js, copied by each object when it is made. The cameras and the
    // cube below get Z up; the groups and lights above were made with the fields and still have Y.
    Object3D.DEFAULT_UP.set(0, 0, 1);
    this.camera = new PerspectiveCamera(35, 1, 0.1, 100000);
    this.camera.up.set(0, 0, 1);
    this.camera.position.set(120, -160, 110);
    // `lookAt` uses `up` and the position, so both have to be set before it.
    this.camera.lookAt(this.target);
    this.ortho = new OrthographicCamera(-1, 1, 1, -1, 0.1, 100000);
    this.ortho.up.set(0, 0, 1);
    // The light took its place from the default up direction while that was still Y; sky and
    // ground have to follow Z.
    this.hemi.position.set(0, 0, 1);
    const { bodyGroup, sketchGroup, overlay, planeGroup, manipGroup, helpers } = this;
    this.world.add(bodyGroup, sketchGroup, overlay, planeGroup, manipGroup, helpers);
    // The key light's target is added too: outside the scene its matrix would not be updated, and
    // moving it would not turn the light.
    this.scene.add(this.hemi, this.keyLight, this.keyLight.target, this.world);

    this.buildGrid();
    // The cube gets a viewer that is not finished: `T`, `camera` and `target` must be set by now.
    this.cube = new ViewCube(cubeElement, this);
    navigation.bindNav(this);
    // Nothing in the scene has changed when the graphics come back, yet the canvas is empty.
    this.renderer.domElement.addEventListener('webglcontextrestored', () => this.requestRender());
    new ResizeObserver(() => {
      this.resize();
      this.tick(); // in this same frame: a canvas is empty after its size changed
    }).observe(container);
    // The observer reports only after the next layout, and the loop should start with true sizes.
    this.resize();
    startLoop(this);
  }

  // ---------------------------------------------------------------- frames

  /** Has the next frame drawn. Needed only for changes that the scene's objects do not show: see frame.ts. */
  requestRender(): void {
    // Only a flag, so asking several times between two frames costs no more than asking once.
    this.renderWanted = true;
  }
  tick(): void {
    // The imported function, not this method: a bare name does not reach the class. The same goes
    // for `pick`, `setTheme`, `setVisualStyle` and `applyVS` below.
    tick(this);
  }
  /**
   * Worked out at each reading, because the display's ratio changes with browser zoom or another
   * screen. A ratio of 1.5 with a sharpness of 2 gives 3.
   */
  get pixelRatio(): number {
    return devicePixelRatio * this.sharpness;
  }
  resize(): void {
    // Set before the early return, so that the grid is marked even when the view has no size.
    this.groundGrid.dirty = true;
    const [w, h] = this.paneSize;
    // A hidden container measures 0, which would give the camera a useless aspect. The last good
    // sizes stay until it is shown again.
    if (!w || !h) return;
    // Each of the two makes the canvas anew, which waits until the graphics have caught up.
    const { renderer, pixelRatio } = this;
    if (renderer.getPixelRatio() !== pixelRatio) renderer.setPixelRatio(pixelRatio);
    // `getSize` answers in CSS pixels, without the pixel ratio, so it can be compared with the
    // pane as it is.
    if (!renderer.getSize(new Vector2()).equals(new Vector2(w, h))) renderer.setSize(w, h);
    this.camera.aspect = w / h;
    // Without this the new aspect has no effect. A pane of 1200 × 800 gives 1.5.
    this.camera.updateProjectionMatrix();
    this.layoutPanes();
  }
  /** The answer ends the listening. */
  on(name: string, fn: (...args: any[]) => void): () => void {
    // A new list instead of a push: an `emit` under way goes on over the old one, so listeners may
    // come and go during a call.
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), fn]);
    return () =>
      this.listeners.set(
        name,
        this.listeners.get(name)!.filter(other => other !== fn),
      );
  }
  /**
   * Calls the listeners at once, in the order they were added. A name without listeners does
   * nothing; an error in one keeps the later ones from being called and reaches the caller.
   */
  emit(name: string, ...args: any[]): void {
    for (const fn of this.listeners.get(name) ?? []) fn(...args);
  }

  // ---------------------------------------------------------------- cameras and navigation

  get cam(): PerspectiveCamera | OrthographicCamera {
    return this.projection === 'orthographic' ? this.ortho : this.camera;
  }
  /**
   * Stores the choice only; `cam` looks at it each time, so no camera has to be exchanged.
   */
  setProjection(p: 'perspective' | 'orthographic'): void {
    this.projection = p;
  }
  syncOrtho() {
    cameras.syncOrtho(this);
  }
  pixelSize() {
    return cameras.pixelSize(this);
  }
  setRay(x: number, y: number) {
    return cameras.setRay(this, x, y);
  }
  toScreen(p: PointLike) {
    return cameras.toScreen(this, p);
  }
  pointOnTargetPlane(x: number, y: number) {
    return cameras.pointOnTargetPlane(this, x, y);
  }
  seenFrom() {
    return cameras.seenFrom(this);
  }
  animateTo(dir: PointLike, up: PointLike, target?: PointLike, dist?: number) {
    cameras.animateTo(this, dir, up, target, dist);
  }
  setView(name: string) {
    cameras.setView(this, name);
  }
  setViewDir(dir: PointLike) {
    cameras.setViewDir(this, dir);
  }
  fit(dir?: PointLike) {
    // The side views are fitted without a box; `dir` concerns the main view alone.
    for (const pane of this.panes ?? []) this.fitPane(pane);
    cameras.fit(this, dir);
  }
  fitBody(key: string) {
    return cameras.fitBody(this, key);
  }
  orbit(dx: number, dy: number) {
    navigation.orbit(this, dx, dy);
  }
  pan(dx: number, dy: number) {
    navigation.pan(this, dx, dy);
  }
  zoomAt(x: number, y: number, f: number) {
    navigation.zoomAt(this, x, y, f);
  }

  // ---------------------------------------------------------------- bodies, picking, styles

  setBodies(list: BodyDisplayInput[]) {
    bodies.setBodies(this, list);
  }
  /**
   * A given filter replaces the default as a whole: `{ edges: true }` leaves faces and bodies
   * unset. The default does not ask for points.
   */
  pick(x: number, y: number, filter: PickFlags = { faces: true, edges: true, bodies: true }) {
    return pick(this, x, y, filter);
  }
  faceOverlay(body: DisplayedBody, group: FaceGroup, colour: string | number, opacity?: number) {
    return bodies.faceOverlay(body, group, colour, opacity);
  }
  edgeOverlay(body: Pick<DisplayedBody, 'away'>, edge: Pick<DisplayedEdge, 'pts'>, colour: string | number) {
    return bodies.edgeOverlay(this, body, edge, colour);
  }
  bodyOverlay(body: DisplayedBody, colour: string | number) {
    return bodies.bodyOverlay(body, colour);
  }
  setTheme(name: string) {
    // An unknown name gives the dark theme. The call also rebuilds the grid, recolours the bodies
    // and repaints the cube.
    setTheme(this, name);
  }
  setVisualStyle(id: string) {
    setVisualStyle(this, id);
  }
  applyVS(body: DisplayedBody) {
    applyVS(this, body);
  }

  /** Cuts the scene open along a plane; null closes it. */
  setClip(clip: section.ClipPlane | null) {
    section.setClip(this, clip);
  }

  // ---------------------------------------------------------------- analyses; null switches one off

  setCurvature(cfg: (shaders.CurvatureOptions & Pick<Shading, 'keys'>) | null) {
    // Null passes through `&&` as it is, so no material is built when the analysis is switched
    // off. The word names which analysis is meant, here and in the two methods below.
    setShading(this, 'curv', cfg && shaders.curvMaterial(cfg), cfg?.keys);
  }
  setZebra(cfg: (shaders.ZebraOptions & Pick<Shading, 'keys'>) | null) {
    setShading(this, 'zebra', cfg && shaders.zebraMaterial(cfg), cfg?.keys);
  }
  setDraftAnalysis(cfg: (shaders.DraftOptions & Pick<Shading, 'keys'>) | null) {
    setShading(this, 'draft', cfg && shaders.draftMaterial(cfg), cfg?.keys);
  }
  setPaint(paints: Paint[]) {
    setPaint(this, paints);
  }

  // ---------------------------------------------------------------- grid

  get grid() {
    return this.groundGrid.group;
  }
  get gridMajor() {
    return this.groundGrid.major;
  }
  get gridFixed() {
    return this.groundGrid.fixed;
  }
  /**
   * Together with the getter it makes `gridFixed` look like a field, while the value is kept once,
   * in `groundGrid`.
   */
  set gridFixed(on: boolean) {
    this.groundGrid.fixed = on;
  }
  buildGrid() {
    grid.buildGrid(this);
  }
  setGridSpacing(major: number, minor: number) {
    grid.setGridSpacing(this, major, minor);
  }
  /**
   * Gets the grid alone and not the view, so whatever else it needs from the view must come as
   * arguments.
   */
  gridLevels(wpp: number, half: number) {
    return grid.gridLevels(this.groundGrid, wpp, half);
  }
  gridExtent() {
    return grid.gridExtent(this);
  }
  /**
   * Renderer and camera are arguments, so the caller can name others than those of the main view.
   */
  gridFrame(renderer: WebGLRenderer, camera: Camera) {
    grid.gridFrame(this, renderer, camera);
  }
  updateGrid() {
    grid.updateGrid(this);
  }
  updateGridLabels() {
    updateGridLabels(this);
  }

  // ---------------------------------------------------------------- side views

  /** Width and height of the main view. */
  get paneSize(): [number, number] {
    // Measured through the module at each reading. `resize()` takes a 0 in it as a sign to leave
    // things alone.
    return panes.paneSize(this);
  }
  setLayout(n: number) {
    panes.setLayout(this, n);
  }
  layoutPanes() {
    panes.layoutPanes(this);
  }
  renderPanes() {
    panes.renderPanes(this);
  }
  fitPane(pane: panes.ViewPane, box?: Box3) {
    panes.fitPane(this, pane, box);
  }
  _paneWorld(pane: panes.ViewPane, x: number, y: number) {
    return panes.paneWorld(pane, x, y);
  }

  // ---------------------------------------------------------------- render look

  setRenderMode(settings: look.RenderSettings | null) {
    look.setRenderMode(this, settings);
  }
  setSurroundings(name: string) {
    look.setSurroundings(this, name);
  }
  updateRenderScene() {
    look.updateRenderScene(this);
  }
  applyRenderLook(body: DisplayedBody) {
    look.applyRenderLook(this, body);
  }
  makeEnvironment(name: string) {
    return look.makeEnvironment(this, name);
  }
  renderImage(width: number, height: number, options?: StillOptions): Promise<Blob> {
    return renderImage(this, width, height, options);
  }
  setTexMap(body: DisplayedBody, map?: textures.TexMap) {
    // A frame is asked for only when the function answers that there is a reason.
    if (textures.setTexMap(body, map)) this.requestRender();
  }
}
