export * from './body-info';
export { haltText, markStopped, stoppedAmong, workInHand } from './halted';
export { clearRegenCache } from './prefix-cache';
export { regenerate, regenerateIsolated } from './regenerate';
export { runFeature } from './run-feature';
