// What a sketch-based feature builds from: the regions or the chain that its record picks.
import type { Vec3 } from '../../../base/vec';
import { profileRegions } from '../../arrange';
import type { ProfilePick } from '../../sketchcore/types';
import { toWorld } from '../planes';
import type { BuiltSketch, KernelShape } from '../types';
import { chainPoints, chainWire, longest, pickChain, sketchChains, type PickedChain } from './chains';
import { regionWires } from './drawings';

export interface Profile {
  wire: KernelShape;
  holes: KernelShape[];
  closed: boolean;
  pts: Vec3[];
}
/** Several regions are several profiles. */
export type PickedProfile = Profile | { multi: Profile[] };

export const profilesOf = (profile: PickedProfile): Profile[] =>
  'multi' in profile ? profile.multi : [profile];

/** The wires of a pick in the world. A sketch without closed areas gives its longest chain. */
export function profileOf(sketch: BuiltSketch, pick: ProfilePick): PickedProfile {
  const ofChain = (chain: PickedChain): Profile => ({
    wire: chainWire(sketch, chain),
    holes: [],
    closed: chain.closed,
    pts: chainPoints(sketch, chain),
  });
  const { profileChain } = pick;
  if (profileChain) return ofChain(pickChain(sketch, profileChain === true ? null : profileChain));

  const regions = profileRegions(sketch, pick);
  if (!regions.length) {
    const chains = sketchChains(sketch);
    if (!chains.length) throw new Error('The sketch is empty');
    return ofChain(longest(chains));
  }
  const profiles = regions.map((region): Profile => {
    const { outer, holes } = regionWires(region, sketch.plane);
    return { wire: outer, holes, closed: true, pts: region.outer.pts.map(p => toWorld(sketch.plane, p)) };
  });
  return profiles.length > 1 ? { multi: profiles } : profiles[0];
}
