/** The status line at the bottom of the window; skipped while there is none. */
export function setStatus(text: string): void {
  const line = globalThis.document?.getElementById('status');
  if (line) line.textContent = text;
}
