// The commands of the sketch that are no drawing tools, and what the rest of the program asks the editor.
import { editSketch } from '../../app/commands/hooks';
import { addCommands } from '../../app/commands/table';
import { buildSketchObject, seenWhileSketching } from '../../app/display/sketches';
import { dropSketch, openSketch } from '../../app/document/hooks';
import { addUndoEditor } from '../../app/document/undo';
import { sliceAtSketch } from '../../app/browser/hooks';
import { alsoEvaluate, evaluateDimensions } from '../../app/params/propagate';
import { A } from '../../app/state';
import { sketchNow } from './enter-exit';
import { asFinished } from './history';
import { renderPalette } from './palette';
import { setSlice } from './slice';
import { addTool, TOOLS } from './tools/table';

// The tool has no settings, but its entry lets it be looked up like the others. Having no
// `others`, it keeps other sketches hidden in the last rule below.
addTool('select', {});
addCommands({
  autocons: {
    name: 'AutoConstrain',
    sketch: true,
    // True limits it to the selected curves; with nothing selected the whole sketch takes part.
    run: () => A.sketcher.autoConstrain(true),
  },
  autoconsdatum: {
    name: 'AutoConstrain from datum',
    sketch: true,
    // Without the flag a selection is ignored and the whole sketch takes part.
    run: () => A.sketcher.autoConstrain(),
  },
  construction: { name: 'Normal/Construction', sketch: true, run: () => A.sketcher.toggleConstruction() },
  sk_delete: { name: 'Delete', icon: 'remove', sketch: true, run: () => A.sketcher.deleteSelected() },
  finish: {
    name: 'Finish Sketch',
    tip: 'Finishes the sketch and returns to the model.',
    sketch: true,
    run: () => A.sketcher.exit(true),
  },
  finishauto: {
    name: 'Finish with AutoConstrain',
    sketch: true,
    run() {
      // Has to come before the exit, while the sketch is still open for editing.
      A.sketcher.autoConstrain();
      A.sketcher.exit(true);
    },
  },
});

addUndoEditor('sketch', {
  undo: () => A.sketcher.undo(),
  redo: () => A.sketcher.redo(),
  // The numbers of steps that can be undone and redone, in this order.
  steps: () => [A.sketcher.hist.length, A.sketcher.fut.length],
});
// Dimensions may depend on parameters, so the open sketch is evaluated too. False means that
// nothing in it changed, and then it is neither solved nor drawn again. `analyze` goes before
// `render`, which colours the curves by what it finds.
alsoEvaluate.push(() => {
  if (A.mode !== 'sketch') return false;
  if (!asFinished(A.sketcher, evaluateDimensions)) return false;
  A.sketcher.analyze();
  A.sketcher.render();
  return true;
});
sliceAtSketch.fill(() => {
  setSlice(A.sketcher, true);
  renderPalette(A.sketcher);
});
editSketch.fill(sketch => A.sketcher.enter(sketch.plane, sketch));
// The editor may not exist yet when the document asks, hence null here and the optional calls
// beside it.
openSketch.fill(() => (A.sketcher ? sketchNow(A.sketcher) : null));
dropSketch.fill(() => A.sketcher?.exit(false));
buildSketchObject.fill(
  (sketch, plane, options) => A.sketcher?.buildSketchObject(sketch, plane, options) ?? null,
);
// Other sketches are seen only while the current tool asks for them. The one being edited is left
// out even then.
seenWhileSketching.fill(id => !!TOOLS.get(A.sketcher.tool)?.others && id !== A.sketcher.editF?.id);
