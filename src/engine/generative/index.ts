// Generative design: a part is grown between the bodies that must stay, for each way to make it. In mm, N, MPa and kg.
export { subMesh } from '../fem/mesh/pieces';
export * from './limits';
export * from './run';
export * from './settings';
export * from './shape';
export * from './space';
