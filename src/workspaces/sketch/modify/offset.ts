// Offset: copies of a curve, or of the whole outline that it belongs to, at a distance.
import { roundTo } from '../../../base/numbers';
import { chainFrom, offsetCurves, offsetEnts, type SketchEntity } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import { constrainOffset } from '../constraints/offset';
import { drawPointer } from '../display/pointer';
import { showInline } from '../live';
import type { SketchEditor } from '../sketch-editor';
import { addTool } from '../tools/table';
import { typedAs } from '../tools/typed';
import { asDrawn } from './copies';

/** Pixels between a curve and the first preview of its copy. */
const ASIDE = 20;

addTool('offset', {
  click(s, { curve }) {
    const e = curve && s.E(curve.id);
    if (!e) return;
    const chain = chainFrom(
      s.ents.filter(other => other === e || !other.cons),
      e,
    );
    showInline(s, {
      labels: ['Distance'],
      values: [roundTo(ASIDE * s.v.pixelSize(), 2)],
      onInput([d]) {
        s.offsetPreview = { chain, d };
        drawPointer(s);
      },
      onClose: () => void (s.offsetPreview = null),
      onEnter: ([d], [text]) => addOffset(s, chain, d, text),
    });
  },
  preview({ offsetPreview: shown }) {
    const ents = shown && Number.isFinite(shown.d) ? offsetEnts([], shown.chain, shown.d) : [];
    return { ents, width: 2, dashed: true };
  },
});

function addOffset(s: SketchEditor, chain: SketchEntity[], d: number, text: string): void {
  const made = offsetCurves(chain, d).map(({ e, from }) => ({ e: asDrawn(e), from }));
  if (made.length) {
    s.push();
    s.ents.push(...made.map(({ e }) => e));
    const dim = constrainOffset(s, made, Math.abs(d));
    if (dim) Object.assign(dim, typedAs(dim.v!, d < 0 ? `-(${text})` : text));
    s.analyze();
  } else toast('That curve has no copy at this distance');
  s.render();
}
