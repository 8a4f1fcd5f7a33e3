// The document: its features, what it holds, and what leaves it as a file or a picture.
import { heldSizes } from '../../app/params/held';
import { bodyName } from '../../app/document/names';
import { parameterChanged } from '../../app/document/undo';
import { exportFile } from '../../app/document/write';
import { problemIn } from '../../app/params/edit';
import { evaluateParams } from '../../app/params/propagate';
import { evaluate } from '../../base/expr';
import { extensionOf } from '../../base/file-names';
import { unitNamed } from '../../base/quantities';
import { wait } from '../../base/wait';
import type { BodyInfo } from '../../engine/kernel/types';
import { setField } from '../set-field';
import { operations } from '../table';
import { showView } from '../view';

/** Until the window has drawn the last change. */
const DRAWN_MS = 120;

/** A number alone is one of millimetres, whatever stands beside it. */
const inUnit = (expr: string, unit: string): string =>
  evaluate(expr).bare && (unitNamed(unit)?.factor ?? 1) !== 1 ? `(${expr}) ${unit}` : expr;

operations('The design and its features', {
  'new_document()': {
    doc: 'Starts an empty design in place of the open one.',
    gives: 'nothing',
    run(_, kit) {
      kit.begin();
      kit.hooks.newDoc();
      kit.settled();
    },
  },
  'features()': {
    doc: 'Every feature of the timeline with all it stores.',
    gives: 'data',
    run: (_, { A }) => JSON.parse(JSON.stringify(A.features)),
  },
  'set_param(feature_id, key, value)': {
    doc: 'Changes a field of a feature, named as features() shows it.',
    gives: 'nothing',
    // What was picked must be known before sizes change under it.
    fresh: true,
    run: setField,
  },
  'delete_feature(feature_id)': {
    doc: 'Takes a feature out of the timeline.',
    gives: 'nothing',
    run({ featureId }, kit) {
      const at = kit.A.features.findIndex(f => f.id === featureId);
      if (at < 0) return;
      kit.begin();
      kit.take(at);
    },
  },
  'undo()': {
    doc: 'Takes the last feature of the timeline away.',
    jsOnly: true,
    gives: 'nothing',
    run(_, kit) {
      const last = kit.A.features.length - 1;
      if (last < 0) return;
      kit.begin();
      kit.take(last);
    },
  },
  'user_param(name, expr, unit="mm")': {
    doc: 'Names a value that every dialog and expression may use.',
    gives: 'nothing',
    fresh: true,
    run({ name, expr: typed, unit }, { A, begin, mark, print }) {
      const expr = inUnit(String(typed), unit);
      const problem = problemIn(name, expr, unit);
      if (problem) throw new Error(`user_param ${name}: ${problem}`);
      begin();
      A.params[name] = { expr, unit, comment: '' };
      parameterChanged(name, true);
      evaluateParams();
      for (const f of A.features) {
        const held = !f.suppressed && heldSizes(f);
        if (held) print(`Warning: ${f.name ?? f.type}: ${held}`);
      }
      mark();
    },
  },
  'hide(body)': {
    doc: 'Stops showing a body.',
    gives: 'nothing',
    fresh: true,
    run(p, kit) {
      kit.hooks.hidden.bodies.add(kit.bodyNow(p.body).key);
      kit.mark();
    },
  },
  'show(body)': {
    doc: 'Shows a body again.',
    gives: 'nothing',
    fresh: true,
    run(p, kit) {
      const { key } = kit.bodyNow(p.body);
      kit.hooks.hidden.bodies.delete(key);
      // Also on sheets that have left it out since the design was saved.
      kit.A.toggled.add(key);
      kit.mark();
    },
  },
});

operations('What the design holds', {
  'bodies()': {
    doc: 'Every body with key, name, min, max, size, volume_mm3, area_mm2, faces and edges, the newest last.',
    gives: 'data',
    fresh: true,
    run(_, { A, hooks }): BodyInfo[] {
      const start = performance.now();
      const infos = A.result.bodies.map(hooks.bodyInfo);
      globalThis.__knPerf.infoMs += performance.now() - start;
      globalThis.__knPerf.infoCalls++;
      return infos;
    },
  },
  'last_body()': {
    doc: 'Key and name of the newest body.',
    gives: 'data',
    fresh: true,
    run(_, kit) {
      const body = kit.newest();
      return body ? { key: body.key, name: bodyName(body) } : null;
    },
  },
  'body_names()': {
    doc: 'Key and name of every body.',
    gives: 'data',
    fresh: true,
    run: (_, { A }) => A.result.bodies.map(body => ({ key: body.key, name: bodyName(body) })),
  },
  'errors()': {
    doc: 'What went wrong, by the id of the feature.',
    gives: 'data',
    fresh: true,
    run: (_, { A }) => ({ ...A.result.errors }),
  },
  'warnings()': {
    doc: 'What may not be as meant, by the id of the feature.',
    jsOnly: true,
    fresh: true,
    run: (_, { A }) => ({ ...A.result.warnings }),
  },
});

operations('Files and pictures', {
  'export(path, format?)': {
    doc: 'Writes the visible bodies as "stl", "step", "obj", "glb" or "3mf", or a "kelderon" copy of the design; the ending of the path tells which.',
    waits: true,
    fresh: true,
    async run({ path, format }, { hooks }) {
      hooks.flushPanels();
      const ending = format || extensionOf(path ?? '');
      if (!ending) throw new Error('export needs a format, or a path that ends in one, such as "lid.step"');
      return hooks.exportAs(String(ending).toLowerCase(), path ?? null);
    },
  },
  'save(path)': {
    doc: 'Saves the design.',
    waits: true,
    fresh: true,
    async run({ path }, { hooks }) {
      hooks.flushPanels();
      return hooks.saveDoc(false, path || null);
    },
  },
  'view(name="iso")': {
    doc: 'Looks at the model from "iso", "home", "top", "front", "right", "back", "left" or "bottom", or shows everything with "fit". All but "iso" and "home" keep the distance.',
    gives: 'nothing',
    waits: true,
    fresh: true,
    async run({ name }, { hooks }) {
      hooks.flushPanels();
      await showView(hooks, name);
    },
  },
  'screenshot(path)': {
    doc: 'Writes a PNG picture of the window.',
    waits: true,
    fresh: true,
    async run({ path }, { A, hooks }) {
      hooks.flushPanels();
      await wait(DRAWN_MS);
      const data = await hooks.screenshotPNG();
      if (!globalThis.kelderonHost) throw new Error('Screenshots to a file need the desktop app');
      return exportFile({ name: `${A.docName}.png`, data, kind: 'PNG image', path });
    },
  },
});
