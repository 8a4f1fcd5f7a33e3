// Which tool is active: chosen by the user, or given up step by step with Escape.
import { displaySketches } from '../../app/display/sketches';
import { hideAreas } from '../../app/pointer';
import { markTool } from '../../app/shell/toolbar/toolbar';
import { toast } from '../../ui/messages';
import { drop } from './history';
import { hideInline, inlineOpen } from './live';
import { renderPalette } from './palette';
import { toggleConstruction } from './select';
import type { SketchEditor } from './sketch-editor';
import { dropClicks } from './new-shape';
import { TOOLS } from './tools/table';
import { isKind } from './tools/catalogue';
import type { PickItem } from './types';

export const HOW_TO_FINISH = 'Press Finish Sketch when you are done';

export function setTool(s: SketchEditor, tool: string) {
  if (tool === 'construction') return toggleConstruction(s);
  if (s.skDialog && s.skDialog.tool !== tool) s.skDialog.cancel();
  const others = TOOLS.get(s.tool)?.others;
  s.tool = tool;
  if (others !== TOOLS.get(tool)?.others) displaySketches(false);
  s.toolState = null;
  s.hoverKey = s.cur = s.cursor = null; // until the pointer moves with this tool
  dropClicks(s);
  s.arcMode = false;
  hideInline(s);
  if (globalThis.document) markTool(tool);
  globalThis.document?.getElementById('view')?.classList.toggle('drawing', tool !== 'select');
  renderPalette(s);
  TOOLS.get(tool)?.start?.(s);
  if (isKind(tool, 'constraint') && s.sel.size) applyConstraintFromSelection(s, tool);
  s.render();
}

/** Picks that do not fit stay as the tool's first ones. */
function applyConstraintFromSelection(s: SketchEditor, tool: string): void {
  const picks = [...s.sel].filter(key => !key.startsWith('C:')).map(asPick);
  const before = new Set(s.cons.map(({ id }) => id));
  if (!TOOLS.get(tool)?.take?.(s, picks)) {
    s.making.pick = picks;
    return;
  }
  const tied = new Set(s.cons.flatMap(({ id, refs }) => (before.has(id) ? [] : refs.map(({ e }) => e))));
  const left = picks.filter(({ pt, e }) => !tied.has(pt?.e ?? e!));
  if (tied.size && left.length) toast(`Tied: the first ones selected. Not tied: ${left.length}`);
  s.sel.clear();
  setTool(s, 'select');
}

function asPick(key: string): PickItem {
  const [e, k] = key.split('|');
  return k === undefined ? { e } : { pt: { e, k } };
}

/** One step back with each press; never out of the sketch. */
export function stepBack(s: SketchEditor): void {
  if (s.down?.moved && s.tool === 'select') dropDrag(s);
  else if (s.skDialog) {
    s.skDialog.cancel();
    setTool(s, 'select');
  } else if (inlineOpen()) {
    hideInline(s);
    s.render();
  } else if (s.clicks.length || s.pick.length) {
    TOOLS.get(s.tool)?.finish?.(s);
    dropClicks(s);
    hideInline(s);
    s.render();
  } else if (s.tool !== 'select') setTool(s, 'select');
  else if (s.sel.size) {
    s.sel.clear();
    s.render();
  } else toast(HOW_TO_FINISH);
}

/** Ends what is being dragged as if it had never begun. */
function dropDrag(s: SketchEditor): void {
  const drag = s.down?.drag;
  s.down = null;
  hideAreas();
  if (drag) drop(s);
}
