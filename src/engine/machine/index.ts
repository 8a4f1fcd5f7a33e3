// Virtual machines for a control program to run: parts, physics, the ready-made ones, and their challenges.
// Millimetres, seconds, per cent and °C.
export * from './challenges';
export * from './page';
export * from './parts';
export { floorAt } from './physics/behaviours';
export { beamHeight, binBelow, conveyorBeside, GRAVITY, plateFace } from './physics/boxes';
export { atEnd, atStart } from './physics/signals';
export * from './physics/step';
export * from './presets';
export * from './state';
