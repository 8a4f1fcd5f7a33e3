// Promises STEP files that other programs read as they are meant.
// Is given shapes with their names, or the bytes of a file.
// Others call `readStep` and `writeStep`.
export { hollowedOut } from './nested';
export { deserialize, doubtfulInStep, readStep, serialize, writeStep } from './step';
