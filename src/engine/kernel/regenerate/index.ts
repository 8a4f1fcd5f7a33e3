export * from './body-info';
export { bendLinesOf, mapToFlat } from './sheet-metal';
export { clearRegenCache } from './prefix-cache';
export { regenerate, regenerateIsolated } from './regenerate';
export { runFeature } from './run-feature';
