export { pickConstruction } from './construction';
export { currentFilter } from './filter';
export { faceItem, faceItemAtPoint, ofKind, pickToItem, plainItem } from './items';
export { sameItem } from './same-item';
export { snapCandidates, snapPoint } from './snaps';
export type * from './types';
