// The scene, the place of a texture on its body, and the look in the view. Previews never touch the design.
import { html } from 'lit-html';
import { bodiesFor, bodyOf } from '../../app/commands/kit/picks';
import { angle, check, choice, group, idle, info, length, pickOne, plain } from '../../app/commands/kit/rows';
import { addCommands, command } from '../../app/commands/table';
import type { Command, FieldOf, Option } from '../../app/commands/types';
import { afterBodies, lookFor, TEXMAP_DEF, type TexMap, texmapVals } from '../../app/display/bodies';
import { displayedBody } from '../../app/display/displayed-body';
import { markChanged } from '../../app/document/title';
import { setLook } from '../../app/looks/set-look';
import type { SelectionItem } from '../../app/selection/types';
import { setTabs } from '../../app/shell/toolbar/toolbar';
import { A } from '../../app/state';
import { toast } from '../../ui/messages';
import { envSwatch, sceneNow, showScene } from './scene';
import { ENVIRONMENTS, type RenderQuality, type RenderScene } from './state';

// ---------- scene

const same = (ratio: string): Option => [ratio, ratio];

const SETTINGS: FieldOf<RenderScene>[] = [
  { key: 'gEnv', type: 'group', label: 'Environment' },
  plain('brightness', 'Brightness', 0.1),
  angle('rotation', 'Position (rotation)', 15),
  choice('background', 'Background', ['environment', 'Environment'], ['solid', 'Solid Color']),
  { key: 'bgColor', type: 'color', label: 'Color', when: v => v.background === 'solid' },
  { key: 'gGround', type: 'group', label: 'Ground' },
  check('ground', 'Ground Plane'),
  { ...check('flatten', 'Flatten Ground'), idle: true, when: v => v.ground },
  { ...check('reflections', 'Reflections'), idle: true, when: v => v.ground },
  { ...check('shadows', 'Shadows'), when: v => v.ground },
  { key: 'gCam', type: 'group', label: 'Camera' },
  choice('projection', 'Camera', ['perspective', 'Perspective'], ['orthographic', 'Orthographic']),
  plain('exposure', 'Exposure', 0.1),
  // A lens is named in millimetres whatever the design's unit, which "mm" alone would stand for.
  { ...plain('focal', 'Focal Length', 5), unit: 'mm ' },
  group('Aspect Ratio'),
  choice('aspect', 'Aspect Ratio', ['viewport', 'Viewport'], ...['16:9', '4:3', '1:1', '3:2'].map(same)),
];

function storeScene(change: Partial<RenderScene>): void {
  A.scene = { ...sceneNow(), ...change };
  markChanged();
}

function library(cmd: Command<RenderScene>) {
  const tile = (environment: string) => {
    // A tile is chosen for good, also when the dialog is cancelled.
    const choose = () => {
      cmd.values.environment = environment;
      storeScene({ environment });
      cmd.redraw();
      cmd.update();
    };
    return html`
      <button aria-pressed=${A.scene?.environment === environment} @click=${choose}>
        <i style=${`background:${envSwatch(environment)}`}></i>${environment}
      </button>`;
  };
  return html`<div class="environments">${[...ENVIRONMENTS.keys()].map(tile)}</div>`;
}

const scenesettings = command<RenderScene>({
  tabs: ['Settings', 'Environment Library'],
  defaults: sceneNow,
  fields: cmd => (cmd.tab ? [{ key: 'library', type: 'html', html: library }] : SETTINGS),
  live: ({ values }) => showScene(values),
  onOk: ({ values }) => storeScene(values),
  onClose: () => showScene(),
});

// ---------- texture

interface MappingValues extends TexMap {
  body: SelectionItem[];
  /** The body whose mapping the fields show. */
  of: string | null;
}

/** A body that is picked brings its own mapping. */
function followBody(cmd: Command<MappingValues>): void {
  const { values } = cmd;
  const key = bodyOf(values.body);
  if (key === values.of) return;
  values.of = key;
  const stored = key && A.looks[key]?.texMap;
  if (stored) Object.assign(values, texmapVals(stored));
  cmd.redraw();
}

const texmap = command<MappingValues>({
  outlines: true,
  presel: bodiesFor('body'),
  defaults: () => ({ body: [], of: null, ...TEXMAP_DEF }),
  fields: () => [
    pickOne('body', 'Body', 'bodies', 'a body with a wood, concrete, fabric or grass appearance'),
    {
      ...info(
        'This body has no textured appearance. Give it Oak, Walnut, Maple, Pine, Concrete, Fabric - Canvas or Sitework - Grass first (Appearance, A).',
      ),
      when: v => v.body.length > 0 && !lookFor(bodyOf(v.body)!).tex,
    },
    choice(
      'proj',
      'Projection',
      ['box', 'Box (all sides)'],
      ['planar', 'Planar (from the top)'],
      ['cyl', 'Cylindrical (around Z)'],
    ),
    length('scale', 'Sample Size', 10),
    angle('rot', 'Rotation', 15),
    length('ox', 'Offset X', 5),
    length('oy', 'Offset Y', 5),
    {
      key: 'reset',
      type: 'button',
      text: 'Reset',
      run(cmd) {
        Object.assign(cmd.values, TEXMAP_DEF);
        cmd.redraw();
        cmd.update();
      },
    },
  ],
  onOpen: followBody,
  live: followBody,
  onOk({ values }) {
    const key = bodyOf(values.body);
    if (key) setLook([key], { texMap: texmapVals(values) });
  },
});

// Every preview displays the bodies anew, with their stored mapping.
afterBodies.push(() => {
  const values = A.cmdId === 'texmap' ? A.cmd?.values : undefined;
  const body = values && displayedBody(bodyOf(values.body));
  if (body) A.viewer.setTexMap(body, texmapVals(values));
});

// ---------- in the view

function switchInCanvas(): void {
  A.inCanvas = !A.inCanvas;
  showScene();
  toast(`In-canvas render ${A.inCanvas ? 'on' : 'off'}`);
  setTabs('model');
}

const incanvassettings = command<{ quality: RenderQuality; limit: typeof A.renderLimit }>({
  defaults: () => ({ quality: A.renderQuality, limit: A.renderLimit }),
  fields: () => [
    choice(
      'quality',
      'Render Quality',
      ['fast', 'Fast'],
      ['standard', 'Standard'],
      ['excellent', 'Excellent (2× supersampling)'],
    ),
    idle(
      choice('limit', 'Rendering Time Limit', ['none', 'Unlimited'], ['1', '1 minute'], ['5', '5 minutes']),
    ),
  ],
  onOk({ values: { quality, limit } }) {
    const ratio = { fast: 1, standard: devicePixelRatio, excellent: Math.min(2, 2 * devicePixelRatio) }[
      quality
    ];
    Object.assign(A, { renderQuality: quality, renderLimit: limit });
    A.viewer.sharpness = ratio / devicePixelRatio;
    A.viewer.resize();
  },
});

addCommands({
  scenesettings,
  texmap,
  incanvassettings,
  incanvas: { run: switchInCanvas, pressed: () => A.inCanvas },
});
