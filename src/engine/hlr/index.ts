// Hidden-line projection. Lengths are millimetres.
export * from './frame';
export * from './project';
export * from './types';
