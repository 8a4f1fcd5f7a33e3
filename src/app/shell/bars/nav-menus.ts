// What the menus of the navigation bar offer.
import { idleTick, type MenuItem, tickEntry } from '../../../ui/menu';
import { toast } from '../../../ui/messages';
import type { Viewer } from '../../../viewer';
import { displayFaceGroups } from '../../document/hooks';
import { A } from '../../state';
import { setNavOverride } from './nav-drag';
import { gridSettings, groundPlaneOffset, setIncrements } from './view-dialogs';
import {
  fitView, setEnvironment, setGraphics, setProjection, setViewports, setVS, showGrid, showKind, gridShown, toggleFullScreen,
} from './view-settings'; // biome-ignore format: a list

/** One of several: [value, label] pairs, the one in force ticked. */
const choices = <T>(rows: [T, string][], now: T, pick: (value: T, label: string) => void): MenuItem[] =>
  rows.map(([value, label]) => ({ label, check: value === now, run: () => pick(value, label) }));

/**
 * The first of each pair is what the viewer stores, the second what the menu shows; the lists
 * below are built the same way.
 */
const ORBITS: [Viewer['orbitMode'], string][] = [
  ['free', 'Free Orbit'],
  ['constrained', 'Constrained Orbit'],
];

/**
 * The mode is written straight to the viewer, and the tick is worked out when the menu is next
 * built.
 */
export const orbitMenu = (): MenuItem[] =>
  choices(ORBITS, A.viewer.orbitMode, mode => (A.viewer.orbitMode = mode));

/**
 * Lends the left button to zooming without marking a button on the bar as pressed, so the message
 * is what tells the user that a drag now zooms.
 */
function zoomWindow(): void {
  setNavOverride('zoom', false);
  toast('Drag in the viewport to zoom');
}

export const fitMenu = (): MenuItem[] => [
  { label: 'Fit', icon: 'fit', key: 'F6', run: fitView },
  { label: 'Zoom Window', icon: 'zoom', run: zoomWindow },
];

/**
 * The values are compared with the viewer's `visualStyle` for the tick and handed to `setVS`; one
 * that differs from what is stored there would leave the menu without a tick.
 */
const STYLES: [string, string][] = [
  ['shaded', 'Shaded'],
  ['hidden', 'Shaded with Hidden Edges'],
  ['edges', 'Shaded with Visible Edges Only'],
  ['wire', 'Wireframe'],
  ['wirehidden', 'Wireframe with Hidden Edges'],
  ['wirevis', 'Wireframe with Visible Edges Only'],
];
/**
 * The keys index `A.effects`, and choosing an entry flips that flag and calls nothing else.
 */
const EFFECTS: [string, string][] = [
  ['reflections', 'Ground Reflections'],
  ['shadows', 'Ground Shadows'],
  ['ao', 'Ambient Occlusion'],
  ['objshadow', 'Object Shadows'],
];
/** The kinds that can be hidden as a whole. */
const KINDS: [kind: string, label: string, entry?: typeof idleTick][] = [
  ['bodies', 'Bodies'],
  ['sketches', 'Sketches'],
  ['planes', 'Construction Planes'],
  ['axes', 'Construction Axes'],
  ['points', 'Construction Points'],
  ['jointorigins', 'Joint Origins'],
  ['joints', 'Joints', idleTick],
  ['pmi', 'PMI', idleTick],
  ['profiles', 'Sketch Profiles'],
  ['canvases', 'Canvases'],
  ['decals', 'Decals'],
  ['origins', 'Origin'],
  ['texture', 'Textures'],
  ['analysis', 'Analysis'],
  ['meshgroups', 'Mesh Face Groups'],
];
/**
 * "orthofaces" is a choice of its own beside the two plain projections, which is why the menu asks
 * `A.projection` before the viewer's own value.
 */
const PROJECTIONS: [string, string][] = [
  ['perspective', 'Perspective'],
  ['orthographic', 'Orthographic'],
  ['orthofaces', 'Perspective with Ortho Faces'],
];
/**
 * Ticked by comparison with `A.env`, so the first of each pair has to stay as it is stored, while
 * the labels are free to change.
 */
