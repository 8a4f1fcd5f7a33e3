// What a right-click on a row offers.
import { type MenuItem, menuHooks } from '../../ui/menu';
import { ask, toast } from '../../ui/messages';
import { renderDialog } from '../commands/dialog/dialog';
import { editFeature } from '../commands/dialog/open';
import { saveDesign, saveVersion } from '../document/commands';
import { deleteEmpty, deleteFeature, renameFeature } from '../document/features';
import { bodyName } from '../document/names';
import { orSay } from '../document/say';
import { featureBehind } from '../document/timeline';
import { changeTree } from '../document/title';
import { visibleBodies } from '../document/visible';
import { exportDialog } from '../exporters/dialogs';
import { exportAs } from '../exporters/export-as';
import { saveSketchDXF } from '../exporters/dxf-files';
import { deleteSelection, selectedBodies } from '../selection/bodies';
import { createSelectionSet } from '../selection/sets';
import { showHistory } from '../shell/windows/history';
import { groups, item, never } from '../shell/menu-items';
import { runCommand } from '../shell/run';
import { gridShown, showGrid, showKind } from '../shell/bars/view-settings';
import { A } from '../state';
import { findInTimeline } from '../timeline';
import { suppressEntry } from '../timeline/menus';
import { withEditor } from '../workspace/editors';
import { driveJoint } from './hooks';
import { activateComponent, choosePlane, sketchOn } from './choose';
import { select } from '../selection/select';
import { moveToGroup, newGroup } from './groups';
import { detailMenu, opacityMenu } from './look-menus';
import { extrudeSketch, sketchDisplay, sketchWork, sliceSketch } from './sketch-menu';
import { eyeOf, hideSketches, isolate, rootEye, showAgain, unisolate } from './visibility';

const createSet = () => item('Create Selection Set', createSelectionSet, 'select');
const findAll = (label = 'Find in Window') => item(label, () => A.viewer.fit());
/**
 * The id may be that of a body. The feature that `featureBehind` finds for it is looked up in the
 * timeline, or the id itself when it finds none.
 */
const inTimeline = (id: string) =>
  item('Find in Timeline', () => findInTimeline(featureBehind(id)?.id ?? id));
/**
 * Takes any object with a `flip`, so a row can pass the very eye it shows.
 */
const showHide = ({ flip }: { flip: () => void }) => item('Show/Hide', flip, 'eye', 'V');
const edit = (id: string, icon: string, label = 'Edit Feature') => item(label, () => editFeature(id), icon);
/**
 * The default removes the feature by its id. `componentMenu` passes a function of its own, because
 * there the bodies have to go.
 */
const ofFeature = (id: string, remove = deleteFeature) => [
  item('Delete', () => remove(id), 'delete', 'Del'),
  item('Rename', () => renameFeature(id)),
];

// ---------- the design

function showAllBodies(): void {
  // The set is emptied before `showAgain`, which takes no argument and so has only the shared
  // state to go by.
  A.hidden.bodies.clear();
  showAgain();
}

const NO_DIRECT_MODE =
  'Kelderon keeps the timeline; use Fill Hole, Press Pull and Offset Face to edit any body directly';

/**
 * Without body keys, `detailMenu` and `opacityMenu` tick nothing and change all bodies of the
 * result.
 */
export const rootMenu = (): MenuItem[] =>
  groups(
    [
      never('Add To Assembly', 'insertcomp'),
      'component',
      never('Create Drawing', 'drawing'),
      createSet(),
      'config',
      'rigid',
      item('Create Version', saveVersion, 'save'),
      'contactsets',
    ],
    [
      'material',
      'appearance',
      'properties',
      item('Export…', exportDialog, 'print3d'),
      item('Save Copy As', () => saveDesign(true)),
      item('History', showHistory, 'history'),
    ],
    [
      detailMenu(),
      showHide(rootEye()),
      item('Show All Components', showAllBodies, 'eye'),
      item('Show All Bodies', showAllBodies, 'eye'),
      opacityMenu(),
      findAll('Find In Window'),
    ],
    [item('Change to Direct Modeling', () => toast(NO_DIRECT_MODE))],
  );

/**
 * The current state is read at the click, not when the menu is built, so the entry flips whatever
 * holds at that moment.
 */
const flipGrid = (label = 'Show/Hide') => item(label, () => showGrid(!gridShown()));

const flipPlanes = () => showKind('planes', !A.vis.planes);

