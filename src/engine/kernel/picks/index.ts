export { edgeDir, surfacePoint } from '../occt';
export { noteBodies } from './apart';
export { headingNow, placeNow, wayOn } from './by-name';
export * from './find';
export {
  facesAt,
  groundOfFace,
  lostPicks,
  missing,
  notedOf,
  noteEdge,
  noteFace,
  pickKey,
  tellLost,
} from './fingerprint';
export { frameOnFace } from './frame-on-face';
export * from './heal';
export { edgeMid, facesNear, isNear } from './near';
export { facesNamed, isRounding, namesOfEdges, sameEdge, withNeighbours } from './names';
export * from './seats';
export * from './select';
export * from './kept';
export * from './kept-places';
export { turnBetween } from './stand';
