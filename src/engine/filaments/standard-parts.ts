// The three parts on which every filament is tested, and what a filament's figures make of their results.
import type { Vec2, Vec3 } from '../../base/vec';
import type { FilamentEntry, FilamentTestResult, PartLoads } from './catalogue';

/** Results that were stored by another version of the test are not used. */
export const TEST_VERSION = 2;
/** N/kg */
const G = 9.80665;

export type PartKey = keyof FilamentTestResult['parts'];
/** A coordinate of a face: the axis and how far along it, in mm. */
export type Side = [axis: number, at: number];

export interface StandardTestPart {
  name: string;
  what: string;
  /** In x and z; the part is 10 wide in y. */
  profile: Vec2[];
  held: Side;
  /** Its movement is read there too, along the load. */
  loaded: Side;
  direction: Vec3;
  /** Where stress counts: clear of the held and the loaded face. */
  gauge(p: Vec3): boolean;
}

// biome-ignore format: corners
const rectangle = (x: number, z: number): Vec2[] => [[0, 0], [x, 0], [x, z], [0, z]];
const innerRound = Array.from({ length: 13 }, (_, i): Vec2 => {
  const angle = -Math.PI / 2 - (i * Math.PI) / 24;
  return [12 + 6 * Math.cos(angle), 12 + 6 * Math.sin(angle)];
});

// biome-ignore format: a table
export const PARTS: Record<PartKey, StandardTestPart> = {
  pull: {
    name: 'Pull bar', what: 'a 10 × 4 mm bar pulled straight along its length',
    profile: rectangle(60, 4), held: [0, 0], loaded: [0, 60], direction: [1, 0, 0], gauge: ([x]) => x > 20 && x < 40,
  },
  beam: {
    name: 'Bending beam', what: 'an 80 mm long, 10 × 5 mm beam held at one end with the load on the other end',
    profile: rectangle(80, 5), held: [0, 0], loaded: [0, 80], direction: [0, 0, -1], gauge: ([x]) => x > 8 && x < 72,
  },
  hook: {
    name: 'Wall hook',
    what: 'an L-shaped hook, 6 mm thick and 10 mm wide, hung from its top with the load on the end of the arm',
    profile: [[0, 0], [30, 0], [30, 6], ...innerRound, [6, 40], [0, 40]],
    held: [2, 40], loaded: [0, 30], direction: [0, 0, -1], gauge: ([x, , z]) => z < 33 && x < 24,
  },
};

/** It depends on the Poisson ratio alone, so one serves many filaments. */
export interface TestPartResult {
  part: PartKey;
  nu: number;
  /** The highest stress per newton, in MPa. */
  K: number;
  /** The movement per newton in mm, times the modulus. */
  C: number;
  elements: number;
}

export function partLoads(
  { E = 0, strength = 0, strengthZ = 0 }: FilamentEntry,
  { K, C }: TestPartResult,
): PartLoads {
  return {
    ...{ maxLoadN: strength / K, maxLoadKg: strength / K / G, moveMmPerKg: (C / E) * G },
    ...(strengthZ > 0 && { maxLoadAcrossN: strengthZ / K, maxLoadAcrossKg: strengthZ / K / G }),
  };
}
