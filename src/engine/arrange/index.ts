// Areas of a sketch: how they are found, and how a picked one is found again when the sketch has changed.
//
// `areas/`: curves are cut where they meet (`pieces`), become half-edges and enclose areas (`faces`).
// `names/`: an area is called by the curves around it, each with the side on which it lies. With a pick go these names,
// and the shape, the place and the neighbours that each area had at the last build (`kept-areas`, in files
// `brief-shapes`).
// `nests/`: where nothing was picked, every other ring of nested outlines is solid; what was a hole stays one. What
// becomes of an outline otherwise is said (`turned`).
//
// `found-again/`: what a name means now (`meant`) is answered by the first of these that can:
//  1. Its curves lie where they lay, and so does its shape (`asItLay`). What runs across it, be it a line or a
//     circle over its edge, leaves it picked in all its pieces; an outline that lies wholly in it is a hole
//     (`withoutHoles`, `outlinesWithin`).
//  2. A curve around it is gone or ends earlier, and nothing is closed behind it (`isOpened`): it is lost.
//  3. All its curves are there, at other sizes (`find-area`): the area of the same name, among all curves or among
//     its own; else the one that its old place leads to when the curves move over (`followed`); else the one with
//     most of its corners (`likely`).
//  4. Some are gone. Those that were drawn again in their old places take their names over (`renamed`); else its old
//     shape is laid over the sketch (`laidOver`); else what was drawn in its place is meant (`inPlace`).
//
// Before that, a circle that was deleted and drawn again around its centre counts as the old one at another size
// (`resized-circle`); after it, what was picked side by side keeps its common outline (`side-by-side`). A border that is
// gone makes an area one with its neighbour or with a hole (`open-hole`), which is said, and its part comes back with
// the border. One that has no room left between others that were picked with it is not lost (`closed`). Where nothing
// decides between several areas, it is lost, and that is said too.
export { areasUsed, changeOf, hasAstray, hasLost, hasTurned, stillKnown } from './kept-areas';
export { arrange, arrangeAgain } from './areas/arrange';
export { mergeFaces, type ProfileRegion } from './areas/merge';
export { regionHas } from './areas/faces';
export { looseEnds } from './areas/loose-ends';
export { openAround } from './areas/open-around';
export {
  astrayText,
  defaultFaces,
  inPieces,
  isChosen,
  lostText,
  pickIn,
  pickText,
  profileIndices,
  profileRegions,
  unclearText,
} from './picks';
export type * from './areas/types';
