import { nextBodyName } from '../evaluation';
import type { BodyRecord, KernelShape } from '../types';

/** What a copy is made as goes with it: a sheet, a bar of the frame, a screw, a mesh. */
export const copyOfBody = (
  { key: from, surface, mesh, meshBody, sm, weld, route, fastener }: BodyRecord,
  own: Pick<BodyRecord, 'key' | 'name' | 'shape' | 'comp'>,
): BodyRecord => ({ ...own, from, surface, mesh, meshBody, sm, weld, route, fastener });

/** The first piece keeps the body's key and name; the others are keyed by the feature that made them. */
export function replaceByPieces(
  bodies: BodyRecord[],
  body: BodyRecord,
  id: string,
  pieces: readonly KernelShape[],
  flags: Partial<BodyRecord> = {},
): void {
  const made = pieces.map(
    (shape, i): BodyRecord => ({
      key: i ? `${id}:${i}` : body.key,
      name: i ? nextBodyName() : body.name,
      shape,
      ...(i ? { from: body.key, piece: true as const } : { from: body.from, piece: body.piece }),
      ...(body.comp && { comp: body.comp }),
      ...(body.moves && { moves: body.moves.map(move => ({ ...move, forgotten: true as const })) }),
      ...(body.surface && { surface: true }),
      ...(body.weld && { weld: body.weld }),
      ...flags,
    }),
  );
  bodies.splice(bodies.indexOf(body), 1, ...made);
}
