// A button that is let go while the system or another program has the pointer is never reported, and a drag would go
// on by itself. The next move without a button tells: the release is then made up for, where the pointer was last held.

const NAMES = [
  'clientX',
  'clientY',
  'screenX',
  'screenY',
  'pointerId',
  'pointerType',
  'isPrimary',
  'ctrlKey',
  'shiftKey',
  'altKey',
  'metaKey',
] as const;

export function noticeLostRelease(): void {
  let held: { button: number; last: PointerEvent; target: EventTarget } | undefined;
  const hold = (last: PointerEvent, button: number) => {
    held = { button, last, target: last.target! };
  };
  const release = () => {
    const { button, last, target } = held!;
    held = undefined;
    const init = Object.fromEntries(NAMES.map(name => [name, last[name]]));
    target.dispatchEvent(
      new PointerEvent('pointerup', { ...init, button, bubbles: true, cancelable: true, composed: true }),
    );
    if (target instanceof Element && target.hasPointerCapture(last.pointerId))
      target.releasePointerCapture(last.pointerId);
  };
  const onCapture = (
    name: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel',
    hear: (event: PointerEvent) => void,
  ) => addEventListener(name, event => event.isTrusted && hear(event), true);
  onCapture('pointerdown', event => hold(event, event.button));
  onCapture('pointermove', event => {
    if (!held || event.pointerId !== held.last.pointerId) return;
    if (event.buttons) hold(event, held.button);
    else release();
  });
  for (const name of ['pointerup', 'pointercancel'] as const) onCapture(name, () => (held = undefined));
}
