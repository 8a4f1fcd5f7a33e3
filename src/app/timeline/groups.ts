// Features of the timeline that are shown as one. A feature names its group; the groups have their own list.
import { freeName } from '../../base/names';
import { counted } from '../../base/words';
import type { FeatureRecord } from '../../engine/kernel/types';
import type { MenuItem } from '../../ui/menu';
import { ask, toast } from '../../ui/messages';
import { drawTimeline } from '../document/hooks';
import { rebuild } from '../document/rebuild';
import { markChanged } from '../document/title';
import type { TimelineGroup } from '../document/types';
import { changeSnapshots, snapshot } from '../document/undo';
import { A } from '../state';
import { openAboveBar } from './open-menu';

export const groupOf = (f: FeatureRecord): TimelineGroup | undefined =>
  f.group !== undefined && Object.hasOwn(A.tlGroups, f.group) ? A.tlGroups[f.group] : undefined;

/** First and last index of the features picked on the bar; [-1, -2] when there are none. */
export function tlRange(): [from: number, to: number] {
  const [a, b] = [A.tlSel, A.tlSel2].map(id => A.features.findIndex(f => f.id === id));
  if (a < 0) return [-1, -2];
  return b < 0 ? [a, a] : [Math.min(a, b), Math.max(a, b)];
}

export function createTimelineGroup() {
  const [from, to] = tlRange();
  if (from < 0) {
    return toast('Click a feature in the timeline first (shift-click another to pick a range)', 'err');
  }
  const id = `tg${Date.now().toString(36)}`;
  const picked = A.features.slice(from, to + 1);
  const ids = new Set(picked.map(f => f.id));
  everywhere(f => {
    if (ids.has(f.id)) f.group = id;
  });
  A.tlGroups[id] = { name: freeName('Group', Object.values(A.tlGroups)), collapsed: false };
  A.tlSel2 = null;
  redraw();
  toast(`Grouped ${counted(picked.length, 'feature')}`);
}

/** Groups are not undone, so every step has them. */
function everywhere(change: (f: FeatureRecord) => void): void {
  for (const f of A.features) change(f);
  changeSnapshots(change);
}

function redraw(): void {
  markChanged();
  drawTimeline();
}

export function switchGroup(group: TimelineGroup): void {
  group.collapsed = !group.collapsed;
  redraw();
}

async function rename(group: TimelineGroup): Promise<void> {
  const name = await ask('Group name', group.name);
  if (!name) return;
  group.name = name;
  redraw();
}

export function groupMenu(id: string, x: number, y: number): void {
  const group = A.tlGroups[id];
  const members = () => A.features.filter(f => f.group === id);
  const items: MenuItem[] = [
    {
      label: group.collapsed ? 'Expand Group' : 'Collapse Group',
      icon: 'folder',
      run: () => switchGroup(group),
    },
    { label: 'Rename', run: () => rename(group) },
    {
      label: 'Suppress / Unsuppress Group',
      run() {
        snapshot();
        const suppressed = !members().every(f => f.suppressed);
        for (const f of members()) f.suppressed = suppressed;
        rebuild();
      },
    },
    {
      label: 'Ungroup',
      run() {
        everywhere(f => {
          if (f.group === id) delete f.group;
        });
        delete A.tlGroups[id];
        redraw();
      },
    },
  ];
  openAboveBar(items, x, y);
}
