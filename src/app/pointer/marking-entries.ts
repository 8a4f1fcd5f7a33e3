// What the marking menu offers: a command in each direction, and a list that fits what the user does.
import type { MenuEntry, MenuItem } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { closeCommand, editFeature } from '../commands/dialog/open';
import { lastCommand } from '../commands/last-command';
import { isolation } from '../browser/menus';
import { showEverything } from '../browser/visibility';
import { saveFaceDXF } from '../exporters/dxf-files';
import { redo, undo, undoSteps } from '../document/undo';
import { deleteSelection, toggleVisSelected } from '../selection/bodies';
import { createSelectionSet } from '../selection/sets';
import { groups, item } from '../shell/menu-items';
import { workspaceMenu } from '../workspace/menu';
import { navButton } from '../shell/bars/navbar';
import { cmdInfo, runCommand } from '../shell/run';
import { A } from '../state';
import { findInTimeline } from '../timeline';
import { findInBrowser } from '../timeline/menus';
import { editorNow } from '../workspace/table';
import { take } from './drag-select';

export type Direction = 'E' | 'SE' | 'S' | 'SW' | 'W' | 'NW' | 'N' | 'NE';

export interface Wedge {
  label: string;
  icon?: string;
  /** A line drawing instead of a picture. */
  glyph?: string;
  run?: () => void;
  /** A menu of its own instead of an action. */
  sub?: () => MenuItem[];
  na?: boolean;
}

const sketching = () => A.mode === 'sketch';

function accept(): void {
  if (A.cmd) closeCommand(true);
  else A.sketcher.exit(true);
}

function cancel(): void {
  if (A.cmd) closeCommand(false);
  else if (sketching()) A.sketcher.escape();
  else take([], false);
}

// ---------- directions

const command = (id: string): Wedge => {
  const { name, icon, available } = cmdInfo(id);
  return { label: name, icon, na: !available, run: () => runCommand(id) };
};

const erase = () => (sketching() ? A.sketcher.deleteSelected() : (editorNow()?.remove ?? deleteSelection)());

export function wedges(): Record<Direction, Wedge> {
  const busy = !!A.cmd || sketching();
  const [back, forth] = undoSteps();
  const last = lastCommand();
  return {
    N: last ? { ...command(last), label: `Repeat ${cmdInfo(last).name}` } : { label: 'Repeat', na: true },
    NE: command('presspull'),
    E: busy
      ? { label: 'OK', glyph: 'check', run: accept }
      : { label: 'Redo', glyph: 'redo', na: !forth, run: redo },
    SE: command('hole'),
    S: { label: 'Sketch', sub: sketchMenu },
    SW: command('move'),
    W: busy
      ? { label: 'Cancel', glyph: 'close', run: cancel }
      : { label: 'Undo', glyph: 'undo', na: !back, run: undo },
    NW: { label: 'Delete', icon: 'delete', run: erase },
  };
}

const LATEST = 6;

function sketchMenu(): MenuItem[] {
  if (sketching())
    return groups(
      [finishSketch()],
      ['line', 'rect', 'circle', 'arc', 'polygon', 'slot', 'spline'],
      ['dimension', 'trim', 'offset', 'project'],
      ['construction'],
    );
  const latest = A.features.filter(f => f.type === 'sketch').slice(-LATEST);
  return groups(
    [item('Create Sketch', () => runCommand('sketch'), 'sketch')],
    latest.map(f => item(`Edit ${f.name || 'Sketch'}`, () => editFeature(f.id), 'sketch')),
  );
}

// ---------- the list

const finishSketch = () => item('Finish Sketch', () => A.sketcher.exit(true), 'finish');
const ok = (run?: () => void): MenuEntry => ({ label: 'OK', icon: 'finish', key: 'Return', run, na: !run });
const cancelItem = () => item('Cancel', cancel, 'delete', 'Esc');
const navigate = (name: string, label: string) =>
  item(label, () => navButton(name, document.getElementById('navbar')!), name);
const moveView = () => [navigate('pan', 'Pan'), navigate('zoom', 'Zoom')];
const showAll = () => item('Show All', showEverything, 'eye');

export function contextList(): MenuItem[] {
  if (sketching()) return sketchList();
  if (A.cmd) return [ok(accept), cancelItem()];
  return A.selection.length ? selectionList() : emptyList();
}

const sketchList = (): MenuItem[] =>
  groups(
    [ok(accept), cancelItem()],
    [...moveView(), navigate('lookat', 'Look At')],
    ['construction', 'sk_delete'],
    ['dimension', finishSketch()],
  );

function selectionList(): MenuItem[] {
  const [only, more] = A.selection;
  const face = !more && only.kind === 'face' ? only : null;
  const body = A.selection.map(one => ('body' in one ? one.body : null)).find(Boolean);
  return groups(
    [ok(), cancelItem()],
    ['presspull', 'extrude', 'fillet', 'chamfer', 'shell', 'hole'],
    ['move', 'delete', 'remove'],
    face
      ? [
          item('Save As DXF', () => saveFaceDXF(face), 'insdxf'),
          item('Save As DWG', () => saveFaceDXF(face, true), 'df_save'),
        ]
      : [],
    ['material', 'appearance', 'properties'],
    [
      item('Create Selection Set', createSelectionSet, 'select'),
      item('Show/Hide', toggleVisSelected, 'eye', 'V'),
      isolation(),
      showAll(),
      navigate('lookat', 'Look At'),
    ],
    [
      item('Find in Browser', () => findInBrowser('bodies')),
      ...(body ? [item('Find in Timeline', () => findInTimeline(body))] : []),
    ],
  );
}

function pickOrbitCentre(): void {
  A.pickOrbit = true;
  toast('Click a point to orbit around');
}

function emptyList(): MenuItem[] {
  const held = A.viewer.orbitMode !== 'free';
  return groups(
    [
      ok(),
      cancelItem(),
      ...moveView(),
      {
        label: 'Constrained Orbit',
        check: held,
        run: () => (A.viewer.orbitMode = held ? 'free' : 'constrained'),
      },
      item('Set Orbit Center', pickOrbitCentre, 'origin'),
      item('Reset Orbit Center', () => A.viewer.fit(), 'origin'),
    ],
    ['remove', showAll()],
    [
      A.isolated ? isolation() : { label: 'Unisolate', icon: 'eye', na: true },
      ['Workspace', workspaceMenu()],
    ],
    ['extrude', 'fillet', 'insertcomp', 'component', 'constrain'],
  );
}
