// Fields that the document reads and that other folders own. Each moves to its owner's slice
// when that folder declares it.
import type { BodyLook, Viewer } from '../../viewer';
import '../sheet-metal/state';
import { addState } from '../state';
import type { LengthUnit } from './types';

declare module '../state' {
  interface AppState {
    viewer: Viewer;
    defaultUnits: LengthUnit | undefined;
    /** How many scripts are running. */
    _scripting: number;
    looks: Record<string, BodyLook>;
    costRates: any;
    analyses: any[];
    sections: any[];
    plasticRules: any;
  }
}

addState({
  _scripting: 0,
  looks: {},
  costRates: null,
  analyses: [],
  sections: [],
  plasticRules: null,
});
