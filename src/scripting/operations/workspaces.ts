// The other workspaces. Each operation belongs to the service that its workspace brings along.
import { extensionOf } from '../../base/file-names';
import { OP_TYPES } from '../../engine/cam/kinds';
import { LOAD_NAMES, STUDY_TYPES } from '../../engine/fem/study/types';
import { operations, type Row } from '../table';

/**
 * What kind of answer an operation gives its script; rows made by the helper below give a "value"
 * unless told otherwise.
 */
type Answer = 'data' | 'nothing' | 'value';
/**
 * Makes rows that pass a call on to a member of a workspace service. The first call fixes the
 * workspace and the settings its rows share, the second describes one operation. Later spreads
 * win, so a row can override its workspace: cam_tools sets fresh to false although the others in
 * its group inherit true.
 */
const to =
  (workspace: string, more: Partial<Row> = {}) =>
  (member: string, doc: string, gives: Answer = 'value', own: Partial<Row> = {}): Row => ({
    via: `${workspace}.${member}`,
    doc,
    gives,
    ...more,
    ...own,
  });
/**
 * Shared fragments to spread into rows, so that a flag is written the same way everywhere.
 */
const fresh = { fresh: true };
/**
 * Set on both rows below whose run is async, drawing_export and sim_solve; a new row with an async
 * run should carry it too.
 */
const waits = { waits: true };

/**
 * Turns names into quoted text for a doc line: a and b become "a", "b". It takes any iterable, so
 * the keys of a Map work as well as an array. Docs built with it follow the engine's own tables
 * and need no second list here.
 */
const listed = (names: Iterable<string>) => [...names].map(name => `"${name}"`).join(', ');

/**
 * The rows made with this share the fresh flag. The export below is written out by hand because it
 * has to work out its format first, so it must spread the flags itself.
 */
const drawing = to('drawing', fresh);
operations('Drawings', {
  'drawing(/ size="A3", orient="landscape", scale="1:1", units="mm", standard="ISO", name?)': drawing(
    'create',
    'Starts a drawing of the design.',
    'data',
  ),
  'drawing_view(/ kind="base", dir="front", x?, y?, style="hidden", scale?, parent?, side="right", dist=60, angle?)':
    drawing('view', 'Puts a view on the sheet: "base", "projected" or "aux".', 'data'),
  'drawing_dimension(/ view, kind="linear", p1?, p2?, offset=12, center?, radius?, **)': drawing(
    'dimension',
    'Dimensions a view: "linear", "aligned", "ordinate", "radius" or "diameter". Points are in the coordinates of the view, whose middle is (0, 0).',
    'data',
  ),
  'drawing_export(path, fmt?)': {
    doc: 'Writes the drawing as "pdf", "dxf", "svg", "png" or "csv"; the ending of the path tells which.',
    ...fresh,
    ...waits,
    // A given format wins; otherwise the ending of the path decides, so "plate.dxf" is written as
    // dxf, and a path without an ending as pdf. The empty string stands in for a missing path so
    // that the ending can still be looked up. The service takes the format before the path, the
    // reverse of the script's order.
    run: async ({ path, fmt = extensionOf(path ?? '') || 'pdf' }, kit) =>
      kit.service('drawing.exportTo', 'drawing_export')(fmt, path),
  },
});

/**
 * No shared flags here, unlike drawings: drafting_clear, for one, has none, while running commands
 * needs both. Each row adds its own as the last argument.
 */
const draft = to('draft');
operations('2D drafting', {
  'drafting(commands)': draft(
    'run',
    'Runs commands as typed at the drafting command line, such as "LINE 0,0 60,0 ; MOVE ALL ; 0,0 10,5". A blank parts the entries, and ";" is Enter. Answers how many objects there are.',
    'value',
    { ...fresh, ...waits },
  ),
  'drafting_entities()': draft('entities', 'Everything that is drawn.', 'data'),
  'drafting_layers()': draft('layers', 'The layers.', 'data'),
  'drafting_layer(name / color=7, linetype>lt?, current=true)': draft('layer', 'Makes or changes a layer.'),
  'drafting_add(entity)': draft('add', 'Adds an entity.', 'value', { jsOnly: true }),
  'drafting_clear()': draft('clear', 'Empties the drafting document.', 'nothing'),
  'drafting_open(path)': draft('open', 'Opens a DWG or DXF file.', 'data', waits),
  'drafting_save(path, fmt? / version?, dims?)': draft('save', 'Saves as DWG or DXF.', 'value', waits),
});

