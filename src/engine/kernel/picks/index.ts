export { edgeDir, surfacePoint } from '../occt';
export * from './find';
export { facesAt, lostPicks, noteEdge, noteFace, pickKey } from './fingerprint';
export * from './heal';
export { edgeMid, facesNear } from './near';
export { namesOfEdges, sameEdge, withNeighbours } from './names';
export * from './seats';
export * from './select';
export * from './kept';