export const originMenu = (): MenuItem[] => [
  createSet(),
  flipGrid(),
  item('Show All', () => showGrid(true)),
  item('Show/Hide Planes', flipPlanes),
  flipGrid('Show/Hide Axes'),
  findAll(),
];

/**
 * The command has to be running before the plane is chosen, since the choice is meant for its
 * dialog. If it did not start, nothing is chosen.
 */
function offsetFrom(plane: string): void {
  runCommand('offplane');
  if (A.cmdId === 'offplane' && A.cmd) choosePlane(plane);
}

/**
 * The length of the name tells planes from the rest: a name of two letters such as XY gets the
 * sketch and offset entries, while a single letter such as X gets only the last three.
 */
export const originItemMenu = (name: string): MenuItem[] => [
  ...(name.length === 2
    ? [item('Create Sketch', () => runCommand('sketch')), item('Offset Plane', () => offsetFrom(name))]
    : []),
  createSet(),
  flipGrid(),
  findAll(),
];

// ---------- what features have made

export const planeMenu = (id: string): MenuItem[] =>
  groups(
    [
      item('Create Sketch', () => sketchOn(id), 'sketch'),
      item('Offset Plane', () => offsetFrom(id), 'offplane'),
    ],
    [edit(id, 'offplane'), createSet()],
    ofFeature(id),
    [showHide(eyeOf('planes', [id])), findAll(), inTimeline(id)],
  );

/**
 * Starts the command first and stops if it is not the one running afterwards, so the axis never
 * lands in the values of another command. The dialog is then drawn again to show the pick, and
 * `update` follows with the axis already in place.
 */
function revolveAround(id: string): void {
  runCommand('revolve');
  if (A.cmdId !== 'revolve' || !A.cmd) return;
  A.cmd.values.axisPick = [{ kind: 'axis', id }];
  renderDialog();
  A.cmd.update();
}

export const axisMenu = (id: string): MenuItem[] =>
  groups(
    [edit(id, 'axis'), item('Revolve around this axis', () => revolveAround(id), 'revolve')],
    ofFeature(id),
    [showHide(eyeOf('axes', [id]))],
  );

export const pointMenu = (id: string): MenuItem[] =>
  groups([edit(id, 'point')], ofFeature(id), [showHide(eyeOf('points', [id]))]);

/**
 * The joint is driven inside a callback to `withEditor`, not directly, so the assembly editor
 * decides when `driveJoint` runs. Drive and Animate differ only in the last argument.
 */
const drive = (id: string, label: string, swinging: boolean) =>
  item(label, () => withEditor('assembly', () => driveJoint(id, swinging)), 'drive');

/**
 * The id must belong to an entry of `A.features`, as the `!` below takes for granted. The rows
 * from `joints` keep to this, being made from that same list.
 */
export const jointMenu = (id: string): MenuItem[] =>
  groups(
    [edit(id, 'joint', 'Edit Joint'), drive(id, 'Drive Joint', false), drive(id, 'Animate Joint', true)],
    [suppressEntry(A.features.find(f => f.id === id)!), ...ofFeature(id)],
  );

/**
 * `bodies` holds the keys of the component's bodies as they were when its row was made, and may be
 * empty.
 */
export function componentMenu(id: string, bodies: string[]): MenuItem[] {
  const active = A.result.comps.active === id;
  const selectAll = () => select(bodies.map(body => ({ kind: 'body', body, comp: id })));
  // Takes over the look of the command's usual entry but replaces its `run`, which has to stand
  // after the spread. That way the bodies of the component are selected before the command starts
  // and reads the selection.
  const forBodies = (command: string): MenuItem => ({
    ...menuHooks.command(command),
    run() {
      selectAll();
      runCommand(command);
    },
  });
  // A component without bodies has nothing to select, so it is deleted by its id. Otherwise its
  // bodies are selected and the selection is deleted; without selecting first, whatever was picked
  // before would go instead.
  const remove = () => {
    if (!bodies.length) return deleteEmpty(id);
    selectAll();
    deleteSelection();
  };
  // The active component shows a tick, and choosing the entry again passes null, so that none is
  // active.
  return groups(
    [{ label: 'Activate', check: active, run: () => activateComponent(active ? null : id) }, 'component'],
    ['joint', 'asbuilt', 'rigid'],
    ['move', 'material', 'appearance', 'properties'].map(forBodies),
    [showHide(eyeOf('bodies', bodies)), item('Isolate', () => isolate(bodies), 'eye'), opacityMenu(bodies)],
    ofFeature(id, remove),
  );
}

