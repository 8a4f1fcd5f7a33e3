// How the window shows itself: which panels, which toolbar tab, and the switches of its menus.
import { notes } from '../../ui/messages';
import { addState } from '../state';
import { readJson, writeStore } from './store';

export interface Layout {
  browser: boolean;
  comments: boolean;
  timeline: boolean;
  navbar: boolean;
  cube: boolean;
  data: boolean;
}

declare module '../state' {
  interface AppState {
    ui: Layout;
    notes: string[];
    uiZoom: { want: 'auto' | number; factor: number; auto: number; screen?: number; scale?: number };

    // Toolbar tabs; the design tab is kept while other workspaces are shown.
    tab: string;
    /** The open tab of each other workspace. */
    tabs: Record<string, string>;
    /** Renders in the view of the design workspace. */
    inCanvas: boolean;
    /** Each component is shown in a colour of its own. */
    compColors: boolean;

    /** Space runs the last command again unless this is false. */
    spaceRepeat: boolean | undefined;
    /** What a plain click takes: faces and edges, edges alone, or whole bodies. */
    priority: 'body' | 'face' | 'edge' | 'component' | undefined;
    componentDrag: boolean;

    projection: string | undefined;
    viewports: number;
    /** What lights the model. */
    env: string;
    gfx: 'perf' | 'balanced' | 'quality' | undefined;
    effects: Record<string, boolean>;
    /** Kinds of things that are shown at all. */
    vis: Record<string, boolean>;
    gridMode: 'adaptive' | 'fixed' | undefined;
    gridMinor: number;
    gridLock: boolean;
    groundOffset: number;
    /** Handles move in steps of `incDist` and `incAng`. */
    incMove: boolean;
    incDist: number;
    incAng: number;
  }
}

const LAYOUT: Layout = {
  browser: true,
  comments: true,
  timeline: true,
  navbar: true,
  cube: true,
  data: true,
};

const storedLayout = (): Layout => ({ ...LAYOUT, ...readJson('ui') });

export const saveUi = (layout: Layout): void => writeStore('ui', JSON.stringify(layout));

addState({
  ui: storedLayout(),
  notes,
  uiZoom: { want: 'auto', factor: 1, auto: 1 },
  tab: 'SOLID',
  tabs: {},
  inCanvas: false,
  compColors: false,
  componentDrag: true,
  viewports: 1,
  env: 'photobooth',
  effects: { reflections: false, shadows: false, ao: false, objshadow: false },
  vis: {
    bodies: true,
    sketches: true,
    planes: true,
    axes: true,
    points: true,
    jointorigins: true,
    joints: true,
    pmi: true,
    profiles: true,
    canvases: true,
    decals: true,
    origins: true,
    texture: true,
    analysis: true,
  },
  gridMinor: 5,
  gridLock: false,
  groundOffset: 0,
  incMove: true,
  incDist: 0.5,
  incAng: 1,
});
