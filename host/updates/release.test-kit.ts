// A maker's side for tests: a key, releases signed with it, and a site that serves them.
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { zipSync } from 'fflate';
import { TAG } from './updatecheck';

/**
 * Names are paths relative to the site's base, without a leading slash, as `openSite` looks them
 * up.
 */
export type Files = Record<string, string | Uint8Array>;

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
/**
 * The last 32 bytes of an Ed25519 key in SPKI form are the raw key, which is the form
 * `signatureOk` expects before it puts the DER head back on.
 */
export const KEY = publicKey.export({ format: 'der', type: 'spki' }).subarray(-32).toString('base64');

export const zipOf = (files: Files): Uint8Array =>
  zipSync(Object.fromEntries(Object.entries(files).map(([name, data]) => [name, Buffer.from(data)])), {
    level: 0,
  });

/**
 * The signature covers TAG and then the very text that is served, the same bytes `signatureOk`
 * joins together, so even a changed space in the list breaks it.
 */
export const signed = (list: string): Files => ({
  'manifest.json': list,
  'manifest.sig': JSON.stringify({
    alg: 'ed25519',
    sig: sign(null, Buffer.from(TAG + list), privateKey).toString('base64'),
  }),
});

/** `info` and `list` change what update.json and the signed list say. */
export function release(
  version: string,
  program: Files,
  info: Record<string, unknown> = {},
  list = {},
): Files {
  const described = { version, notes: ['Faster fillets.'], appZip: 'app.zip', ...info };
  // An empty `appZip` still gets a zip under `app.zip`, so only the description lacks it.
  const files = { 'update.json': JSON.stringify(described), [described.appZip || 'app.zip']: zipOf(program) };
  const listed = Object.entries(files).map(([name, data]) => ({
    name,
    size: Buffer.from(data).length,
    sha256: createHash('sha256').update(data).digest('hex'),
  }));
  // `list` is spread last and before signing, so a test can replace even `files` or `app` and
  // still have a valid signature.
  const whole = { format: 'corvend-release-1', app: 'kelderon', version, files: listed, ...list };
  return { ...files, ...signed(JSON.stringify(whole)) };
}

/** Serves whatever `files` holds at the time, and notes what is asked for. */
export async function openSite() {
  // The handler uses `site` before its declaration below; that works because requests arrive only
  // once the port is known.
  const server = createServer((request, response) => {
    const name = decodeURIComponent(request.url!.slice(1));
    site.asked.push(name);
    response.writeHead(name in site.files ? 200 : 404).end(site.files[name]);
  });
  // Port 0 lets the system pick a free one, and `address()` can tell it only after listening has
  // begun.
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening));
  const site = {
    base: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    files: {} as Files,
    asked: [] as string[],
    // Kept-alive connections would otherwise hold the server open after `close`.
    close: () => void server.close().closeAllConnections(),
  };
  return site;
}
