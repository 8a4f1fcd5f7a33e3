export * from './body-info';
export { bendLinesOf, mapToFlat } from './sheet-metal';
export { haltText, markStopped, stoppedAmong, workInHand } from './halted';
export { clearRegenCache } from './prefix-cache';
export { regenerate, regenerateIsolated } from './regenerate';
export { runFeature } from './run-feature';
