// Tells whether a text is still the same, without keeping it.

/** FNV-1a over its UTF-16 units, in 32 bits. */
export function digest(text: string): string {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return (hash >>> 0).toString(36);
}
