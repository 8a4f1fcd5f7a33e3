export { boxReady, commitByPress, hideInline, inlineOpen, showInline, takeTyped, type ValueBox } from './box';
export { drawLiveDims } from './dims';
export { onKey } from './keys';
export { clearOfFields, followUnit, goOnAsArc, liveInputs, liveValues, updateLive } from './live';
export { boxEnd, isTyped, lineEnd, liveLineRef, radiusTo, typedSize } from './segment';
