// The pages about the program as a whole, and about designing.
import { DISABLED, FOLDER, type PrefPage, sel, WIDE } from '../rows';

/**
 * Each text lists three gestures in the order of the row's label: pan, zoom, orbit. The first
 * reads as middle drag to pan, wheel to zoom and Shift + middle drag to orbit. `sel` takes the
 * first entry as the default, so putting another one on top changes the setup for a record that
 * has none stored. The whole text is the value, which means that code comparing it must use the
 * same spelling, commas included.
 */
const MOUSE = [
  'Middle drag, wheel, Shift + middle drag',
  'Shift + middle drag, wheel, middle drag',
  'Ctrl + middle drag, wheel, middle drag',
  'Middle drag, wheel, right drag',
  'Shift + right drag, wheel, right drag',
  'Right drag, wheel, middle drag',
];
/**
 * Two rows share this list, one for scripts and one for add-ins. Each has its own key, so the
 * choices are independent, but both defaults come from the first entry. Moving 'Python' to the
 * front would change both from 'Prompt' at once.
 */
const SCRIPT_LANGUAGES = ['Prompt', 'Python', 'JavaScript'];
/**
 * Fills the second and third lists of 'cfg.display', which is one row with three lists. Its
 * defaults come from a parallel array, not from the first choices, and are numbered from zero:
 * 'cfg.display.0' is 'Configuration Name', while 'cfg.display.1' and 'cfg.display.2' are 'None'. A
 * fourth list would need a fourth default, because `defaultsOf` walks only the array of defaults.
 * Both places hold the same array object, so changing it in place would alter both lists.
 */
const SECOND_NAME = ['None', 'Configuration Name', 'Component Name'];
/**
 * Passed as a function, which the `after` of a row allows next to plain text. The global is
 * therefore looked up when the function is called, not when this module loads, and a host object
 * that is set in between still counts. The choice rests on whether that global is truthy; the port
 * number plays no part in it.
 */
const serverState = () =>
  globalThis.kelderonHost ? 'MCP server is running' : 'MCP server runs in the desktop app';

/**
 * Rows made with `sel` start at their first choice, so the order of the options is part of the
 * data: 'general.theme' starts as 'Match Device Theme', and sorting the list would make it 'Dark'.
 * A default that is not first needs a written-out 'sel' row. The port of the server spreads
 * `DISABLED` into a new object before adding its state and copy button, which leaves the shared
 * constant as it is for other rows. A disabled row still has its default, here 7777. The exposure
 * slider gives -10, 10, 0: minimum, maximum, then the default.
 */
