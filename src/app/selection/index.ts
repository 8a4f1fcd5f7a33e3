export { pickConstruction } from './construction';
export { faceItemAtPoint, pickToItem } from './items';
export { sameItem } from './same-item';
export type * from './types';
