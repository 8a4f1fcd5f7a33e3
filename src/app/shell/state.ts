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
    priority: 'body' | 'face' | 'edge' | undefined;

    projection: string | undefined;
    viewports: number;
    /** What lights the model. */
    env: string;
    gfx: 'perf' | 'balanced' | 'quality' | undefined;
    /** Kinds of things that are shown at all. */
    vis: Record<string, boolean>;
    gridMode: 'adaptive' | 'fixed' | undefined;
    gridMinor: number;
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
  viewports: 1,
  env: 'photobooth',
  vis: {
    bodies: true,
    sketches: true,
    profiles: true,
    planes: true,
    axes: true,
    points: true,
    origins: true,
    texture: true,
  },
  gridMinor: 5,
  groundOffset: 0,
  incMove: true,
  incDist: 0.5,
  incAng: 1,
});
