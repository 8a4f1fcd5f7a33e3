// Promises edges that are rounded or cut off, and faces that are tilted, or says at which place it does not fit.
// Is given a sound solid with its edges or faces.
// Others call `filleted`, `chamfered` and `draft`.
export { APART, endsInCrowd, mixedOnRound } from './corners';
export {
  chamfer,
  chamfered,
  draft,
  type Edged,
  fillet,
  filleted,
  patienceFor,
  thickenShell,
  Unfit,
} from './fillets';
