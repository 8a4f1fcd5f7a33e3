// Looks, the render scene, configurations and reports.
import { bodyCalled, bodyName } from '../../app/document/names';
import type { ConfigColumn, ConfigRow } from '../../app/document/types';
import { valueNow } from '../../app/configurations/table';
import { APPEARANCES } from '../../app/looks/appearances';
import { changeLook } from '../../app/looks/inherited';
import { kindOf } from '../arguments/arguments';
import { ifKnown } from '../arguments/kinds';
import type { Kit } from '../kit';
import { plain } from '../plain';
import { problemIn } from '../../app/params/edit';
import { applyScene } from '../../app/workspace/switch';
import { type Given, operations } from '../table';
import { insteadOf } from '../wording';

function look(p: Given, kit: Kit, change: Record<string, any>): void {
  const { key } = kit.bodyNow(p.body);
  kit.begin();
  changeLook(key, plain(change));
  kit.mark();
}

/** What a column of the configuration table sets: a parameter, a feature or the look of a body. None for another name. */
function column({ A, print }: Kit, name: string): ConfigColumn | undefined {
  if (Object.hasOwn(A.params, name)) return { key: `param:${name}`, kind: 'param', ref: name, label: name };
  const feature = A.features.find(f => f.name === name || f.id === name);
  if (feature) {
    const { id, type } = feature;
    return { key: `suppress:${id}`, kind: 'suppress', ref: id, label: feature.name ?? type };
  }
  const body = bodyCalled(name);
  if (!body) {
    const names = [
      ...Object.keys(A.params),
      ...A.features.map(f => f.name ?? f.id),
      ...A.result.bodies.map(bodyName),
    ];
    print(
      `Warning: configure: ${name} is the name of no parameter, feature or body, so it is left out — ${insteadOf(name, names, 'names')}`,
    );
    return undefined;
  }
  return { key: `appearance:${body.key}`, kind: 'appearance', ref: body.key, label: bodyName(body) };
}

const LOOK = ifKnown(kindOf('appearance', 'name')!);

/** What a variant holds for a column. A value that is not understood changes nothing. */
function cell({ kind, ref, label }: ConfigColumn, value: unknown, kit: Kit): string {
  const text = String(value);
  if (kind === 'appearance') {
    const place = { operation: 'configure', parameter: `look of ${label}`, kit, given: {}, options: {} };
    return (LOOK.read(text, place) as string | undefined) ?? valueNow.appearance(ref);
  }
  if (kind === 'suppress') {
    const word = text.toLowerCase();
    if (!['suppressed', 'unsuppressed', 'true', 'false'].includes(word))
      kit.print(
        `Warning: configure: ${label} is Suppressed or Unsuppressed — ${text} counts as Unsuppressed`,
      );
    return ['suppressed', 'true'].includes(word) ? 'Suppressed' : 'Unsuppressed';
  }
  // Such a cell shows red in the table.
  const problem = problemIn(ref, text);
  if (problem) kit.print(`Warning: configure: ${label} cannot be ${text}, so it stays as it is: ${problem}`);
  return text;
}

/** Below 0 where there is none; then why. */
function rowNamed(rows: readonly ConfigRow[], name: string): [row: number, why: string] {
  const names = rows.map(one => one.name);
  return [
    names.indexOf(String(name)),
    `No configuration ${name} — ${insteadOf(name, names, 'configurations')}`,
  ];
}

