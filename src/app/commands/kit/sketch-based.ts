// What commands that build from a sketch have in common.
import type { FeatureRecord } from '../../../engine/kernel/types';
import type { SelectionItem } from '../../selection/types';
import { A } from '../../state';
import { allProfiles, featProfiles } from './profiles';
import '../state';
import { lastSketchId, sketchOptions } from './shared-fields';
import type { Command, DialogField, Values } from '../types';

export const firstSketch = (): Values => {
  const sketch = lastSketchId();
  return { sketch, profiles: allProfiles(sketch), curve: [] };
};

/** The picks of a stored record: areas, or the open curve that it uses instead. */
export function storedSketch(record: FeatureRecord, chain = record.profileChain): Values {
  const curve: SelectionItem[] = chain ? [{ kind: 'curve', sketch: record.sketch, entity: chain }] : [];
  return { sketch: record.sketch, profiles: chain ? [] : featProfiles(record), curve };
}

/** The drop-down of the design's sketches, where there is a choice. */
export function sketchField(): DialogField {
  const options = sketchOptions();
  return {
    key: 'sketch',
    type: 'select',
    label: 'Sketch',
    options,
    when: () => options.length > 1,
    onChange(sketch, cmd) {
      cmd.values.profiles = allProfiles(sketch);
      cmd.profileSketch = sketch;
    },
  };
}

/** Keeps the sketch in view while its areas are picked. */
export const showSketch = (cmd: Command): void => {
  cmd.profileSketch = cmd.values.sketch;
};

export function hideSketch(record: FeatureRecord): void {
  if (A.autoHideSketch !== false && record.sketch) A.hidden.sketches.add(record.sketch);
}
