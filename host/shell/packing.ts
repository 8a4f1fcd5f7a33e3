// Bytes inside a message travel behind its JSON, unchanged, with a zero byte between. The page runs
// these functions too, from their source text: they must not refer to anything outside themselves.

export interface Packed {
  text: string;
  bytes: Uint8Array<ArrayBuffer>[];
}

export function pack(message: unknown): Packed {
  const bytes: Uint8Array<ArrayBuffer>[] = [];
  const text = JSON.stringify(message ?? null, function (this: any, key, value) {
    const raw = this[key];
    if (!ArrayBuffer.isView(raw) && !(raw instanceof ArrayBuffer)) return value;
    const view = ArrayBuffer.isView(raw)
      ? new Uint8Array(raw.buffer as ArrayBuffer, raw.byteOffset, raw.byteLength)
      : new Uint8Array(raw);
    bytes.push(view);
    return { '\0bytes': view.length };
  });
  return { text, bytes };
}

export function unpack(body: Uint8Array): any {
  const end = body.indexOf(0);
  const text = new TextDecoder().decode(body.subarray(0, end));
  if (end === body.length - 1) return JSON.parse(text);
  let at = end + 1;
  return JSON.parse(text, (_key, value) => {
    const length = value?.['\0bytes'];
    if (length === undefined) return value;
    at += length;
    return body.slice(at - length, at);
  });
}
