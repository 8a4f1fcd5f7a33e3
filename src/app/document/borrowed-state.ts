// Fields that the document reads and that other folders own. Each moves to its owner's slice
// when that folder declares it.
import type { BodyLook } from '../../viewer/types';
import { addState } from '../state';
import type { LengthUnit } from './types';

declare module '../state' {
  interface AppState {
    viewer: any;
    sketcher: any;
    /** Unset at start, which counts as "design". */
    workspace: string | undefined;
    defaultUnits: LengthUnit | undefined;
    /** How many scripts are running. */
    _scripting: number;
    looks: Record<string, BodyLook>;
    smRules: Record<string, any>;
    smActive: string | null;
    flatPatterns: any[];
    flatPattern: any;
  }
}

addState({
  _scripting: 0,
  looks: {},
  smRules: {},
  smActive: null,
  flatPatterns: [],
  flatPattern: null,
});
