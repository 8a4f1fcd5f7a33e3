// The pointer on the 3D view, which several editors share: each event goes to the first that wants it.
import { closeMenus } from '../../ui/menu';
import { renderDialog } from '../commands/dialog/dialog';
import { manipHit, startManipDrag } from '../manip';
import { A } from '../state';
import { editorNow } from '../workspace/table';
import { clickAt } from './click';
import { noteClick, takeLoop } from './double';
import { hideAreas } from './drag-select';
import { dropHover, hoverSoon, setHover } from './hover';
import './marking';
import { type DragTool, dragTools, type Press, pressedAt, showMarkingMenu } from './hooks';

export { clickAt } from './click';
export { drawBox, hideAreas } from './drag-select';
export { hoverAt } from './hover';
export * from './hooks';

/** A hand that clicks moves this many pixels. */
const STILL = 5;
const LEFT = 0;
const RIGHT = 2;

let down: Press | null = null;

export function bindViewport(): void {
  const canvas = A.viewer.renderer.domElement;
  canvas.addEventListener('pointerdown', press);
  canvas.addEventListener('pointermove', move);
  canvas.addEventListener('pointerup', release);
  canvas.addEventListener('pointercancel', () => {
    down = null;
    hideAreas();
  });
  canvas.addEventListener('dblclick', double);
  canvas.addEventListener('pointerleave', () => {
    dropHover();
    setHover(null);
  });
}

/** The left button, unless it moves the view. */
const works = (event: PointerEvent) => event.button === LEFT && !A.viewer.navOverride;
/** The editor on show, when it wants the pointer for itself. */
const own = () => editorNow()?.pointer?.();

function press(event: PointerEvent) {
  closeMenus();
  pressedAt.splice(0, 2, event.clientX, event.clientY);
  if (event.button === RIGHT) {
    down = null;
    if (A.mode !== 'pickPlane') showMarkingMenu(event.clientX, event.clientY);
  }
  if (!works(event)) return;
  const { clientX: x, clientY: y } = event;
  // A drag that ends beside the view ends all the same.
  (event.currentTarget as Element).setPointerCapture(event.pointerId);
  if (A.mode === 'sketch') return A.sketcher.onDown(event);
  const handle = manipHit(x, y);
  // A field that has the focus keeps it during a drag, and a number waits for its value during picks.
  if (handle || document.activeElement?.matches('.dialog [inputmode], #manip [inputmode]'))
    event.preventDefault();
  if (handle) return startManipDrag(handle, event);
  const editor = own();
  if (editor) return editor.onDown(event);
  down = { x, y, shift: event.shiftKey || event.ctrlKey, drag: false };
}

function move(event: PointerEvent) {
  if (A.mode === 'sketch') return A.sketcher.onMove(event);
  const editor = A.dragging ? null : own();
  if (editor) return editor.onMove(event);
  const { clientX: x, clientY: y } = event;
  if (down && Math.hypot(x - down.x, y - down.y) > STILL) down.drag = true;
  if (down?.drag) dragTool()?.move(down, event);
  else if (event.buttons) dropHover();
  else hoverSoon(x, y);
}

const dragTool = (): DragTool | undefined => dragTools[(A.mode === 'model' && A.selTool) || 'window'];

function release(event: PointerEvent) {
  const editor = own();
  if (works(event)) {
    if (A.mode === 'sketch') return A.sketcher.onUp(event);
    if (editor) {
      editor.onUp(event);
      if (!A.cmd?.def.formSel) return;
      renderDialog();
      return A.cmd.update();
    }
  }
  const ended = event.button === LEFT ? down : null;
  down = null;
  if (ended?.drag) dragTool()?.end(ended, event);
  else if (ended) {
    noteClick(event);
    clickAt(event.clientX, event.clientY, ended.shift);
  }
}

function double(event: MouseEvent) {
  if (A.mode === 'sketch') A.sketcher.onDouble(event);
  else if (own()) own()!.onDouble?.(event);
  else takeLoop(event);
}
