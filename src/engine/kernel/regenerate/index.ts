export * from './body-info';
export { bendLinesOf, mapToFlat } from './flat';
export { clearRegenCache } from './prefix-cache';
export { regenerate, regenerateIsolated } from './regenerate';
export { runFeature } from './run-feature';
