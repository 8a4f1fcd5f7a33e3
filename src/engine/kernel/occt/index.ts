// The one door to the B-rep kernel. No function here changes or uses up the shapes it is given.
export * from './booleans';
export * from './edges';
export * from './errors';
export { initKernel, kernelReady, R } from './kernel';
export * from './measure';
export * from './mesh';
export * from './solids';
export * from './topology';
export * from './step';
