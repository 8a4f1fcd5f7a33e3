// The tree of the design: each kind of row is one record, made from the state whenever it is drawn.
import { drawBrowser } from '../document/hooks';
import { massFor } from '../document/design-file/parts';
import { changeUnits } from '../document/units';
import { canvasMenu } from '../insert/canvas-menu';
import { displayCanvases } from '../display/canvases';
import { analysisRows } from '../inspect/rows';
import { applySelectionSet, setMenu } from '../selection/sets';
import { gridShown, showGrid } from '../shell/bars/view-settings';
import { A } from '../state';
import { activateComponent, choosePlane } from './choose';
import { flatPatternMenu, switchFlatPattern } from './hooks';
import { bodies, components, construction, joints, sketches } from './made';
import { originItemMenu, originMenu, rootMenu } from './menus';
import { folder, type Row, some } from './row';
import { gotoNamedView, viewMenu, viewsMenu } from './views';
import { rootEye } from './visibility';

/**
 * Everything here is read from `A` at the time of the call, so a change of state shows only after
 * the tree is drawn again.
 */
export const designRows = (): Row[] => {
  const { comps } = A.result;
  return [
    {
      key: 'root',
      label: rootLabel(),
      icon: 'doc',
      root: true,
      eye: rootEye(),
      dot: { title: 'Active', on: !comps.active, set: () => comps.active && activateComponent(null) },
      menu: rootMenu,
      // A function, so the rows below the root are made only when it is called.
      rows: () => [
        folder('settings', 'Document Settings', settings, { icon: 'gear' }),
        folder('views', 'Named Views', views, { menu: viewsMenu }),
        ...some(A.selSets, folder('selsets', 'Selection Sets', selectionSets)),
        folder('origin', 'Origin', origin, {
          eye: { hidden: !gridShown(), flip: () => showGrid(!gridShown()) },
          menu: originMenu,
        }),
        ...some([...A.sections, ...A.analyses], folder('analysis', 'Analysis', analysisRows)),
        ...some(A.canvases, folder('canvases', 'Canvases', canvases)),
        ...some(A.flatPatterns, {
          label: 'Flat Pattern',
          icon: 'flatpattern',
          selected: !!A.flatPattern,
          edit: switchFlatPattern,
          menu: flatPatternMenu,
        }),
        ...joints(),
        ...construction(),
        bodies(),
        sketches(),
        ...components(),
      ],
    },
  ];
};

/**
 * The configuration in use stands in brackets when there is more than one: with rows S and M and
 * `active` 1, a design named Bracket reads "Bracket (M)". An index past the end falls back to the
 * first row, and without a configuration the plain name remains.
 */
function rootLabel(): string {
  const { rows = [], active = 0 } = A.config ?? {};
  return rows.length > 1 ? `${A.docName} (${(rows[active] ?? rows[0]).name})` : A.docName;
}

/**
 * Any other design type, or none, is labelled as a hybrid design in `settings`.
 */
const KINDS_OF_DESIGN: Record<string, string> = { part: 'Part Design', assembly: 'Assembly Design' };

function settings(): Row[] {
  // Without a unit the design counts as millimetres. The mass unit, if none is chosen, follows
  // from the length unit, so the two shown always come from the same fallback.
  const unit = A.units || 'mm';
  return [
    {
      label: `Units: ${unit}, ${A.massUnit || massFor(unit)}`,
      icon: 'params',
      hint: 'Change Active Units',
      click: changeUnits,
    },
    { label: KINDS_OF_DESIGN[A.designType] ?? 'Hybrid Design', icon: 'doc' },
  ];
}

/**
 * The four fixed views come first and have no menu, as they cannot be changed here; the saved ones
 * follow in their stored order.
 */
const views = (): Row[] => [
  ...['Top', 'Front', 'Right', 'Home'].map(label => ({
    label,
    icon: 'views',
    // The label doubles as the key of the view in lower case, so "Top" asks for `top`; rewording a
    // label would change the view that is asked for.
    click: () => A.viewer.setView(label.toLowerCase()),
  })),
  ...A.namedViews.map(view => ({
    label: view.name,
    icon: 'views',
    // The record itself is passed, not its name, so two views of the same name stay apart.
    click: () => gotoNamedView(view),
    menu: () => viewMenu(view),
  })),
];

/**
 * The number in brackets counts the stored items of the set.
 */
const selectionSets = (): Row[] =>
  A.selSets.map(set => ({
    label: `${set.name} (${set.items.length})`,
    icon: 'select',
    click: () => applySelectionSet(set),
    menu: () => setMenu(set),
  }));

const origin = (): Row[] =>
  ['Origin', 'X', 'Y', 'Z', 'XY', 'XZ', 'YZ'].map(label => {
    // The length of the label tells planes from the rest: "XY" has two letters and is a plane, "X"
    // has one and becomes an axis, and "Origin" is picked out by name. A new label of two letters
    // would be taken for a plane.
    const plane = label.length === 2;
    return {
      label,
      icon: plane ? 'plane' : label === 'Origin' ? 'point' : 'axis',
      click: plane ? () => choosePlane(label) : undefined,
      // Points and axes have no click, but every row has a menu, which is chosen by the label.
      menu: () => originItemMenu(label),
    };
  });

// ---------- canvases

const canvases = (): Row[] =>
  A.canvases.map(canvas => ({
    label: canvas.name,
    icon: 'canvas',
    eye: flag(canvas, 'hidden', false, displayCanvases),
    menu: () => canvasMenu(canvas),
  }));

/** The eye of a record that holds its own switch. */
const flag = <K extends string>(
  record: { [key in K]?: boolean },
  key: K,
  shownWhen: boolean,
  apply: () => void,
): Row['eye'] => ({
  hidden: !!record[key] !== shownWhen,
  // The order matters: the record changes first, then the display follows it, and the tree is
  // drawn last because `hidden` was worked out when the row was made. For a canvas, a missing
  // `hidden` equals the `false` that means shown, so the first flip hides it.
  flip() {
    record[key] = !record[key];
    apply();
    drawBrowser();
  },
});
