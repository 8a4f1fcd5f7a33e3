// Without supports, what juts out far over nothing is printed in the air. A bridge between two sides holds.
import { boxOf } from '../../base/box2';
import { roundTo } from '../../base/numbers';
import { hullOf } from '../../base/polygon';
import { counted } from '../../base/words';
import {
  offsetRegion,
  piecesOf,
  regionArea,
  regionCommon,
  regionMinus,
  regionSpan,
} from '../cam/geometry/regions';
import type { Region } from '../cam/types';
import { eachOnce, type Place } from './thin-parts';

/** So far lines hold by the ones beside them. */
const HOLDS = 2;
/** Sections of one wall differ a little. */
const NOISE = 0.05;
/** In mm²: smaller than this, nothing droops. */
const DROP = 2;

/** The parts of a section that hang over the one below at one side only, or begin in the air. */
export function unheldParts(section: Region, below: Region): Place[] {
  if (!regionMinus(section, offsetRegion(below, HOLDS)).length) return [];
  return piecesOf(regionMinus(section, offsetRegion(below, NOISE))).flatMap(piece => {
    const held = regionCommon(offsetRegion(piece, 3 * NOISE), below).flat();
    const free = regionMinus(piece, offsetRegion(held.length ? [hullOf(held)] : [], HOLDS));
    if (regionArea(free) < DROP) return [];
    const [x0, y0, x1, y1] = boxOf(free.flat());
    return [{ at: [(x0 + x1) / 2, (y0 + y1) / 2], span: regionSpan(free) }];
  });
}

/** A sentence for those of all layers. */
export function inTheAir(layers: { z: number; unheld: Place[] }[], lineWidth: number): string | undefined {
  const all = eachOnce(
    layers.map(({ z, unheld }) => ({ z, parts: unheld })),
    lineWidth,
  );
  if (!all.length) return undefined;
  const [{ at, z }] = all;
  const where = `X ${roundTo(at[0], 1)}, Y ${roundTo(at[1], 1)}, Z ${roundTo(z, 1)}`;
  return `${counted(all.length, 'place')} would be printed in the air, ${all.length > 1 ? 'the first ' : ''}at ${where}. Set Supports to Volume on the Geometry tab, or turn the part in Design`;
}
