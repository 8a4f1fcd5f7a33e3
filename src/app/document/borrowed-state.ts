// Fields that the document reads and that other folders own. Each moves to its owner's slice
// when that folder declares it.
import type { BodyLook, Viewer } from '../../viewer';
import { addState } from '../state';
import type { LengthUnit } from './types';

declare module '../state' {
  interface AppState {
    viewer: Viewer;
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
    routeSlack: number | null;
    costRates: any;
    analyses: any[];
    sections: any[];
    plasticRules: any;
    customMats: Record<string, number>;
    canvases: any[];
    scene: any;
    drawings: any[];
    motionLinks: any[];
    motionStudy: any;
    drive: Record<string, any>;
    panels: any[];
    panelCur: string | null;
    controls: any;
    ctSheet: string | null;
  }
}

addState({
  _scripting: 0,
  looks: {},
  smRules: {},
  smActive: null,
  flatPatterns: [],
  flatPattern: null,
  routeSlack: null,
  costRates: null,
  analyses: [],
  sections: [],
  plasticRules: null,
  customMats: {},
  canvases: [],
  scene: null,
  drawings: [],
  motionLinks: [],
  motionStudy: null,
  drive: {},
  panels: [],
  panelCur: null,
  controls: null,
  ctSheet: null,
});
