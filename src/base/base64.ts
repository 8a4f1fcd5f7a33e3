// Bytes as the text that design files and the bridge carry.

export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = letters.charCodeAt(i);
  return bytes;
}

/** A call takes only so many arguments. */
const SLICE = 32768;

export function toBase64(bytes: Uint8Array): string {
  let letters = '';
  for (let i = 0; i < bytes.length; i += SLICE)
    letters += String.fromCharCode(...bytes.subarray(i, i + SLICE));
  return btoa(letters);
}
