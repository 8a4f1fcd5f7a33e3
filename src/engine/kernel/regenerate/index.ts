export * from './body-info';
export { haltText, markStopped, spare, stoppedAmong, workInHand } from './halted';
export { buildSpared, clearRegenCache } from './prefix-cache';
export { regenerate, regenerateIsolated } from './regenerate';
export { runFeature } from './run-feature';
