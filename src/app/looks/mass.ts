import { volOf } from '../../engine/kernel/occt';
import type { BodyRecord } from '../../engine/kernel/types';
import { A } from '../state';
import { densityOf, DENSITIES } from './materials';

export interface BodyMass {
  /** In g/cm³, mm³ and g. */
  density: number;
  volume: number;
  mass: number;
  material: string;
}

/** What has no material, or one without a known density, is weighed as steel. */
export function bodyMass({ key, shape }: Pick<BodyRecord, 'key' | 'shape'>): BodyMass {
  const material = A.looks[key]?.material;
  const density = densityOf(material) ?? DENSITIES.Steel;
  const volume = volOf(shape) || 0;
  return { density, volume, mass: (volume / 1000) * density, material: material || 'Steel (default)' };
}
