import type { SketchEntity } from '../sketchcore/types';
import { findFaces } from './faces';
import { buildGraph } from './half-edges';
import { makeLoop } from './loops';
import { cutSources } from './pieces';
import { sources } from './sources';
import type { Arrangement } from './types';

/** Cuts the curves of a sketch at all their crossings and finds every enclosed area. */
export function arrange(entities: SketchEntity[]): Arrangement {
  const src = sources(entities);
  const { V, edges } = cutSources(src);
  const graph = buildGraph(src, V, edges);
  return { ...findFaces(graph), H: graph.H, V, mkLoop: hs => makeLoop(graph, hs).loop };
}
