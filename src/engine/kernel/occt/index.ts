// The one door to the B-rep kernel. No function here changes or uses up the shapes it is given.
// Lengths are millimetres, angles degrees, points and directions lists of three numbers.
export * from './booleans';
export * from './closed-mesh';
export * from './curves';
export * from './details';
export * from './distance';
export * from './edges';
export * from './faces';
export * from './facets';
export * from './errors';
export * from './extend';
export {
  giveUpKernel,
  initKernel,
  kernelLost,
  kernelReady,
  onKernelCrash,
  onKernelReplaced,
  R,
  replaceKernel,
} from './kernel';
export * from './in-hand';
export * from './loft';
export * from './measure';
export * from './mesh';
export * from './patches';
export * from './relief';
export * from './sections';
export * from './sewing';
export * from './sheets';
export * from './shell';
export * from './solids';
export * from './sweeps';
export * from './step';
export * from './surfaces';
export * from './topology';
export * from './transform';
export * from './triangles';
export * from './wires';
