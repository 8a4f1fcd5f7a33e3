// What a feature says about the parameters that it cannot follow.
import type { FeatureRecord } from '../../engine/kernel/types';
import { A } from '../state';
import { heldSizes } from './held';
import { missingParams } from './missing';

const END = ' is kept';

export const paramWarning = (f: FeatureRecord): string =>
  f.suppressed ? '' : [missingParams(f, A.params), heldSizes(f)].filter(Boolean).join(' · ');

/** That text, out of all the warnings of a feature. */
export const shownParamWarning = (warnings = ''): string =>
  warnings
    .split(' · ')
    .filter(text => text.endsWith(END))
    .join(' · ');
