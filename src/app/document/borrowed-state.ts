// Fields that the document reads and that other folders own. Each moves to its owner's slice
// when that folder declares it.
import type { BodyLook, Viewer } from '../../viewer';
import '../inspect/state';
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
  }
}

addState({
  _scripting: 0,
  looks: {},
});
