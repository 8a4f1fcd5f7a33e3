// What the rest of the program may ask of the kernel.
import './features';

export { add, cross, dot, len, norm, scale, sub } from '../../base/vec';
export * from './bodies';
export * from './imports';
export { bboxOverlap, initKernel, kernelReady, meshShape, R, solidsIn, volOf } from './occt';
export * from './planes';
export * from './regenerate';
export { resolvePlane } from './resolve';
