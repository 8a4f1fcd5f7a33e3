// What the toolbar shows while a design is modelled, sketched, configured or unfolded.
import type { MenuItem } from '../../../ui/menu';
import { type Panel, SELECTION } from './panels';

export const TAB_ORDER = ['SOLID', 'SURFACE', 'MESH', 'SHEET METAL', 'PLASTIC', 'MANAGE', 'UTILITIES'];

// biome-ignore format: menus are written in their groups
const MODIFY_TAIL: MenuItem[] = [
  '-', 'move', 'align', 'delete', '-', 'arrange', ['Simplify', ['simp1', 'simp2', 'simp3']],
  '-', 'material', 'appearance', 'managemat', '-', 'params', 'computeall',
];

// biome-ignore format: menus are written in their groups
const INSPECT_LIST: MenuItem[] = [
  'measure', 'interference', 'section', 'cutlist', 'routereport',
  '-', 'dfm', 'costing', '-', 'curvcomb', 'curvmap', 'draftan', 'envmap', 'isocurve', 'zebra',
  '-', 'access', 'com', 'minrad', '-', 'fastener', 'navigator',
  '-', 'compcolors', 'meshgroups', '-', 'history', 'sustain',
];

/** They follow the own panels of most tabs. */
// biome-ignore format: menus are written in their groups
const COMMON: Panel[] = [
  {
    name: 'ASSEMBLE',
    tools: ['insertcomp', 'component', 'joint'],
    menu: [
      'insertcomp', 'component', 'compfrombodies', 'dupjoints',
      '-', 'constrain', 'alignc', 'anglec', 'centerc', 'tangentc', 'widthc',
      '-', 'joint', 'asbuilt', 'jointorigin', 'rigid',
      '-', 'drive', 'capture', 'revert', 'motionlink', 'motionstudy',
      '-', 'contactsets', 'allcontact',
    ],
  },
  { name: 'CONFIGURE', tools: ['config', 'configtable', 'configrules'] },
  {
    name: 'CONSTRUCT',
    tools: ['offplane'],
    menu: [
      'ucs', '-', 'offplane', 'angplane', 'tanplane', 'midplane', 'perpplane', 'plane2e', 'plane3p',
      'planepath', '-', 'axiscyl', 'axisperp', 'axis2pl', 'axis2pt', 'axisedge',
      '-', 'ptvertex', 'pt2e', 'pt3pl', 'ptcenter', 'ptedgepl', 'ptpath',
    ],
  },
  { name: 'INSPECT', tools: ['measure', 'section'], menu: INSPECT_LIST },
  {
    name: 'INSERT',
    tools: ['insderive', 'canvas', 'insmesh'],
    menu: [
      'decal', 'canvas', 'inssvg', 'insdxf', 'insmesh', 'insertcomp', 'insfast', 'dupjoints', 'insderive',
      'mcmaster', 'mfrpart', 'traceparts',
    ],
  },
  { name: 'SELECT', tools: ['mselect'], menu: SELECTION },
];

