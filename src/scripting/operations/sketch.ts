import type { FeatureRecord } from '../../engine/kernel/types';
import type { Operation } from '../table';

export const SKETCH_METHODS: Operation[] = [];
export interface SketchBuilder {
  id: string;
  record: FeatureRecord;
}
