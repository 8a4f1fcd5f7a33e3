// The photographic look: light from painted surroundings, a soft shadow on an unseen ground, filmic tones.
import {
  ACESFilmicToneMapping,
  Box3,
  Color,
  type DataTexture,
  type DirectionalLight,
  Euler,
  type Group,
  type HemisphereLight,
  Mesh,
  type MeshStandardMaterial,
  NoToneMapping,
  type OrthographicCamera,
  PCFShadowMap,
  PerspectiveCamera,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  ShadowMaterial,
  type Texture,
  Vector3,
  type WebGLRenderer,
} from 'three';
import { toRadians } from '../../base/numbers';
import { addPanels, environmentPicture } from './environments';
import { chooseFinish, contactShadow, updateShade, weighShade } from './finishes';
import { applyVS, type Styled } from '../styles';
import type { DisplayedBody } from '../types';

/** The view as a studio, with its lights and surroundings. */
export interface Studio extends Styled {
  readonly renderer: WebGLRenderer;
  readonly scene: Scene;
  readonly camera: PerspectiveCamera;
  readonly hemi: HemisphereLight;
  readonly keyLight: DirectionalLight;
  readonly helpers: Group;
  renderCfg: RenderSettings | null;
  /** What lights the part while it is modelled. */
  surroundings: string;
  readonly envCache: Map<string, Environment>;
  pmrem?: PMREMGenerator;
  ground?: Mesh;
  /** What the shadow falls around. */
  shadowAnchor: { c: Vector3; r: number } | null;
  renderWasOn: boolean;
  readonly grid: Group | null;
  gridWanted: boolean;
  requestRender(): void;
}

export interface RenderSettings {
  environment?: string;
  brightness?: number;
  /** Degrees about the vertical. */
  rotation?: number;
  /** "environment", or anything else for the solid colour. */
  background?: string;
  bgColor?: string;
  ground?: boolean;
  shadows?: boolean;
  exposure?: number;
  sun?: number;
  groundOffset?: number;
  flatten?: boolean;
}

export interface Environment {
  env: Texture;
  equirect: DataTexture;
}

export function makeEnvironment(v: Pick<Studio, 'pmrem' | 'renderer'>, name: string): Environment {
  v.pmrem ??= new PMREMGenerator(v.renderer);
  const equirect = environmentPicture(name);
  const mirrored = environmentPicture(name);
  addPanels(mirrored.image.data as Float32Array);
  const env = v.pmrem.fromEquirectangular(mirrored).texture;
  mirrored.dispose();
  return { env, equirect };
}

export function setRenderMode(v: Studio, settings: RenderSettings | null): void {
  v.renderCfg = settings;
  if (settings) switchOn(v, settings);
  else switchOff(v);
  for (const body of v.bodies) applyRenderLook(v, body);
  v.requestRender();
}

const PLAIN = 'Photobooth';

function surroundings(v: Studio, name: string): Environment {
  let found = v.envCache.get(name);
  if (!found) v.envCache.set(name, (found = makeEnvironment(v, name)));
  return found;
}

/** Light for modelling. The plain one is two lamps; other surroundings add their colours to it. */
export function setSurroundings(v: Studio, name: string): void {
  v.surroundings = name;
  if (!v.renderCfg) lightModel(v);
  v.requestRender();
}

function lightModel(v: Studio): void {
  const plain = v.surroundings === PLAIN;
  // As a plain picture, which every side view's own renderer can take up.
  v.scene.environment = plain ? null : surroundings(v, v.surroundings).equirect;
  v.scene.environmentIntensity = 0.9;
  v.scene.environmentRotation.set(Math.PI / 2, 0, 0, 'ZYX');
  v.hemi.intensity = plain ? 1.25 : 0.3;
  v.keyLight.intensity = plain ? 1.9 : 1.2;
}

function switchOn(v: Studio, cfg: RenderSettings): void {
  const { scene, renderer, keyLight } = v;
  const environment = surroundings(v, cfg.environment ?? PLAIN);
  const brightness = cfg.brightness ?? 1;
  // The picture has Y up, the world Z: it is stood upright first, then turned about the vertical.
  const turn = new Euler(Math.PI / 2, 0, toRadians(cfg.rotation ?? 0), 'ZYX');
  scene.environment = environment.env;
  scene.environmentIntensity = brightness;
  scene.environmentRotation.copy(turn);
  scene.background =
    cfg.background === 'environment' ? environment.equirect : new Color(cfg.bgColor ?? '#1b1f26');
  scene.backgroundBlurriness = 0.4;
  scene.backgroundIntensity = brightness;
  scene.backgroundRotation.copy(turn);
  renderer.toneMapping = ACESFilmicToneMapping;
  renderer.toneMappingExposure = cfg.exposure ?? 1;
  renderer.shadowMap.enabled = true;
  renderer.shadowMap.type = PCFShadowMap;
  keyLight.castShadow = cfg.ground !== false && cfg.shadows !== false;
  keyLight.intensity = cfg.sun ?? 1.2;
  keyLight.shadow.mapSize.set(2048, 2048);
  keyLight.shadow.bias = -0.0005;
  keyLight.shadow.radius = 4;
  v.hemi.intensity = 0.15;
  if (!v.ground) {
    v.ground = new Mesh(new PlaneGeometry(1, 1), new ShadowMaterial({ opacity: 0.35, transparent: true }));
    (v.ground.material as ShadowMaterial).onBeforeCompile = contactShadow;
    v.ground.receiveShadow = true;
    v.helpers.add(v.ground);
  }
  updateRenderScene(v);
  if (!v.renderWasOn) v.gridWanted = v.grid?.visible ?? true;
  if (v.grid) v.grid.visible = false;
  v.renderWasOn = true;
}

