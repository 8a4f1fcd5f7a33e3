// Rounded edges of a skin whose wall is thicker than they are round. A surface behind them would turn over, so the sides
// to the left and right are gone on with until they nearly meet, and a small round lies between them.
import type { KernelShape } from '../../../types';
import { type Rounds, roundedNet } from './rounded-net';
import type { Model } from './skin-model';
import { addColumn, isTight, type Strip, stripsOf } from './strips';

export function tightRounds(model: Model, depth: number): Rounds {
  const rounds: Rounds = { corners: new Map(), edges: new Map(), nets: new Map() };
  const strips = new Map<KernelShape, Strip>();
  for (const face of model.sheets.keys())
    for (const strip of stripsOf(model, face))
      if (isTight(model, strip, depth)) addColumn(model, strips, strip);
  for (const strip of strips.values())
    rounds.nets.set(strip.face, roundedNet(model, strips, strip, depth, rounds));
  return rounds;
}