const ENVIRONMENTS: [string, string][] = [
  ['photobooth', 'Photobooth'],
  ['grey', 'Grey Room'],
  ['tranquil', 'Tranquility Blue'],
  ['infinity', 'Infinity Pool'],
  ['sharp', 'Sharp Highlights'],
  ['field', 'Field'],
  ['softlight', 'Soft Light'],
  ['plaza', 'Plaza'],
  ['cool', 'Cool Light'],
  ['drylake', 'Dry Lake Bed'],
  ['rim', 'Rim Highlights'],
  ['nordic', 'Nordic'],
  ['snow', 'Snow Field'],
  ['sunset', 'Sunset Sky'],
];
/**
 * Until a preset has been chosen, `displayMenu` ticks "balanced".
 */
const PRESETS: ['perf' | 'balanced' | 'quality', string][] = [
  ['perf', 'Performance'],
  ['balanced', 'Balanced'],
  ['quality', 'Quality'],
];

/** Face groups have a command for the same. */
const isSeen = (kind: string): boolean => (kind === 'meshgroups' ? A.showFaceGroups !== false : A.vis[kind]);

/**
 * Face groups keep their flag outside `A.vis`, so they need a path of their own; the other kinds
 * go through `showKind`.
 */
function flipKind(kind: string): void {
  if (kind === 'meshgroups') {
    // An unset flag counts as shown, because `isSeen` tests for anything but false. The first flip
    // therefore hides the groups, where a plain negation of undefined would have set them to shown
    // once more.
    A.showFaceGroups = !isSeen(kind);
    // Setting the flag alone changes nothing on screen, so the display has to be told.
    displayFaceGroups();
  } else showKind(kind, !A.vis[kind]);
}

/**
 * Built anew at each call. Entries made by `choices` hold a tick fixed at that time, while the
 * tick entries get functions that read the state and flip it. In the visibility list a kind may
 * bring its own kind of entry, as Joints and PMI do; the rest fall back to `tickEntry`.
 */
export const displayMenu = (): MenuItem[] => [
  ['Visual Style', choices(STYLES, A.viewer.visualStyle, setVS)],
  ['Environment', choices(ENVIRONMENTS, A.env, setEnvironment)],
  ['Graphics Preset', choices(PRESETS, A.gfx ?? 'balanced', setGraphics)],
  [
    'Effects',
    EFFECTS.map(([kind, label]) =>
      idleTick(
        label,
        () => A.effects[kind],
        () => (A.effects[kind] = !A.effects[kind]),
      ),
    ),
  ],
  [
    'Object Visibility',
    KINDS.map(([kind, label, entry = tickEntry]) =>
      entry(
        label,
        () => isSeen(kind),
        () => flipKind(kind),
      ),
    ),
  ],
  ['Camera', choices(PROJECTIONS, A.projection ?? A.viewer.projection, setProjection)],
  { label: 'Ground Plane Offset', run: groundPlaneOffset },
  '-',
  { label: 'Enter Full Screen', icon: 'viewports', key: 'Ctrl+Shift+F', run: toggleFullScreen },
];

/**
 * Snapping belongs to the sketcher, so its entry appears only while there is one; without that
 * test the tick would read a property of nothing. The layout grid goes through `showGrid`, whereas
 * the lock, the snapping and the incremental move are plain flags flipped in place.
 */
export const gridMenu = (): MenuItem[] => [
  tickEntry('Layout Grid', gridShown, () => showGrid(!gridShown())),
  idleTick('Layout Grid Lock', () => A.gridLock, () => (A.gridLock = !A.gridLock)),
  ...(A.sketcher ? [tickEntry('Snap to Grid', () => A.sketcher.snapGrid, () => (A.sketcher.snapGrid = !A.sketcher.snapGrid))] : []),
  { label: 'Grid Settings', icon: 'grid', run: gridSettings },
  '-',
  tickEntry('Incremental Move', () => A.incMove, () => (A.incMove = !A.incMove)),
  { label: 'Set Increments', icon: 'params', run: setIncrements },
]; // biome-ignore format: one entry a line

export const viewportsMenu = (): MenuItem[] =>
  choices(
    [
      [1, 'Single Viewport'],
      [2, 'Two Views'],
      [3, 'Three Views'],
      [4, 'Four Views'],
    ],
    A.viewports,
    setViewports,
  );
