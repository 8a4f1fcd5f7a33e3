// What the rest of the program may ask of the kernel.
import './features';

export { add, cross, dot, len, norm, scale, sub } from '../../base/vec';
export * from './bodies';
export { holeCentres } from './features/holes/places';
export { canMake } from './features/registry';
export { faceGroupsOf } from './features/meshes/face-groups';
export * from './imports';
export { meshWorkDone, meshWorkFailed } from './mesh-work';
export { closedMesh, initKernel, kernelReady, meshShape, onKernelReplaced, R } from './occt';
export * from './picks';
export * from './planes';
export {
  entityPoints,
  FONT_NAMES,
  initFonts,
  pointInLoop,
  regionDrawing,
  sketchChains,
  sketchLoops,
  sketchRegions,
  textOutlines,
} from './profiles';
export * from './regenerate';
export { comesLater } from './missing';
export { resolvePlane } from './resolve';
// For tools outside the program.
export { defaultFaces, profileIndices } from '../arrange';
export { unfoldPoint } from '../sheetmetal/fold-maps';
