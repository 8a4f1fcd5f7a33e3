// Dragging a handle: the pointer's way along the axis or around the ring becomes the value.
import { roundTo } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import { renderDialog } from '../commands/dialog/dialog';
import type { Command, ManipHandle } from '../commands/types';
import { A } from '../state';
import { numberOf } from './shown';
import { axisParam, type Ray, ringAngle, turn } from './rays';

function rayAt(x: number, y: number): Ray {
  const { origin, direction } = A.viewer.setRay(x, y);
  return { p: origin.toArray() as Vec3, d: direction.toArray() as Vec3 };
}

const manipParam = ({ o, n }: ManipHandle, x: number, y: number): number | null =>
  axisParam(rayAt(x, y), o, n);

const angleAt = ({ o, n }: ManipHandle, x: number, y: number): number | null => ringAngle(rayAt(x, y), o, n);

const rounded = (value: number, step: number, decimals: number): number =>
  roundTo(step ? Math.round(value / step) * step : value, decimals);

interface Kind {
  read(handle: ManipHandle, x: number, y: number): number | null;
  /** What a value that is no number counts as. */
  none: number;
  /** The new value, from the one at the press and the change of the reading since; `free` while Shift is held. */
  value(base: number, change: number, free: boolean): number;
}

/** Pixels along the axis that add 1 to a factor. */
const SCALE_REACH = 60;

function kindOf(handle: ManipHandle): Kind {
  if (handle.ring) {
    const step = (A.incMove !== false && A.incAng) || 1;
    return {
      read: angleAt,
      none: 0,
      value: (base, change, free) => rounded(base + turn(change), free ? 0 : step, 2),
    };
  }
  if (handle.scale) {
    const unit = SCALE_REACH * A.viewer.pixelSize();
    return {
      read: manipParam,
      none: 1,
      value: (base, change, free) => rounded(Math.max(0.05, base + change / unit), free ? 0 : 0.05, 3),
    };
  }
  const step = A.incMove === false ? 0 : A.incDist || 0.5;
  const least = handle.ball ? 0.1 : -Infinity;
  return {
    read: manipParam,
    none: 0,
    value: (base, change, free) => Math.max(least, rounded(base + change, free ? 0 : step, 3)),
  };
}

export function startManipDrag(handle: ManipHandle, press: PointerEvent): void {
  const { cmd } = A;
  const kind = kindOf(handle);
  const start = cmd && kind.read(handle, press.clientX, press.clientY);
  if (!cmd || start === null) return;
  const base = numberOf(cmd, handle.key, kind.none);
  cmd.focusKey = handle.key;
  A.dragging = true;
  document.body.classList.add('dragging');
  const drag = new AbortController();
  const end = () => {
    drag.abort();
    document.body.classList.remove('dragging');
    endDrag();
    renderDialog();
    expectTyping(handle.key);
  };
  const follow = ({ clientX, clientY, shiftKey }: PointerEvent) => {
    if (A.cmd !== cmd) return end(); // closed with a key in the middle of the drag
    const now = kind.read(handle, clientX, clientY);
    if (now !== null) setValue(cmd, handle.key, kind.value(base, now - start, shiftKey));
  };
  const { signal } = drag;
  addEventListener('pointermove', follow, { signal });
  addEventListener('pointerup', end, { signal });
  addEventListener('pointercancel', end, { signal });
}

/** A number typed after a drag is meant for the value that was dragged. */
function expectTyping(key: string): void {
  const box = document.querySelector<HTMLInputElement>(`#dialog [data-key="${key}"] input`);
  box?.focus();
  box?.select();
}

function setValue(cmd: Command, key: string, value: number): void {
  if (cmd.values[key] === value) {
    // A slow preview waits until the pointer rests, and not only the value.
    if (cmd.cancelPreview()) cmd.update();
    return;
  }
  cmd.values[key] = value;
  cmd.fields.find(field => field.key === key)?.onChange?.(value, cmd);
  renderDialog();
  cmd.update();
}

/** The design is worked out in full again, which a drag may have put off. */
function endDrag(): void {
  A.dragging = false;
  const { cmd } = A;
  if (!cmd) return;
  cmd._dragBase = undefined;
  cmd.cancelPreview();
  cmd._run();
}
