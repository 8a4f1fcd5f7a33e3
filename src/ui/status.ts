/** What is being done in the background; the program is not "Ready" before it is. */
let work: string | null = null;

/** The status line at the bottom of the window; skipped while there is none. */
export function setStatus(text: string): void {
  const line = globalThis.document?.getElementById('status');
  if (line) line.textContent = text === 'Ready' ? (work ?? text) : text;
}

/** Null when the work has ended. */
export function showWork(text: string | null): void {
  work = text;
  setStatus('Ready');
}

/**
 * For what will hold the window up: the words appear by themselves when it has lasted for a while, though nothing
 * else can be drawn then. Null when it is over.
 */
export function setHeldUp(text: string | null): void {
  const line = globalThis.document?.getElementById('status');
  if (text) line?.setAttribute('data-held-up', text);
  else line?.removeAttribute('data-held-up');
}
