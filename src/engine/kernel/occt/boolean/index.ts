// Promises the right solid, or an error: `checks/checks.ts` lists what a result is looked at for, `ways/ways.ts` how else it is tried.
// Is given solids, sheets or meshes. `run` is one call of the kernel, `merge` makes one face of pieces, `letters` needs no call.
// Others call `fuse`, `cut` and `common`, `splitSolids` to part, and `mergeFaces` or `tidied` to clean up.
export { common, cut, fuse } from './booleans';
export { partedBy } from './checks/parted';
export { relief } from './letters/relief';
export { clearOfPoles } from './merge/ball-poles';
export { forgetSides, meshOf, withFlatSides, withWholeSides } from './merge/flat-sides';
export {
  linesMeant,
  mergeFaces,
  mergeFacesOfCopy,
  seamsOf,
  tidied,
  withWholeFaces,
} from './merge/merge-seams';
export { flattened, withPlainFaces } from './merge/plain-faces';
export { areAllOf } from './run/limits';
export { cutApart, fuseKeepingSeams, holdsSurface, splitBy, splitSolids } from './run/operate';
export { markApart, solidsOfPile } from './run/piles';
export { solidsAround } from './run/touching';
