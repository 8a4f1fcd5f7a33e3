// Form mode: the way into a form and out of it. Only finishing changes the timeline.
import { freeFeatureName } from '../../app/document/names';
import { closeCommand, openCommand } from '../../app/commands';
import { wayBefore } from '../../app/commands/kit/before';
import type { ManipHandle } from '../../app/commands/types';
import { displayBodies, standIns } from '../../app/display/bodies';
import { refreshOverlay } from '../../app/display/overlay';
import { drawBrowser, finishForm, openForm, showUndoSteps } from '../../app/document/hooks';
import { rebuild } from '../../app/document/rebuild';
import { insertFeature } from '../../app/document/timeline';
import { markChanged } from '../../app/document/title';
import { snapshot } from '../../app/document/undo';
import { updateSelInfo } from '../../app/shell/info';
import { setTabs } from '../../app/shell/toolbar/toolbar';
import { A } from '../../app/state';
import { showWorkspace } from '../../app/workspace/switch';
import { currentWorkspace } from '../../app/workspace/table';
import { m4Dir, m4I, m4Inverse, m4Pt, type Mat4, type Vec3 } from '../../base/vec';
import { type FormCage, newCage } from '../../engine/form/cage';
import { cageFault } from '../../engine/form/check';
import type { FeatureOf } from '../../engine/kernel/types';
import { toast } from '../../ui/messages';
import { setStatus } from '../../ui/status';
import { matrixOf } from '../../viewer';
import { projector } from '../../viewer/cameras';
import { put } from '../../viewer/place';
import { FormUI } from './form-ui';
import type { Sight } from './picker';

export type FormFeature = FeatureOf<'form'>;

declare module '../../app/state' {
  interface AppState {
    /** A copy of the record being edited; a new form has its id before it is on the timeline. */
    formFeature?: FormFeature | null;
  }
}
declare global {
  /** The form editor, for tools that look into the page. */
  var __FORM: FormUI | undefined;
}

const FIRST_STEP =
  'Form: OK makes a box. Cancel to pick another shape from Create, or build one from a sketch (Extrude, Revolve, Loft, Pipe).';
export const SHAPING =
  'Form: click vertices, edges or faces and shape them with Edit Form. Alt+2 shows the cage.';

/** Made at the first entry into a form. Its commands run in form mode only, so they may count on it. */
export let formUI: FormUI;
let isNew = false;

/** From where the form was made to where its part stands now, which is where it is shaped. */
let place = m4I();

function placeNow({ id }: FormFeature): Mat4 {
  const body = A.result.bodies.find(({ key }) => key.split(':')[0] === id);
  return m4Inverse(wayBefore({ editId: id, newId: null }, body?.moves));
}

/** What is made from the model, as the form has it. */
export function inForm(cage: FormCage): FormCage {
  const back = m4Inverse(place);
  return { ...cage, verts: cage.verts.map(p => m4Pt(back, p)) };
}

export const handlesInView = (handles: ManipHandle[]): ManipHandle[] =>
  handles.map(handle => ({ ...handle, o: m4Pt(place, handle.o), n: m4Dir(place, handle.n) }));

function sight(): Sight {
  const { left, top } = A.viewer.renderer.domElement.getBoundingClientRect();
  const project = projector(A.viewer, matrixOf(place));
  const back = matrixOf(m4Inverse(place));
  return {
    project(p) {
      const [x, y, depth] = project(p[0], p[1], p[2]);
      return depth > 1 && A.viewer.projection === 'perspective' ? null : [left + x, top + y];
    },
    ray: (x, y) => A.viewer.setRay(x, y).clone().applyMatrix4(back),
  };
}

function modelEdges(): [Vec3, Vec3][] {
  const back = m4Inverse(place);
  return A.viewer.bodies
    .filter(body => body.visible)
    .flatMap(body => body.edges)
    .map(({ pts }) => pts.map(p => m4Pt(back, p.toArray())))
    .flatMap(pts => pts.slice(1).map((p, i): [Vec3, Vec3] => [pts[i], p]));
}

const makeEditor = () =>
  new FormUI({
    world: A.viewer.world,
    sight,
    modelEdges,
    toast,
    onChange() {
      markChanged();
      showUndoSteps();
    },
    beforeSel: catchUpPreview,
    onSel: renderFormDialogSel,
  });

/** What was typed a moment ago still belongs to the old selection. */
export function catchUpPreview(): void {
  if (A.cmd?.def.formSel && A.cmd.cancelPreview()) A.cmd._run();
}

export function renderFormDialogSel(): void {
  const { cmd } = A;
  if (!cmd?.def.formSel) return;
  cmd.def.onSel?.(cmd);
  cmd.redraw();
}

function newForm(): FormFeature {
  const name = freeFeatureName('Form', 'form');
  return { type: 'form', id: A.nid('fm'), name, cage: newCage(), op: 'new', levels: 3, thicken: 0 };
}

export function formEnter(feature?: FormFeature): void {
  if (A.mode === 'sketch') return void toast('Finish the sketch first');
  const fault = feature?.cage && cageFault(feature.cage);
  if (fault) return void toast(fault, 'err');
  if (A.mode === 'pickPlane') A.sketcher.cancelPlanePick();
  if (currentWorkspace() !== 'design') showWorkspace('design');
  closeCommand(false);
  globalThis.__FORM = formUI ??= makeEditor();
  const form = (A.formFeature = feature ? { ...feature } : newForm());
  isNew = !feature;
  A.mode = 'form';
  A.selection = [];
  A.hover = null;
  displayBodies();
  refreshOverlay();
  updateSelInfo();
  place = placeNow(form);
  put(formUI.group, place);
  formUI.enter(form.cage ?? newCage());
  showMode(SHAPING);
  if (isNew)
    setTimeout(() => {
      if (A.formFeature !== form || A.cmd) return;
      openCommand('fm_box');
      setStatus(FIRST_STEP);
    });
}

function showMode(status: string): void {
  setTabs('model');
  drawBrowser();
  showUndoSteps();
  setStatus(status);
}

/** The form as it would be stored now; null while it has no faces. */
function asItStands(): FormFeature | null {
  const form = A.formFeature;
  const cage = form && (formUI.base ?? formUI.cage);
  if (!form || !cage?.faces.length) return null;
  // It may have been renamed, or deleted, meanwhile.
  const stored = A.features.find(f => f.id === form.id) as FormFeature | undefined;
  return stored || isNew ? { ...(stored ?? form), cage, thicken: form.thicken } : null;
}

export function formFinish(): void {
  if (A.mode !== 'form') return;
  closeCommand(false);
  const form = asItStands();
  leaveForm();
  if (form) {
    snapshot();
    const at = A.features.findIndex(f => f.id === form.id);
    if (at < 0) insertFeature(form);
    else A.features[at] = form;
  }
  rebuild();
  const { errors, warnings } = A.result;
  if (form && errors[form.id]) toast(errors[form.id], 'err');
  else if (form && warnings[form.id]) toast(warnings[form.id]);
}

export function leaveForm(): void {
  if (A.mode !== 'form') return;
  A.mode = 'model';
  A.formFeature = null;
  formUI.exit();
  showMode('');
}

openForm.fill(asItStands);
finishForm.fill(formFinish);
standIns.push(key => !!A.formFeature && key.split(':')[0] === A.formFeature.id);
