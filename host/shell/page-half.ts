// The page's half of the bridge. It runs in the page from its source text, before the page's own
// code, so it may use nothing but its arguments.
import type { pack, unpack } from './packing';

export interface PageHalf {
  table: Record<string, { channel: string; kind: 'ask' | 'tell' | 'hear'; announce?: string }>;
  /** What `kelderonHost` holds beside its operations. */
  values: Record<string, unknown>;
  /** A message of more characters goes over the file server. */
  limit: number;
}

export function installBridge(
  { table, values, limit }: PageHalf,
  tools: { pack: typeof pack; unpack: typeof unpack },
) {
  if (window !== window.top) return;
  const send: (text: string) => void = (window as any).kelderonSend;
  const waiting = new Map<number, { resolve(answer: any): void; reject(error: Error): void }>();
  const listeners = new Map<string, ((message: any) => void)[]>();
  let last = 0;

  async function post(head: object, message: unknown) {
    const { text, bytes } = tools.pack(message);
    if (!bytes.length && text.length <= limit) return send(JSON.stringify({ ...head, message }));
    const address = await ask('address');
    const put = await fetch(address, { method: 'PUT', body: new Blob([text, '\0', ...bytes]) });
    if (!put.ok) throw new Error(`The host did not take the data (${put.status})`);
    send(JSON.stringify({ ...head, address }));
  }

  function ask(channel: string, message?: unknown): Promise<any> {
    const id = ++last;
    return new Promise((resolve, reject) => {
      waiting.set(id, { resolve, reject });
      post({ id, channel }, message).catch(reject);
    });
  }

  async function receive({ id, channel, message, address, error }: any) {
    const call = waiting.get(id);
    waiting.delete(id);
    try {
      if (address) message = tools.unpack(new Uint8Array(await (await fetch(address)).arrayBuffer()));
      if (error !== undefined) throw new Error(error);
      call?.resolve(message);
    } catch (failure) {
      call?.reject(failure as Error);
    }
    for (const fn of listeners.get(channel) ?? []) fn(message);
  }

  const bridge: Record<string, unknown> = { ...values };
  for (const [name, { channel, kind, announce }] of Object.entries(table)) {
    if (kind === 'ask') bridge[name] = (message: unknown) => ask(channel, message);
    if (kind === 'tell') bridge[name] = (message: unknown) => void post({ channel }, message);
    if (kind === 'hear')
      bridge[name] = (fn: (message: any) => void) => {
        listeners.set(channel, [...(listeners.get(channel) ?? []), fn]);
        if (announce) send(JSON.stringify({ channel: announce }));
      };
  }
  Object.defineProperty(window, 'kelderonHost', { value: Object.freeze(bridge) });
  Object.defineProperty(window, 'kelderonReceive', { value: receive });
  // A resize that the page itself announces to its own listeners is not one of the window.
  window.addEventListener('resize', event => {
    if (event.isTrusted) send(JSON.stringify({ channel: 'resized' }));
  });
}