/**
 * Rows inherit fresh. The types of machining operation in the docs come from the engine's table,
 * so a type added there appears in the text by itself.
 */
const cam = to('cam', fresh);
operations('Manufacturing', {
  'cam_setup(/ stock_side>side:=1, stock_top>top:=1, stock_bottom>bottom=0, origin>point="Top front left", name?)':
    cam('setup', 'Puts the part into its stock.', 'data'),
  'cam_operation(type / tool?, **)': cam(
    'operation',
    `Adds a machining operation: ${listed(OP_TYPES.keys())}. Further keywords are its settings, spelt as stockToLeave or layerHeight.`,
    'data',
  ),
  'cam_generate()': cam('generate', 'Works out the tool paths.', 'data'),
  'cam_post(path / post="grbl", units="mm", program>name?)': cam(
    'post',
    'Writes the program for the machine: "grbl", "mach3", "linuxcnc", "haas", "fanuc", "marlin", "tormach", "shapeoko", "xcarve" or "generic".',
    'value',
    waits,
  ),
  'cam_tools()': cam('tools', 'The tools there are.', 'data', { fresh: false }),
  'cam_stats()': cam('stats', 'Stock, operations and minutes.', 'data'),
});

/**
 * As with manufacturing, rows inherit fresh, and the lists of studies and loads are taken from the
 * engine. Solving is the exception that needs a function of its own, to print warnings.
 */
const sim = to('sim', fresh);
operations('Simulation', {
  'sim_study(/ material?, mesh="medium", name?, type="static", modes=4, options?)': sim(
    'study',
    `Starts a study of how the part bends, shakes or heats up: ${listed(Object.keys(STUDY_TYPES))}.`,
    'data',
  ),
  'sim_constraint(face_points / ux=true, uy=true, uz=true)': sim(
    'constraint',
    'Holds the faces at some points still.',
    'data',
  ),
  'sim_load(face_points, magnitude=100 / type?, direction?, flip=false, h=0, tamb=20, tmax=0)': sim(
    'load',
    `Loads the faces at some points: ${listed(Object.keys(LOAD_NAMES))}.`,
    'data',
  ),
  'sim_gravity(on=true / direction>dir="-Z")': sim('gravity', 'Lets the part feel its weight.', 'data'),
  'sim_solve()': {
    doc: 'Solves the study.',
    gives: 'data',
    ...fresh,
    ...waits,
    // The solve is awaited first, and the warnings are fetched only after it, so they belong to
    // the run just finished. If solving fails, the error goes to the script and no warnings are
    // printed. The warnings are looped over without await, so that member has to answer an
    // iterable, not a promise.
    async run(_, kit) {
      const summary = await kit.service('sim.solve', 'sim_solve')();
      for (const text of kit.service('sim.warnings', 'sim_solve')()) kit.print(`Warning: ${text}`);
      return summary;
    },
  },
  'sim_results()': sim('results', 'The results of the study.', 'data'),
});

/**
 * No shared flags; the rows that write files ask to wait themselves. Some rows also set js, to fix
 * a spelling with capitals such as elecERC or elecPush3D for the script method.
 */
