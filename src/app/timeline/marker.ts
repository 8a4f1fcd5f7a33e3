// Moves through the design's history: only what lies before the marker is evaluated.
import { designChanged } from '../document/hooks';
import { rebuild } from '../document/rebuild';
import { doneAside } from '../document/undo';
import { A } from '../state';

export const markerAt = (): number => A.marker ?? A.features.length;

/** A place at or behind the end means the end, which new features then follow. */
function setMarker(place: number): void {
  const at = Math.max(0, place);
  A.marker = at < A.features.length ? at : null;
}

export function rollTo(place: number): void {
  setMarker(place);
  doneAside();
  rebuild();
}

// ---------- steps and play

const STEP_MS = 450;
let playing: ReturnType<typeof setInterval> | undefined;

const stopPlay = () => clearInterval(playing);
designChanged.push(stopPlay);

export function timelineStep(step: 'first' | 'prev' | 'play' | 'next' | 'last'): void {
  if (step === 'play') play();
  else {
    const now = markerAt();
    rollTo({ first: 0, prev: now - 1, next: now + 1, last: A.features.length }[step]);
  }
}

function play(): void {
  stopPlay();
  rollTo(0);
  let place = 0;
  playing = setInterval(() => {
    rollTo(++place);
    if (place >= A.features.length) stopPlay();
  }, STEP_MS);
}

// ---------- drag

/** Follows the pointer until it is released. The bar, which outlives every redraw, holds the pointer. */
export function dragMarker(press: PointerEvent, strip: HTMLElement): void {
  if (press.button !== 0) return;
  press.preventDefault();
  strip.setPointerCapture(press.pointerId);
  const follow = ({ clientX }: PointerEvent) => {
    const place = placeAt(clientX, strip);
    if (place !== markerAt()) rollTo(place);
  };
  strip.addEventListener('pointermove', follow);
  strip.addEventListener('lostpointercapture', () => strip.removeEventListener('pointermove', follow), {
    once: true,
  });
}

/** Before the first chip whose middle the pointer has not passed. A closed group is passed as a whole. */
function placeAt(x: number, strip: HTMLElement): number {
  const next = [...strip.querySelectorAll<HTMLElement>('.chip, .gchip')].find(chip => {
    const { left, width } = chip.getBoundingClientRect();
    return left + width / 2 >= x;
  });
  return next ? Number(next.dataset.index) : A.features.length;
}