function switchOff(v: Studio): void {
  const { scene, renderer, keyLight } = v;
  scene.background = null;
  renderer.toneMapping = NoToneMapping;
  renderer.toneMappingExposure = 1;
  renderer.shadowMap.enabled = false;
  keyLight.castShadow = false;
  lightModel(v);
  if (v.ground) v.ground.visible = false;
  if (v.renderWasOn && v.grid) v.grid.visible = v.gridWanted;
  v.renderWasOn = false;
}

const sky = new Scene();
const eye = new PerspectiveCamera();

/** Draws the scene. Parallel rays all see one point of the surroundings, so those are drawn in perspective first. */
export function drawScene(
  { scene, camera, bodies }: Pick<Studio, 'scene' | 'camera' | 'bodies'>,
  renderer: WebGLRenderer,
  cam: PerspectiveCamera | OrthographicCamera,
): void {
  weighShade(bodies);
  const { background } = scene;
  if (!background || 'isColor' in background || 'isPerspectiveCamera' in cam) {
    renderer.render(scene, cam);
    return;
  }
  const { left, right, top, bottom, view } = cam as OrthographicCamera;
  Object.assign(eye, { fov: camera.fov, aspect: (right - left) / (top - bottom), view });
  eye.quaternion.copy(cam.quaternion);
  eye.updateProjectionMatrix();
  const { backgroundBlurriness, backgroundIntensity } = scene;
  Object.assign(sky, { background, backgroundBlurriness, backgroundIntensity });
  sky.backgroundRotation.copy(scene.backgroundRotation);
  renderer.render(sky, eye);
  const { autoClear } = renderer;
  renderer.autoClear = false;
  scene.background = null;
  try {
    renderer.render(scene, cam);
  } finally {
    scene.background = background;
    renderer.autoClear = autoClear;
  }
}

/** Fits ground, shadow and shade to the bodies that are shown. */
export function updateRenderScene(v: Studio): void {
  if (!v.renderCfg || !v.ground) return;
  fitGround(v);
  updateShade(v.bodies);
}

/** In every frame: a storyboard or a joint may have moved a body below the ground. */
export function fitGround(v: Studio): void {
  const cfg = v.renderCfg;
  if (!cfg || !v.ground) return;
  const box = new Box3();
  for (const { mesh } of v.bodies) if (mesh.visible) box.expandByObject(mesh);
  if (box.isEmpty()) box.set(new Vector3(-50, -50, 0), new Vector3(50, 50, 50));
  const c = box.getCenter(new Vector3());
  const r = 1.2 * Math.max(...box.getSize(new Vector3())) + 1;
  v.ground.visible = cfg.ground !== false;
  v.ground.scale.set(8 * r, 8 * r, 1);
  v.ground.position.set(c.x, c.y, box.min.z - 0.01 + (cfg.groundOffset ?? 0));
  (v.ground.material as ShadowMaterial).opacity = cfg.shadows === false ? 0 : 0.35;
  const { camera } = v.keyLight.shadow;
  Object.assign(camera, { left: -2 * r, right: 2 * r, top: 2 * r, bottom: -2 * r, near: 1, far: 12 * r });
  camera.updateProjectionMatrix();
  v.keyLight.shadow.normalBias = r / 250;
  v.shadowAnchor = { c, r };
}

let room: DataTexture | undefined;

/** Gives a metal something to mirror: with nothing around it, it would be black. */
export function mirrorRoom(material: MeshStandardMaterial): void {
  if (material.metalness <= 0.1) return;
  material.envMap = room ??= environmentPicture('Soft Light', false);
  material.envMapRotation.x = Math.PI / 2;
  material.envMapIntensity = 0.7 * material.metalness;
}

export function applyRenderLook(v: Studio, body: DisplayedBody): void {
  const material = body._mat as MeshStandardMaterial;
  const on = !!v.renderCfg;
  body.mesh.castShadow = body.mesh.receiveShadow = on && (body.look?.opacity ?? 1) > 0.5;
  chooseFinish(material, body, on);
  material.envMapIntensity = on ? (v.renderCfg!.brightness ?? 1) : 1;
  material.envMap = null;
  if (on) material.flatShading = false;
  else mirrorRoom(material);
  applyVS(v, body);
  material.needsUpdate = true;
}