// ---------- bodies and sketches

export const bodiesMenu = (eye: { flip: () => void }): MenuItem[] =>
  groups(
    [item('New Body Group', () => newGroup('bodies', selectedBodies()), 'folder'), createSet()],
    [showHide(eye), item('Show All', showAllBodies, 'eye')],
  );

/**
 * Which of the two is offered is settled when the menu is built, but the bodies to isolate are
 * read at the click.
 */
export const isolation = () =>
  A.isolated ? item('Unisolate', unisolate, 'eye') : item('Isolate', () => isolate(selectedBodies()), 'eye');

/**
 * The new name is kept in `A.names` under the body key, not in the body record. An empty or
 * cancelled answer changes nothing, and the field starts with the name now shown, or with Body if
 * the key is no longer in the result.
 */
async function renameBody(key: string): Promise<void> {
  const body = A.result.bodies.find(one => one.key === key);
  const name = await ask('Name', body ? bodyName(body) : 'Body');
  if (!name) return;
  changeTree(() => (A.names[key] = name));
}

/** The pointer goes through an unselectable body; its row in the tree still selects it. */
const selectable = (body: string): MenuItem => ({
  label: 'Selectable/Unselectable',
  check: !A.unselectable.has(body),
  run() {
    // `delete` returns true only if the body was in the set, so this one line flips the state: a
    // body that was there is taken out, and one that was not is put in.
    if (!A.unselectable.delete(body)) A.unselectable.add(body);
    select([]);
  },
});

/** In the menu of one body, few expect the others in the file. */
async function saveAsMesh(): Promise<void> {
  // Counted before the export is awaited, so the message tells what was visible at the start. It
  // appears only if `exportAs` reports success and there was more than one: with three bodies it
  // says 3, with a single one nothing.
  const { length } = visibleBodies();
  if ((await exportAs('stl')) && length > 1)
    toast(`${length} visible bodies are in the file. To save one alone, isolate it first`);
}

/**
 * Building this menu changes the selection, so call it only when the menu is really being opened,
 * as the row does on a right-click.
 */
export function bodyMenu(body: string): MenuItem[] {
  // Has to come first: Isolate and Delete below name no body and work on whatever is selected.
  select([{ kind: 'body', body }]);
  return groups(
    [moveToGroup('bodies', body), createSet()],
    ['move', 'compfrombodies', item('Save As Mesh', () => orSay(saveAsMesh()), 'insmesh')],
    ['material', 'appearance', 'properties'],
    [showHide(eyeOf('bodies', [body])), isolation(), selectable(body), opacityMenu([body]), detailMenu(body)],
    [item('Find in Window', () => A.viewer.fitBody(body), 'fit'), inTimeline(body)],
    [item('Delete', deleteSelection, 'delete', 'Del'), 'remove', item('Rename', () => renameBody(body))],
  );
}

/**
 * Sketches can be hidden together or one by one, so both are undone here, and `showAgain` comes
 * last, when the state is complete.
 */
function showAllSketches(): void {
  hideSketches(false);
  A.hidden.sketches.clear();
  showAgain();
}

/**
 * Unlike New Body Group, a new sketch group is started without passing any selected items.
 */
export const sketchesMenu = (eye: { flip: () => void }): MenuItem[] =>
  groups(
    [item('New Sketch Group', () => newGroup('sketches'), 'folder'), createSet()],
    [showHide(eye), item('Show All', showAllSketches, 'eye')],
  );

/**
 * Selects nothing, unlike `bodyMenu`. The entries for extruding, editing, exporting and display
 * get the id handed to them instead. DXF and DWG share one function, told apart by its second
 * argument.
 */
export const sketchMenu = (id: string): MenuItem[] =>
  groups(
    [moveToGroup('sketches', id)],
    [createSet(), extrudeSketch(id), item('Offset Plane', () => runCommand('offplane'), 'offplane')],
    [...sketchWork(id), item('Slice Sketch', () => sliceSketch(id)), 'config'],
    [
      item('Export DXF', () => saveSketchDXF(id), 'insdxf'),
      item('Export DWG', () => saveSketchDXF(id, true), 'df_save'),
    ],
    ofFeature(id),
    [...sketchDisplay(id), showHide(eyeOf('sketches', [id]))],
    [findAll(), inTimeline(id)],
  );
