// The pages about schematics and circuit boards.
import { FOLDER, type PrefPage, sel, WIDE } from '../rows';

/**
 * Opens the default folders on the directories page. It ends in a separator because the rows
 * append the last part directly, as in `${BASE}libraries`; without it the two names would run
 * together. Backslashes are doubled here and in the template strings, so `ngspice\\bin` stands for
 * one separator between the two folders.
 */
const BASE = 'C:\\Kelderon\\Electronics\\';
/**
 * Shared by two radio rows that start differently: 'Light' for schematics, 'Dark' for boards. A
 * radio row names its default as its fifth element, so the order here decides only the order of
 * the choices. The default has to be spelled exactly like one of these texts, which the test of
 * the tables checks.
 */
const THEMES = ['Dark', 'Light'];
/**
 * The default that `defaultsOf` reads is the text itself, not a position. If 'Small' were renamed
 * here, both rows that start with it would need the new text, and a stored record that holds
 * 'Small' would still lay the old word over the new default.
 */
const CURSORS = ['Small', 'Large'];
/**
 * For the grid of schematics, whose sizes start in inches. In a 'numu' row the last element, not
 * the first unit of the list, is the default. No test compares that unit with the list, so the two
 * are kept in step by hand.
 */
const INCH_FIRST = ['inch', 'mm', 'mil', 'mic'];
/**
 * The same four units as above in another order, for the grid of boards. A 'numu' row stands for
 * two keys: 'eg.pcbAlt' with 5 and 'mil' gives 'eg.pcbAlt' = 5 and 'eg.pcbAlt.u' = 'mil'. Number
 * and unit are therefore stored apart, and no other row may use a key that ends in '.u' after one
 * of these.
 */
const MIL_FIRST = ['mil', 'inch', 'mm', 'mic'];
/**
 * Serves the four copper sizes on the page of default values, all given in mil. The thickness of
 * the board has a list of its own that begins with mm, since it starts as 1.6 mm. Changing a
 * default unit means converting its number too: the trace width of 10 mil would otherwise become
 * 10 mm.
 */
const COPPER = ['mil', 'mm', 'inch'];

/**
 * Page names share one space with the other page tables: they are spread into one record, where a
 * repeated name would replace the earlier page. Preference keys must be unique as well, across
 * pages; the drill page and the directories page both use the 'ed.' prefix, so check both before
 * adding one. Slider numbers run minimum, maximum, default: 0, 100, 8 makes 'el.popularity' start
 * at 8. Rows held by a 'custom' row still yield defaults, while one without rows, such as
 * 'themeColours', yields none. Text rows keep text: 'el.minText' starts as '3', not as a number.
 */