operations('Looks and pictures', {
  'appearance(body, name / opacity?)': {
    doc: 'Gives a body a look, such as "Steel - Satin".',
    gives: 'nothing',
    fresh: true,
    run: (p, kit) => look(p, kit, { appearance: p.name, opacity: p.opacity ?? APPEARANCES[p.name]?.opacity }),
  },
  'material(body, name)': {
    doc: 'Says what a body is made of, such as "Aluminum".',
    gives: 'nothing',
    fresh: true,
    run: (p, kit) => look(p, kit, { material: p.name }),
  },
  'scene_settings(/ **)': {
    doc: 'Sets up the scene of rendered pictures: environment, brightness, rotation, background, ground, shadows, exposure, focal.',
    gives: 'nothing',
    run(changes, kit) {
      kit.begin();
      kit.A.scene = { ...kit.A.scene, ...changes };
      kit.mark();
      applyScene();
    },
  },
  'render(path, width=1920, height=1080 / quality="final", transparent=false)': {
    doc: 'Renders the view to a PNG or JPEG file.',
    waits: true,
    fresh: true,
    async run({ path, width, height, quality, transparent }, kit) {
      const renderImage = kit.service('renderImage', 'render');
      kit.hooks.flushPanels();
      return renderImage(path, width, height, { quality, transparent });
    },
  },
});

operations('Configurations', {
  'configure(rows / active?)': {
    doc: 'Variants of the design: a row of values by name for each, for parameters, features and bodies. What a row leaves out is in it as it is now.',
    gives: 'nothing',
    fresh: true,
    run({ rows, active }, kit) {
      const names = [...new Set(Object.values<Given>(rows).flatMap(values => Object.keys(values)))];
      const items = names.flatMap(name => column(kit, name) ?? []);
      const text = (values: Given, column: ConfigColumn) => {
        const { kind, ref, label } = column;
        const given = values[ref] ?? values[label];
        // A gap would keep what the variant shown before has left there.
        return given == null ? valueNow[kind](ref) : cell(column, given, kit);
      };
      const table = Object.entries<Given>(rows).map(
        ([name, values]): ConfigRow => ({
          name,
          values: Object.fromEntries(items.map(item => [item.key, text(values, item)])),
        }),
      );
      const [chosen, why] = active === undefined ? [0] : rowNamed(table, active);
      if (chosen < 0) kit.print(`Warning: configure: ${why}; the first one is active`);
      kit.begin();
      kit.A.config = { items, rows: table, active: Math.max(chosen, 0) };
      kit.mark();
    },
  },
  'activate_configuration(name)': {
    doc: 'Switches the design to another variant.',
    gives: 'nothing',
    run({ name }, { A, begin, mark }) {
      if (!A.config) throw new Error('No configurations');
      const [row, why] = rowNamed(A.config.rows, name);
      if (row < 0) throw new Error(why);
      begin();
      A.config.active = row;
      mark();
    },
  },
  'config_table(csv?)': {
    doc: 'The configurations as CSV; with such a text, takes them from it and tells how many there are.',
    gives: 'data',
    fresh: true,
    run: ({ csv }, kit) =>
      csv === undefined
        ? kit.service('configTableCSV', 'config_table')()
        : kit.service('configTableFromCSV', 'config_table')(csv),
  },
  'export_configurations(format="step" / path=null)': {
    doc: 'Writes one file for each configuration, into the folder at path.',
    gives: 'data',
    waits: true,
    fresh: true,
    run({ format, path }, kit) {
      if (!kit.A.config?.rows.length) throw new Error('No configurations');
      return kit.service('configExportAll', 'export_configurations')(format, path);
    },
  },
});

const report = (via: string, doc: string) => ({ via, doc, gives: 'data', fresh: true }) as const;

operations('Reports', {
  'cut_list()': report('cutList', 'The bars of a frame with their lengths and ends.'),
  'dfm_check(process="machining")': report(
    'dfmCheck',
    'What makes parts hard to make by "machining", "printing", "sheet" or "molding".',
  ),
  'cost_estimate(process="machining", qty=1)': report('costEstimate', 'What a body costs to make, and why.'),
  'route_report()': report('routeRows', 'The routed wires and pipes with their lengths and bends.'),
  'flat_pattern()': report(
    'flatPattern',
    'The unfolded sheet, named as part: min, max and size along the axes, bend lines, outline and DXF text. Of one that lies slanting, the outline has the real size. Without a pick it is the first, also when hidden.',
  ),
});