const elec = to('elec');
operations('Electronics', {
  'elec_open(tab="schematic")': elec('open', 'Shows the "schematic", the "board" or "3d".'),
  'elec_devices()': elec('devices', 'The devices there are.', 'data'),
  'elec_part(device, x=0, y=0 / ref?, value?, package>fp?, rot=0, mirror=false)': elec(
    'part',
    'Puts a device on the schematic and answers its reference.',
  ),
  'elec_wire(points)': elec('wire', 'Draws a wire.'),
  'elec_connect(pin_a, pin_b / bend=false)': elec('connect', 'Wires two pins, such as "R1.2".'),
  'elec_net(name, pins)': elec('net', 'Puts pins on a named net.'),
  'elec_nets()': elec('nets', 'The nets with their pins.', 'data'),
  'elec_erc()': elec('erc', 'What is wrong with the schematic.', 'data', { js: 'elecERC' }),
  'elec_simulate(/ type="op", **)': elec(
    'simulate',
    'Simulates the circuit: "op" for its settled state, "tran" up to the time tstop, or "ac" from fstart to fstop.',
    'data',
  ),
  'elec_spice()': elec('spice', 'The circuit as SPICE text.'),
  'elec_board(/ width?, height?, thickness?, corner=0, outline?, **)': elec(
    'board',
    'Sizes the board and sets its rules: clearance, traceWidth, minWidth, viaD, viaDrill.',
    'data',
  ),
  'elec_place(ref, x, y / rot?, side?)': elec('place', 'Places a part on the board.', 'data'),
  'elec_route(net, points / layer="top", width?)': elec('route', 'Draws a trace.'),
  'elec_via(x, y, net? / diameter?, drill?)': elec('via', 'Puts in a via.'),
  'elec_polygon(net, points / layer="bottom", clearance?)': elec(
    'polygon',
    'Fills an area with copper, no closer to others than the rules say.',
  ),
  'elec_hole(x, y, d=3.2)': elec('hole', 'Drills a hole into the board.'),
  'elec_text(text, x, y / size=1.5, layer="top", rot=0)': elec('text', 'Writes on the board.'),
  'elec_autoroute(/ grid?, width?, via_cost?, clear=false)': elec(
    'autoroute',
    'Draws the missing traces.',
    'data',
  ),
  'elec_ripup(net?)': elec('ripup', 'Takes the traces of a net away, or all.'),
  'elec_drc()': elec('drc', 'What is wrong with the board.', 'data', { js: 'elecDRC' }),
  'elec_stats()': elec('stats', 'How many parts, nets and traces there are.', 'data'),
  'elec_gerbers(path)': elec('gerbers', 'Writes the files for the board maker.', 'data', waits),
  'elec_bom(path)': elec('bom', 'Writes the list of parts.', 'value', { js: 'elecBOM', ...waits }),
  'elec_push_3d()': elec('push3d', 'Puts the board into the design.', 'data', { js: 'elecPush3D' }),
  'elec_clear()': elec('clear', 'Starts an empty schematic and board.'),
});

/** Bodies go by any of their names here too. */
const withBodies = (member: string, doc: string, args: string[]): Row => ({
  doc,
  gives: 'data',
  ...fresh,
  // Takes bodies out of the arguments and passes the rest on. The service receives the keys first,
  // then the arguments named in args in that order, and last the whole rest as one object.
  run({ bodies, ...p }, kit) {
    // One body and a list of bodies are treated alike. An empty list, the default of anim_restore,
    // gives no keys at all, and the service gets an empty list.
    const keys = [bodies].flat().map(body => kit.bodyNow(body).key);
    // For anim_transform this calls the service with keys, translate and the rest; for
    // anim_restore, where args is empty, with keys and the rest. A name in args is also still
    // present in the rest.
    return kit.service(`anim.${member}`, `anim_${member}`)(keys, ...args.map(name => p[name]), p);
  },
});

/**
 * Not every row is fresh: seeking, playing and listing the actions set no flags. Operations that
 * name bodies do not go through this helper, since their bodies must become keys first.
 */
const anim = to('anim');
operations('Animation', {
  'storyboard(name?)': anim('storyboard', 'Starts a storyboard.', 'data', fresh),
  'anim_transform(bodies, translate=[0,0,0] / axis="z", angle=0, start?, duration=1)': withBodies(
    'transform',
    'Moves and turns bodies.',
    ['translate'],
  ),
  'anim_explode(scale=0.5 / level="comp", start?, duration=1.5)': anim(
    'explode',
    'Moves the parts away from each other.',
    'data',
    fresh,
  ),
  'anim_callout(body, point, text / start?, duration=2)': {
    doc: 'Shows a text at a point of a body.',
    gives: 'data',
    ...fresh,
    // A callout belongs to exactly one body, so there is no list here. Body, point and text go in
    // by position, and what remains, start and duration, follows as an object.
    run: ({ body, point, text, ...p }, kit) =>
      kit.service('anim.callout', 'anim_callout')(kit.bodyNow(body).key, point, text, p),
  },
  'anim_restore(bodies=[] / start?, duration=1)': withBodies('restore', 'Moves bodies back.', []),
  'anim_seek(t)': anim('seek', 'Goes to a second.', 'data'),
  'anim_play()': anim('play', 'Plays the storyboard.', 'data'),
  'anim_actions()': anim('actions', 'What happens, and when.', 'data'),
  'anim_publish(path / fps=30)': anim('publish', 'Writes a WebM video.', 'data', waits),
});

/**
 * All rows here wait. use_filament adds fresh to that and does not replace it, because its own
 * settings are merged over the shared ones.
 */
const filaments = to('filaments', waits);
operations('Filaments', {
  'filaments()': filaments('list', 'The filaments there are.', 'data'),
  'filament_test(name)': filaments('test', 'How strong parts of a filament are.', 'data'),
  'use_filament(name, body?)': filaments('use', 'Prints a body, or all, of a filament.', 'value', fresh),
});
