// Text files of other programs. Most are UTF-8; older ones, and what spreadsheets save as plain CSV, are in the
// page of Windows for western languages.

export function foreignText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}
