import { toast } from '../../../ui/messages';
import type { SketchEditor } from '../sketch-editor';
import { isKind } from '../tools/catalogue';
import { promptFor } from '../tools/prompts';
import { TOOLS } from '../tools/table';
import { isTangentArc } from './fields';

const LETTERS: Record<string, string> = { t: 'trim', o: 'offset', p: 'project', e: 'extend', a: 'arc' };

/** The editor's own keys, when no field has the focus. True when the key was taken. */
export function onKey(s: SketchEditor, event: KeyboardEvent): boolean {
  const { key, ctrlKey, shiftKey } = event;
  if (key === 'Enter' && s.clicks.length && (s.tool === 'spline' || s.tool === 'spline2')) {
    TOOLS.get(s.tool)?.finish?.(s);
    return true;
  }
  // They belong to the value box, which opens with one of the next clicks.
  if ((key === 'Tab' || key === 'Enter') && s.clicks.length) return true;
  if (/^\d$/.test(key) && !shiftKey && isKind(s.tool, 'create')) {
    const then = isTangentArc(s)
      ? 'then give the arc its size with Dimension (D)'
      : 'a size is typed when its field shows';
    toast(`${promptFor(s.tool, s.clicks.length)} first — ${then}`);
    return true;
  }
  const tool = LETTERS[key.toLowerCase()];
  if (!tool || !TOOLS.has(tool) || ctrlKey || shiftKey || s.clicks.length) return false;
  s.setTool(tool);
  return true;
}