export const GENERAL_PAGES: Record<string, PrefPage> = {
  general: {
    head: 'Preferences controlling general UI behavior',
    rows: [
      sel('general.lang', 'User language', ['English | English']),
      sel('general.theme', 'Theme', ['Match Device Theme', 'Dark', 'Light']),
      sel('general.gfxdriver', 'Graphics driver', ['Auto-select', 'Graphics card', 'Software']),
      sel('general.startup', 'Show at start', ['Home', 'An empty design']),
      ['num', 'general.offlineDays', 'Days without a connection', 15],
      sel(
        'general.purpose',
        'Used for',
        ['Design, Manufacturing, Electronics', 'Design', 'Manufacturing', 'Electronics'],
        WIDE,
      ),
      sel('general.designType', 'Default design type', ['Hybrid Design', 'Part Design', 'Assembly Design']),
      ['chk', 'general.plusTab', 'Plus button opens the home screen', false],
      ['chk', 'general.newShortcuts', 'New keyboard shortcuts', false],
      ['chk', 'general.autoSaveClose', 'Save when a design closes', true],
      ['num', 'general.autosaveMin', 'Automatic recovery backup interval (minutes)', 5],
      sel('general.orient', 'Default orientation', ['Z up', 'Y up']),
      ['chk', 'general.tooltips', 'Show tooltips', true],
      ['chk', 'general.cmdPrompt', 'Show the command prompt', true],
      ['chk', 'general.defaultMeasure', 'Measure the selection at once', true],
      ['chk', 'general.inCmdErrors', 'Show errors inside commands', true],
      sel('general.mouse', 'Mouse setup (pan, zoom, orbit)', MOUSE, WIDE),
      sel('general.orbit', 'Default Orbit type', ['Constrained Orbit', 'Free Orbit']),
      ['chk', 'general.reverseZoom', 'Reverse zoom direction', false],
      ['chk', 'general.revOrbit', 'Reverse orbit direction', false],
      ['chk', 'general.revPan', 'Reverse pan direction', false],
      ['chk', 'general.cameraPivot', 'Enable camera pivot', true],
      sel('general.cubeSize', 'View cube size', ['Automatic', 'Tiny', 'Small', 'Normal', 'Large']),
      ['chk', 'general.gestures', 'Touch gestures move the view', true],
      ['chk', 'general.touchpad', 'Touchpad moves the view', false],
      ['chk', 'general.spaceRepeat', 'Spacebar repeats last command', true],
    ],
  },
  api: {
    head: 'Preferences for Scripting and Programming',
    rows: [
      sel('api.scriptLang', 'Language of new scripts', SCRIPT_LANGUAGES, WIDE),
      sel('api.addinLang', 'Language of new add-ins', SCRIPT_LANGUAGES, WIDE),
      ['txt', 'api.path', 'Folder of scripts and add-ins', 'C:\\Kelderon\\API', FOLDER],
      ['num', 'api.debugPort', 'Debugging port', 9000],
      ['num', 'api.tsPort', 'TypeScript debugging port', 9229],
      ['chk', 'api.devtools', 'Developer tools', false],
      ['chk', 'api.legacyScripts', 'Scripts of earlier versions', false],
      ['chk', 'api.mcp', 'Kelderon MCP Server', true],
      [
        'num',
        'api.mcpPort',
        'Kelderon MCP Server Port',
        7777,
        { ...DISABLED, after: serverState, copy: true },
      ],
    ],
  },
  design: {
    head: 'Preferences controlling general Design behavior',
    rows: [
      sel('design.mode', 'New designs use', ['Parametric Modeling', 'Direct Modeling'], WIDE),
      sel('design.pmiStd', 'Standard of notes on the model', ['Infer from Units', 'ISO', 'ASME'], WIDE),
      ['chk', 'design.pmiAuto', 'Place notes on the model automatically', true],
      ['num', 'design.pmiTol', 'Tolerance of notes on the model', 0.01],
      ['chk', 'design.autoProject', 'Project the edges that a sketch refers to', false],
      sel('design.autoLook', 'Auto look at sketch', ['Always Orthographic', 'Always', 'Never'], WIDE),
      ['chk', 'design.editDim', 'Ask for the value of a new dimension', true],
      ['chk', 'design.ghost', 'Show a faint picture of the result', true],
      ['chk', 'design.autoProjectPlane', 'Project the face that a sketch lies on', true],
      ['chk', 'design.autoHide', 'Auto hide sketch on feature creation', true],
      ['chk', 'design.scaleSketch', 'The first dimension scales the whole sketch', false],
      ['chk', 'design.arrange', 'Offer the Arrange tools', true],
      ['chk', 'design.stepCoords', 'Write coordinate systems into STEP files', false],
      ['sec', 'Preferences that control inserting a mesh'],
      ['chk', 'design.triangulate', 'Split polygons into triangles', false],
      sel(
        'design.meshShading',
        'Shading',
        ['Smooth shaded (Organic/smooth shapes; increased performance)', 'Flat shaded (every facet shows)'],
        WIDE,
      ),
    ],
  },
  assembly: {
    head: 'Preferences for Assembly and Hybrid Designs',
    rows: [
      ['chk', 'asm.activeVis', 'Fade all but the active component', true],
      sel('asm.jointVis', 'New joints are', ['Visible', 'Hidden']),
      ['chk', 'asm.animateJoint', 'Show the motion of a new joint', true],
      ['chk', 'asm.ground', 'Ground the first component', true],
      sel('asm.hybridNew', 'New components of a hybrid design', ['Internal', 'External']),
      sel('asm.constrainedPos', 'Constrained components meet at', ['Click point', 'Centre of the face']),
      ['sec', 'Assembly component in-place edit', { left: true }],
      ['chk', 'asm.refs', 'Allow references to other components', true],
      sel(
        'asm.refDep',
        'References depend on',
        ['Assembly Reference timeline feature', 'The referenced component'],
        WIDE,
      ),
    ],
  },
  configs: {
    head: 'Preferences that control Configurations behavior',
    rows: [
      sel('cfg.export', 'Export', ['Configured Designs', 'The active configuration'], WIDE),
      [
        'sels',
        'cfg.display',
        'Display configured components in Browser',
        [['Configuration Name', 'Component Name', 'None'], SECOND_NAME, SECOND_NAME],
        ['Configuration Name', 'None', 'None'],
      ],
    ],
  },
  material: {
    head: 'Preferences that control default material and appearance',
    rows: [
      sel('mat.lib', 'Material library', ['Kelderon Material Library'], WIDE),
      sel('mat.cat', 'Kind of material', ['Metal', 'Plastic', 'Wood', 'Glass'], WIDE),
      sel('mat.name', 'Material', ['Steel', 'Aluminum', 'Brass', 'Copper'], WIDE),
      ['chk', 'mat.different', 'Give it another appearance', false],
      sel('mat.appLib', 'Appearance library', ['Kelderon Appearance Library'], WIDE),
      sel('mat.appCat', 'Kind of appearance', ['Metal/Steel', 'Metal/Aluminum', 'Plastic', 'Paint'], WIDE),
      sel('mat.appName', 'Appearance', ['Steel - Satin', 'Steel - Polished', 'Steel - Brushed'], WIDE),
      ['slider', 'mat.exposure', 'Exposure', -10, 10, 0, { shown: 'beside' }],
    ],
  },
};
