// The menus of a feature and of the whole timeline.
import { clearRegenCache } from '../../engine/kernel';
import type { FeatureRecord } from '../../engine/kernel/types';
import type { MenuEntry, MenuItem } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { editFeature } from '../commands/dialog/open';
import { modelSettled } from '../document/background';
import { deleteFeature, renameFeature, switchSuppressed } from '../document/features';
import { drawBrowser } from '../document/hooks';
import { rebuild } from '../document/rebuild';
import { snapshot } from '../document/undo';
import { extrudeSketch, sketchWork } from '../browser/sketch-menu';
import { createSelectionSet } from '../selection/sets';
import { runCommand } from '../shell/run';
import { uiToggle } from '../shell/bars/view-settings';
import { A } from '../state';
import { createTimelineGroup, tlRange } from './groups';
import { featureIcon } from './icons';
import { openAboveBar } from './open-menu';
import { markerAt, rollTo } from './marker';

/** Without an action the entry is greyed. */
const entry = (label: string, run?: (() => void) | false, more: MenuEntry = {}): MenuEntry => ({
  label,
  run: run || undefined,
  na: !run,
  ...more,
});

/** A change of the timeline that one undo takes back. */
const step = (change: () => void) => () => {
  snapshot();
  change();
  rebuild();
};

export const suppressEntry = (f: FeatureRecord, what = ''): MenuEntry =>
  entry(`${f.suppressed ? 'Unsuppress' : 'Suppress'} ${what}`.trim(), () => switchSuppressed(f));

export function featureMenu(index: number, x: number, y: number): void {
  const f = A.features[index];
  const edit = (label: string, id: string, icon: string) => entry(label, () => editFeature(id), { icon });
  const items: MenuItem[] = [
    entry('Create Selection Set', createSelectionSet, { icon: 'select' }),
    ...(f.type === 'sketch' ? [extrudeSketch(f.id)] : []),
    '-',
    ...(f.type === 'sketch' ? sketchWork(f.id) : [edit('Edit Feature', f.id, featureIcon(f))]),
    ...(f.sketch ? [edit('Edit Profile Sketch', f.sketch, 'sketch')] : []),
    entry('Configure', () => runCommand('config'), { icon: 'config' }),
    '-',
    entry('Delete', () => deleteFeature(f.id), { icon: 'delete', key: 'Del' }),
    entry('Rename', () => renameFeature(f.id)),
    '-',
    entry('Roll Timeline Marker Here', () => rollTo(index + 1)),
    entry('Convert to DM Feature'),
    suppressEntry(f, 'Features'),
    entry(
      'Move to End',
      step(() => A.features.push(...A.features.splice(A.features.indexOf(f), 1))),
    ),
    entry('Create Group', () => groupFrom(f), { icon: 'folder' }),
    '-',
    entry('Find in Browser', () => findInBrowser(f.type === 'sketch' ? 'sketches' : 'bodies')),
    entry('Find in Window', () => A.viewer.fit()),
  ];
  openAboveBar(items, x, y);
}

function groupFrom(f: FeatureRecord): void {
  if (tlRange()[0] < 0) A.tlSel = f.id;
  createTimelineGroup();
}

export function findInBrowser(folder: string): void {
  A.expand.add(folder);
  drawBrowser();
}

/** Removes features on one side of the marker; those that stay are all evaluated. */
const removeFeatures = (from: number, count: number) =>
  step(() => {
    A.features.splice(from, count);
    A.marker = null;
  });

export function timelineMenu(x: number, y: number): void {
  const marker = markerAt();
  const rolledBack = marker < A.features.length;
  const items: MenuItem[] = [
    entry('Create Group', createTimelineGroup, { icon: 'folder' }),
    '-',
    entry('Delete all features before marker', rolledBack && marker > 0 && removeFeatures(0, marker)),
    entry('Delete all features after marker', rolledBack && removeFeatures(marker, A.features.length)),
    '-',
    entry('Capture Design History', undefined, { check: true }),
    entry('Show Timeline', () => uiToggle('timeline'), { check: A.ui.timeline }),
    entry('Compute All', computeAll, { icon: 'computeall', key: 'Ctrl+B' }),
  ];
  openAboveBar(items, x, y);
}

const compute = (done: () => string) => async () => {
  clearRegenCache();
  rebuild();
  if (!(await modelSettled())) return;
  const failed = Object.keys(A.result.errors).length;
  const trouble = failed ? ` — ${failed} with errors` : '';
  toast(`${done()} in ${A.lastRebuildMs} ms${trouble}`, failed ? 'err' : '');
};
export const computeAll = compute(() => `Computed ${A.features.length} features`);
/** The command of the toolbar. */
export const recomputeAll = compute(() => 'Recomputed every feature');
