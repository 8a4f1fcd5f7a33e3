// For test scripts outside the page.
import { visibleBodies } from '../../app/document/visible';
import { addDiagnostics } from '../../app/diagnostics';
import type { Vec3 } from '../../base/vec';
import { modelOf } from '../../engine/drawing/lines/model';
import { type ProjectOptions, projectView, VIEW_DIRS } from '../../engine/hlr';
import { makeAnimDrawing } from './dialogs';
import { holeTable } from './model';
import { ui } from './session';

function projectVisible(from: string | Vec3, options?: ProjectOptions) {
  const basis = typeof from === 'string' ? VIEW_DIRS.get(from) : { dir: from, up: [0, 0, 1] as Vec3 };
  if (!basis) throw new Error(`There is no view ${from}`);
  return projectView(
    visibleBodies().map(body => modelOf(body.shape)),
    basis,
    options,
  );
}

Object.assign(globalThis, { __DWG: ui, __dwgHoleRows: holeTable });
addDiagnostics({ projectView: projectVisible, makeAnimDrawing });