export const ELECTRONICS_PAGES: Record<string, PrefPage> = {
  electronics: {
    head: 'Preferences for Electronics',
    rows: [
      ['hsec', 'Schematic'],
      ['radio', 'el.schTheme', 'Theme:', THEMES, 'Light'],
      ['radio', 'el.schCursor', 'Cursor:', CURSORS, 'Small'],
      ['radio', 'el.groupAnn', 'Notes of groups:', ['On', 'Off'], 'On'],
      ['hsec', 'PCB'],
      ['radio', 'el.pcbTheme', 'Theme:', THEMES, 'Dark'],
      ['radio', 'el.pcbCursor', 'Cursor:', CURSORS, 'Small'],
      ['lchk', 'el.boardShape', 'Draw the outline of the board', true],
      ['hsec', 'Misc'],
      ['lchk', 'el.vectorFont', 'Draw every text with lines', false],
      ['lchk', 'el.limitZoom', 'Limit the zoom to the drawing', true],
      ['lchk', 'el.legacyCmd', 'Commands of earlier versions', false],
      ['lchk', 'el.inference', 'Guide lines while placing', true],
      ['ltxt', 'el.wheelZoom', 'Zoom of one wheel step', '1.2'],
      ['ltxt', 'el.textEditor', 'Text editor', ''],
      [
        'slider',
        'el.popularity',
        'Parts Popularity Threshold',
        0,
        100,
        8,
        { ends: ['0', '100'], shown: 'below' },
      ],
      ['hsec', 'Vertical text'],
      ['radio', 'el.verticalText', 'Reads:', ['Up', 'Down'], 'Up'],
    ],
  },
  ecolor: {
    head: 'Color Preferences for Electronics',
    rows: [
      ['hsec', 'Theme'],
      ['custom', 'themeColours'],
      ['hsec', 'Highlight'],
      ['slider', 'el.highlight', '', 0, 100, 50, { ends: ['Darker', 'Brighter'], shown: 'percent' }],
      ['lchk', 'el.highContrast', 'High contrast', false],
      ['slider', 'el.hue', 'Hue:', 0, 360, 10, { inline: true }],
      ['custom', 'resetHighlight'],
      ['hsec', 'PCB Constraints and Routing'],
      ['lchk', 'el.unfinishedFill', 'Mark routes that are not finished', true],
      ['custom', 'unfinishedFill'],
      ['lchk', 'el.liveDrc', 'Check the design rules while routing', true],
      ['custom', 'errorFill'],
    ],
  },
  emisc: {
    head: 'Misc Preferences for Electronics',
    rows: [
      [
        'custom',
        'twoColumns',
        [
          ['lchk', 'el.beep', 'Beep on errors', true],
          ['lchk', 'el.checkConnects', 'Check connections of placed parts', true],
          ['lchk', 'el.optimizing', 'Join wires that lie in line', true],
          ['lchk', 'el.ratsnest', 'Pour polygons with the airwires', false],
          ['lchk', 'el.multithread', 'Use several cores', false],
          ['lchk', 'el.padNames', 'Names of pads', true],
          ['lchk', 'el.sigPads', 'Names of signals on pads', true],
          ['lchk', 'el.sigTraces', 'Names of signals on traces', true],
          ['lchk', 'el.viaLen', 'Lengths of vias', true],
          ['lchk', 'el.drills', 'Drill holes', true],
          ['lchk', 'el.autoEnd', 'End a net at a pin', true],
          ['lchk', 'el.autoJunction', 'Place junctions automatically', true],
          ['lchk', 'el.groupCmd', 'Commands act on the group', true],
          ['lchk', 'el.gpu', 'Draw with the graphics card', true],
          ['txt', 'el.minText', 'Smallest text', '3', { after: 'pixel' }],
          ['txt', 'el.minGrid', 'Smallest grid', '5', { after: 'pixel' }],
          ['txt', 'el.catch', 'Reach of a click', '5', { after: '%' }],
          ['txt', 'el.select', 'Reach of a choice', '2', { after: '%' }],
          ['txt', 'el.snapLen', 'Snap distance', '20 mil'],
          ['txt', 'el.xrefLabel', 'References of labels', '%F%N/%S.%C%R'],
          ['txt', 'el.xrefPart', 'References of parts', '/%S.%C%R'],
        ],
      ],
    ],
  },
  egrid: {
    head: 'Preferences that set default grid settings and units used in new electronics designs',
    rows: [
      ['sec', 'Schematic & Symbols'],
      ['chk', 'eg.schGrid', 'Show the grid in schematics', false],
      ['chk', 'eg.symGrid', 'Show the grid in symbols', true],
      ['numu', 'eg.schSize', 'Size', 0.1, INCH_FIRST, 'inch'],
      ['txt', 'eg.schMult', 'Multiple', '1', WIDE],
      ['numu', 'eg.schAlt', 'Alt', 0.01, INCH_FIRST, 'inch'],
      ['gap'],
      ['sec', '2D PCB & Footprints'],
      ['chk', 'eg.pcbGrid', 'Show the grid on boards', false],
      ['chk', 'eg.fpGrid', 'Show the grid in footprints', true],
      ['numu', 'eg.pcbSize', 'Size', 50, MIL_FIRST, 'mil'],
      ['txt', 'eg.pcbMult', 'Multiple', '1', WIDE],
      ['numu', 'eg.pcbAlt', 'Alt', 5, MIL_FIRST, 'mil'],
    ],
  },
  evalues: {
    head: 'Preferences that set default values used in new electronics designs',
    rows: [
      ['sec', 'Schematic'],
      sel('ev.sheet', 'Sheet', ['A4 landscape', 'A4 portrait', 'A3 landscape', 'Letter landscape']),
      ['numu', 'ev.wireWidth', 'Wire width', 0.1, ['inch', 'mm', 'mil'], 'inch'],
      ['sec', '2D PCB'],
      ['numu', 'ev.traceWidth', 'Trace width', 10, COPPER, 'mil'],
      ['numu', 'ev.viaDia', 'Via diameter', 24, COPPER, 'mil'],
      ['numu', 'ev.viaDrill', 'Via drill', 12, COPPER, 'mil'],
      ['numu', 'ev.clearance', 'Clearance', 6, COPPER, 'mil'],
      ['numu', 'ev.boardThickness', 'Board thickness', 1.6, ['mm', 'mil', 'inch'], 'mm'],
    ],
  },
  edrill: {
    head: 'Preferences that control drill symbol defaults used in new electronics designs',
    rows: [
      [
        'custom',
        'drillLegend',
        [
          ['txt', 'ed.dia', 'Diameter', '80 mil'],
          ['txt', 'ed.width', 'Width', '1 mil'],
        ],
      ],
    ],
  },
  edir: {
    head: 'Preferences that sets directories used in electronics documents',
    rows: [
      ['txt', 'ed.lib', 'Libraries', `${BASE}libraries`, FOLDER],
      ['txt', 'ed.rules', 'Design rules', `${BASE}design rules`, FOLDER],
      ['chk', 'ed.rulesLib', 'Also the rules that come with Kelderon', true],
      ['txt', 'ed.ulp', 'User programs', `${BASE}ulps`, FOLDER],
      ['chk', 'ed.ulpLib', 'Also the programs that come with Kelderon', true],
      ['txt', 'ed.scripts', 'Scripts', `${BASE}scripts`, FOLDER],
      ['chk', 'ed.scriptsLib', 'Also the scripts that come with Kelderon', true],
      ['txt', 'ed.cam', 'CAM jobs', `${BASE}cam`, FOLDER],
      ['chk', 'ed.camLib', 'Also the jobs that come with Kelderon', true],
      ['txt', 'ed.sim', 'Circuit simulator', `${BASE}ngspice\\bin`, FOLDER],
      ['txt', 'ed.spice', 'SPICE models', `${BASE}spice`, FOLDER],
    ],
  },
  e3d: {
    head: '3D PCB Preferences for Electronics',
    rows: [['chk', 'e3.autoOpen', 'Open the 3D board with the design', false]],
  },
};
