// Bytes and long texts inside a message travel behind its JSON, with a zero byte between. The page runs
// these functions too, from their source text: they must not refer to anything outside themselves.

export interface Packed {
  text: string;
  bytes: Uint8Array<ArrayBuffer>[];
}

export function pack(message: unknown): Packed {
  const bytes: Uint8Array<ArrayBuffer>[] = [];
  const text = JSON.stringify(message ?? null, function (this: any, key, value) {
    const raw = this[key];
    // Quoting a large design takes seconds. Only JSON can carry half a surrogate pair.
    if (typeof raw === 'string' && raw.length > 1_000_000 && !/\p{Surrogate}/u.test(raw)) {
      // Most of it takes a byte a character; `encode` would set three aside, and be as much slower.
      const [encoder, room] = [new TextEncoder(), new Uint8Array(raw.length)];
      const { read, written } = encoder.encodeInto(raw, room);
      const rest = encoder.encode(raw.slice(read));
      bytes.push(room.subarray(0, written), rest);
      return { '\0bytes': written + rest.length, text: true };
    }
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
    if (value.text)
      return new TextDecoder('utf-8', { ignoreBOM: true }).decode(body.subarray(at - length, at));
    return body.slice(at - length, at);
  });
}
