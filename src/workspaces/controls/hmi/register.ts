// Operator screens in the editor.
import type { HmiSheet, HmiWidget } from '../../../engine/controls';
import {
  resizeScreen,
  SCREEN_BACKGROUND,
  SCREEN_LIVE_HINT,
  SCREEN_SIZES,
  screenSize,
  WIDGETS,
  type WidgetType,
} from '../../../engine/controls/screens';
import { choice, field, typed } from '../../../ui/form';
import { addActions, addSheetKind, on, type SheetSettings } from '../core';
import './hmi.css';
import { hmi, hmNewScreen, hmPlace } from './screens';
import { colourBox } from './widget-dialog';

/**
 * Trends and alarm lists count as moving whatever their tag holds; a motor counts only while its
 * bit is on, and other widgets do not count.
 */
const moves = ({ type, tag }: HmiWidget) =>
  type === 'trend' || type === 'alarms' || (type === 'motor' && hmi.view().bit(tag));

/**
 * The size travels as one text key, so a sheet 800 wide and 600 high looks up and selects
 * "800x600".
 */
function settings(sheet: HmiSheet): SheetSettings {
  const size = `${sheet.w}x${sheet.h}`;
  // A size from a file that is not in the list stays, unless another is chosen.
  const own: typeof SCREEN_SIZES = SCREEN_SIZES.some(([key]) => key === size)
    ? []
    : [[size, `${sheet.w} × ${sheet.h}`]];
  return {
    rows: [
      field('Screen size', choice('hm-screen', [...SCREEN_SIZES, ...own], size)),
      field('Background', colourBox('hm-bg', sheet.bg || SCREEN_BACKGROUND)),
    ],
    // Both values are read back by the ids that the rows above gave their inputs, so an id has to
    // change in both places.
    apply() {
      resizeScreen(sheet, typed('hm-screen'));
      sheet.bg = typed('hm-bg');
    },
  };
}

addSheetKind('hmi', {
  icon: 'hm_screen',
  note: ({ widgets }) => `screen · ${widgets.length}`,
  size: screenSize,
  svg: (sheet, print) => hmi.svg(sheet, print),
  overlay: () => hmi.overlay(),
  fitsWhole: true,
  hint: 'Operator screen: pick a widget from the HMI menu and click to place it. Drag to move, drag the orange corner to resize, double-click for its tag. Press Run to use the screen.',
  liveHint: SCREEN_LIVE_HINT,
  press: event => hmi.down(event),
  move: event => hmi.move(event),
  release: () => hmi.up(),
  key: event => hmi.key(event),
  onlyOwnKeys: true,
  disarm: () => (hmi.tool = null),
  deselect: () => (hmi.sel = null),
  moves: ({ widgets }) => widgets.some(moves),
  settings,
});

// Ends whatever the pointer holds on a screen when the editor lets go, by the same path as a
// normal release.
on.letGo.push(() => hmi.up());

// The action ids are built from the keys of WIDGETS, so the type "motor" answers to "hm_motor" and
// a new widget type gets its command without an edit here. Object.keys gives plain strings, hence
// the cast.
addActions({
  hm_screen: hmNewScreen,
  ...Object.fromEntries(Object.keys(WIDGETS).map(type => [`hm_${type}`, () => hmPlace(type as WidgetType)])),
});
