// The pages about the machine that the program runs on, and what it does and does not send.
import { DISABLED, type PrefPage, sel, WIDE } from '../rows';

/**
 * Disabled rows still supply defaults: 'rdp.maxFps' is 10 although its field is disabled. A
 * 'custom' row hands its inner rows to a template, and `defaultsOf` descends into them, so
 * 'tokens' yields both 'tk.sim' and 'tk.showBalances'. Headings, paragraphs and notes yield
 * nothing; of all the rows inside 'previewFeatures' just the five checkboxes give keys. Their
 * `after` carries a sentence about the feature where other rows have a unit. Moving a row in or
 * out of a 'custom' row keeps its key and default, but changes the number of top-level rows that
 * the test expects.
 */
export const SYSTEM_PAGES: Record<string, PrefPage> = {
  tokens: {
    head: 'Token preferences',
    rows: [
      [
        'custom',
        'tokens',
        [
          sel('tk.sim', 'Simulation tasks', ['Local (this PC)']),
          ['lchk', 'tk.showBalances', 'Show the balance of each account before a task starts', false],
        ],
      ],
    ],
  },
  graphics: {
    head: 'Preferences used to control the graphics display',
    rows: [
      sel('gfx.preset', 'Graphics Preset', ['Custom', 'Performance', 'Balanced', 'Quality']),
      [
        'note',
        [
          'Select a graphics preset to quickly change the related settings. Changes to Quality or Performance presets will override the Custom preset.',
        ],
      ],
      ['chk', 'gfx.dynamic', 'Draw less while the view moves', true],
      ['num', 'gfx.minFps', 'Fewest frames a second while it moves', 35],
      sel('gfx.selStyle', 'Look of the selection', ['Normal', 'Simple'], WIDE),
      sel(
        'gfx.degraded',
        'Look of the selection on a slow machine',
        ['Simple display (without glow or halo)', 'Normal'],
        WIDE,
      ),
      sel('gfx.transparency', 'Transparency', ['Better Performance', 'Better Display'], WIDE),
      ['chk', 'gfx.woodBump', 'Relief on wood', true],
      ['chk', 'gfx.animate', 'Animate view transitions', true],
      ['chk', 'gfx.surfNormal', 'Tell the two sides of a surface apart', true],
      ['num', 'gfx.hiddenDim', 'Fading of hidden edges (%)', 50],
      ['sec', 'Display-specific Settings'],
      ['chk', 'gfx.hires', 'Use every pixel of a dense screen', true],
      ['sec', 'Canvas Effects'],
      ['chk', 'gfx.envDome', 'Surroundings', false],
      ['chk', 'gfx.groundPlane', 'Ground Plane', true],
      ['chk', 'gfx.groundShadow', 'Shadow on the ground', true],
      ['chk', 'gfx.groundReflection', 'Reflection in the ground', false],
      ['chk', 'gfx.objectShadow', 'Shadows on bodies', false],
      ['chk', 'gfx.ao', 'Ambient occlusion', true],
      ['chk', 'gfx.aa', 'Anti-aliasing', true],
    ],
  },
  rdp: {
    head: 'Preferences used to optimize the graphics performance in RDP session.',
    rows: [
      ['chk', 'rdp.on', 'Draw less over a remote desktop', false, { bold: true }],
      ['num', 'rdp.maxFps', 'Most frames a second', 10, DISABLED],
      ['chk', 'rdp.wire', 'Only edges while the view moves', true, DISABLED],
      ['chk', 'rdp.basicMat', 'Plain materials', true, DISABLED],
      ['chk', 'rdp.noEffects', 'No canvas effects', true, DISABLED],
    ],
  },
  network: {
    head: 'These are a set of options that are used for network access.',
    rows: [
      sel('net.proxy', 'Proxy', ['Automatic', 'None', 'The server below'], WIDE),
      ['txt', 'net.host', 'Proxy server', '', WIDE],
      ['num', 'net.port', 'Proxy port', 0],
      sel(
        'net.verify',
        'Checking of servers',
        ['Warn when accessing through an intermediate server', 'Refuse an intermediate server'],
        WIDE,
      ),
    ],
  },
  datacoll: {
    head: 'Data Collection and Use',
    rows: [
      [
        'custom',
        'dataCollection',
        [['lchk', 'dc.required', 'Keep the activity log, which stays on this PC', true, DISABLED]],
      ],
    ],
  },
  preview: {
    head: 'Preferences to try Preview Functionality',
    rows: [
      [
        'note',
        [
          'Try new features before they are finished. Later they may come with the program or in an extension.',
          'Ticking a box is all it takes: every update is the latest build.',
        ],
      ],
      [
        'p',
        'To enable a Preview Feature, select the box next to a feature. Preview features are considered “pre-release” features, which means they can change or go away in a later update.',
      ],
      [
        'custom',
        'previewFeatures',
        [
          ['hsec', 'General'],
          ['p', 'For the program as a whole.'],
          [
            'lchk',
            'pv.closeSpeedup',
            'Enable Close Speedup Experience',
            true,
            { after: 'Closes large designs sooner.' },
          ],
          ['hsec', 'Design'],
          ['p', 'For modelling.'],
          [
            'lchk',
            'pv.volumetric',
            'Preview Volumetric Modeling Features',
            false,
            { after: 'Fills bodies with lattices.' },
          ],
          [
            'lchk',
            'pv.viewports',
            'Multiple viewports',
            false,
            { after: 'Shows the design from several sides at once.' },
          ],
          [
            'lchk',
            'pv.taper',
            'Taper angle on Extrude',
            true,
            { after: 'Shows the Taper Angle input in the Extrude dialog.' },
          ],
          ['hsec', 'Simulation'],
          ['p', 'For studies and their results.'],
          [
            'lchk',
            'pv.simResults',
            'New Simulation results experience',
            true,
            { after: 'Shows results in the newer way.' },
          ],
        ],
      ],
    ],
  },
  compat: {
    head: 'Miscellaneous options which may enable Kelderon to perform better on certain hardware or network configurations, and to help diagnose undesirable application behavior.',
    rows: [
      ['chk', 'ct.hidpi', 'Scale the window on dense screens', true],
      sel('ct.rhi', 'Graphics interface of the view', ['Automatic', 'OpenGL', 'Vulkan']),
      sel('ct.chromium', 'Graphics interface of the panels', ['Auto-select', 'OpenGL', 'Software']),
      ['chk', 'ct.noAccel', 'Draw without the graphics card', false],
      ['chk', 'ct.perfLog', 'Log how long things take', false],
      ['chk', 'ct.cacheGfx', 'Keep drawn bodies for the next opening', true],
      sel('ct.spacemouse', 'Driver of a 3D mouse', ['Latest', 'Older']),
      ['chk', 'ct.gpuWorkarounds', 'Work around faults of graphics drivers', false],
      ['chk', 'ct.logHttp', 'Log failed web requests', true],
      ['chk', 'ct.hang', 'Report when the window stands still', false],
    ],
  },
};