// biome-ignore format: menus are written in their groups
export const DESIGN_PANELS: Record<string, Panel[]> = {
  SOLID: [
    {
      name: 'CREATE',
      tools: ['component', 'sketch', 'extrude', 'revolve', 'hole', 'pattern', 'form'],
      menu: [
        'component', 'sketch', 'form', 'basefeat', ['Create PCB', ['pcblinked', 'pcbderive', 'pcbunlinked']],
        'derive', '-', 'extrude', 'revolve', 'sweep', 'loft', 'rib', 'web', 'dovetail', 'emboss',
        '-', 'hole', 'thread', '-', 'box', 'cylinder', 'sphere', 'torus', 'coil', 'pipe', 'weldment',
        'route', 'boundsolid', '-', ['Pattern', ['pattern', 'cpattern', 'pathpattern']], 'mirror', 'thicken',
        'boundary',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['presspull', 'fillet', 'chamfer', 'shell', 'combine', 'move', 'params'],
      menu: [
        'presspull', 'fillet', 'fullround', 'chamfer',
        '-', 'shell', 'draft', 'scale', 'combine', 'offsetface', 'replaceface', 'fillhole', 'splitface',
        'splitbody', 'silhouette', ...MODIFY_TAIL,
      ],
    },
    ...COMMON,
  ],
  SURFACE: [
    {
      name: 'CREATE',
      tools: ['sketch', 'extrudesurf', 'revolvesurf', 'patch', 'ruled', 'offsetsurf'],
      menu: [
        'sketch', 'form', 'derive', '-', 'extrudesurf', 'revolvesurf', 'sweep', 'loft', 'patch', 'ruled',
        'offsetsurf', 'blendsurf', '-', ['Pattern', ['pattern', 'cpattern', 'pathpattern']], 'mirror',
        '-', 'thicken', 'boundary', 'flatten', '-', 'basefeat',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['presspull', 'fillet', 'trimsurf', 'extendsurf', 'stitch'],
      menu: [
        'presspull', 'fillet', 'chamfer', '-', 'trimsurf', 'untrim', 'extendsurf', 'stitch', 'unstitch',
        'mergefaces', 'reversenormal', '-', 'scale', 'offsetface', 'replaceface', 'splitface', 'splitbody',
        'silhouette', ...MODIFY_TAIL,
      ],
    },
    ...COMMON,
  ],
  MESH: [
    {
      name: 'CREATE',
      tools: ['insmesh', 'meshsection', 'tessellate', 'form'],
      menu: ['insmesh', 'meshsection', 'tessellate', '-', 'form', 'basefeat'],
    },
    {
      name: 'PREPARE',
      tools: ['facegroups', 'meshrepair', 'reorient'],
      menu: ['facegroups', 'meshrepair', 'reorient', 'meshflip'],
    },
    {
      name: 'MODIFY',
      tools: [
        'remesh', 'reduce', 'planecut', 'erasefill', 'meshcombine', 'separate', 'meshdirect', 'smooth',
        'convertmesh', 'params',
      ],
      menu: [
        'remesh', 'reduce', 'planecut', 'erasefill', 'meshshell', 'scale',
        '-', 'meshcombine', 'separate', 'smooth',
        '-', 'meshdirect', 'meshdelete', 'reversenormal',
        '-', 'convertmesh', '-', 'material', 'appearance', 'managemat',
        '-', 'params', 'computeall',
      ],
    },
    ...COMMON,
    { name: 'EXPORT', tools: ['meshexport'] },
  ],
  'SHEET METAL': [
    {
      name: 'CREATE',
      tools: ['component', 'sketch', 'flange', 'bend', 'flatpattern'],
      menu: [
        'sketch', 'component', 'derive', '-', 'flange', 'contourflange', 'loftedflange', 'hem', 'bend',
        '-', 'rip', 'seam', '-', 'unfold', 'refold',
        '-', 'converttosm', 'flatpattern', '-', 'hole', 'thread',
        '-', ['Pattern', ['pattern', 'cpattern', 'pathpattern']], 'mirror',
        '-', 'basefeat',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['smrules', 'presspull', 'fillet', 'chamfer', 'move', 'params'],
      menu: [
        'presspull', 'fillet', 'chamfer', '-', 'smrules', 'unfold', 'refold',
        '-', 'scale', 'combine', 'splitface', 'splitbody', ...MODIFY_TAIL,
      ],
    },
    ...COMMON,
  ],
  PLASTIC: [
    {
      name: 'CREATE',
      tools: ['sketch', 'extrude', 'revolve', 'hole', 'boss', 'rib', 'web', 'pattern'],
      menu: [
        'sketch', 'form', 'derive', '-', 'extrude', 'revolve', 'sweep', 'loft', 'rib', 'web', 'dovetail',
        'emboss', 'boss', 'rest', 'lip', 'snapfit', 'geopattern',
        '-', 'hole', 'thread', '-', 'box', 'cylinder', 'sphere', 'torus', 'coil', 'pipe',
        '-', ['Pattern', ['pattern', 'cpattern', 'pathpattern']], 'mirror',
        '-', 'thicken', 'boundary', '-', 'basefeat',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['presspull', 'fillet', 'chamfer', 'shell', 'draft', 'move', 'params'],
      menu: [
        'plasticrules', '-', 'presspull', 'fillet', 'chamfer',
        '-', 'shell', 'draft', 'scale', 'combine', 'offsetface', 'replaceface', 'splitface', 'splitbody',
        'silhouette', ...MODIFY_TAIL,
      ],
    },
    ...COMMON.slice(0, 3),
    {
      name: 'INSPECT',
      tools: ['measure', 'section', 'draftan', 'thickness'],
      menu: [
        'measure', 'interference', 'section', '-', 'draftan', 'thickness', 'geomvalidation', 'curvcomb',
        'curvmap', 'envmap', 'isocurve', 'zebra',
        '-', 'access', 'com', 'minrad', '-', 'compcolors', 'meshgroups',
        '-', 'history', 'sustain',
      ],
    },
    ...COMMON.slice(4),
  ],
  MANAGE: [
    { name: 'BOM', tools: ['bom', 'cutlist'] },
  ],
  UTILITIES: [
    { name: 'MAKE', tools: ['print3d'], menu: ['print3d', 'exportstep', 'exportglb'] },
    { name: 'ADD-INS', tools: ['scripts', 'addstore'] },
    { name: 'UTILITY', tools: ['diag', 'log'], menu: ['diag', 'log', 'feedback'] },
    {
      name: 'INSPECT',
      tools: ['measure', 'interference', 'section', 'curvcomb', 'zebra', 'com', 'sustain'],
      menu: INSPECT_LIST,
    },
    { name: 'SELECT', tools: ['mselect'], menu: SELECTION },
  ],
  SKETCH: [
    {
      name: 'CREATE',
      tools: ['line', 'rect', 'circle', 'arc', 'polygon', 'ellipse', 'slot', 'spline'],
      menu: [
        'line', 'midline', ['Rectangle', ['rect', 'rect3', 'rectc']],
        ['Circle', ['circle', 'circle2', 'circle3', 'circlet', 'circle3t']],
        ['Arc', ['arc', 'arcc', 'arct']], ['Polygon', ['polygon', 'polyin', 'polyedge']], 'ellipse',
        ['Slot', ['slot', 'slot2', 'slotc', 'slot3a', 'slotca']], ['Spline', ['spline', 'spline2']], 'conic',
        'skpoint', 'sktext', '-', 'skmirror', 'skcpat', 'skrpat',
        ['Project / Include', ['project', 'intersect', 'spunprofile', 'include', 'projsurf', 'intcurve', 'isocurveSk']],
        '-', 'dimension',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['skfillet', 'trim', 'offset', 'skmirror', 'skcpat'],
      menu: [
        'skfillet', ['Chamfer', ['skchamfer', 'skchamfer2', 'skchamfer3']], 'blendcurve', 'offset',
        '-', 'trim', 'extend', 'brk', 'skscale', 'move',
        '-', 'params',
      ],
    },
    {
      name: 'CONSTRAINTS',
      tools: [
        'dimension', 'c_coin', 'c_col', 'c_conc', 'c_mid', 'c_fix', 'c_par', 'c_perp', 'c_hv', 'c_tan',
        'c_curv', 'c_eq', 'c_sym',
      ],
      menu: [
        'autocons', 'autoconsdatum', '-', 'c_hv', 'c_coin', 'c_tan', 'c_eq', 'c_par', 'c_perp', 'c_fix',
        'c_mid', 'c_conc', 'c_col', 'c_sym', 'c_curv', 'c_poly',
      ],
    },
    { name: 'INSPECT', tools: ['measure'], menu: ['measure', 'section', 'curvcomb', 'curvmap', 'com'] },
    { name: 'INSERT', tools: ['insdxf', 'canvas'], menu: ['decal', 'canvas', 'inssvg', 'insdxf'] },
    { name: 'SELECT', tools: ['select'], menu: ['select', 'construction', 'sk_delete'] },
    { name: 'FINISH SKETCH', tools: ['finish'], menu: ['finish', 'finishauto'] },
  ],
  CONFIGURE: [
    {
      name: 'CONFIGURE',
      tools: ['cfgparam', 'cfgfeature', 'cfgappearance', 'cfgvisible'],
      menu: ['cfgparam', 'cfgfeature', 'cfgappearance', 'cfgvisible', '-', 'configtable', 'configrules'],
    },
    { name: 'SELECT', tools: ['mselect'], menu: SELECTION },
    { name: 'FINISH CONFIGURE', tools: ['finishconfig'] },
  ],
  'FLAT PATTERN': [
    {
      name: 'CREATE',
      tools: ['sketch', 'hole'],
      menu: [
        'sketch', '-', 'hole', 'thread', '-', ['Pattern', ['pattern', 'cpattern', 'pathpattern']], 'mirror',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['presspull', 'fillet', 'chamfer', 'params'],
      menu: ['presspull', 'fillet', 'chamfer', '-', 'splitface', 'splitbody', '-', 'params', 'computeall'],
    },
    { name: 'INSPECT', tools: ['measure'], menu: ['measure', 'interference', 'section'] },
    { name: 'INSERT', tools: ['insdxf'], menu: ['decal', 'canvas', 'inssvg', 'insdxf'] },
    { name: 'SELECT', tools: ['mselect'], menu: SELECTION },
    {
      name: 'FINISH FLAT PATTERN',
      tools: ['finishflat'],
      menu: ['finishflat', 'exportflat', 'exportflatdwg'],
    },
  ],
};
