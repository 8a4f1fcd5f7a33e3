// The files of the page, and data too large for the pipe, for our own window alone. The window finds
// this server under an address without a port; no other browser can ask for that name here.
import { randomBytes } from 'node:crypto';
import { open, readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, relative, resolve, sep } from 'node:path';
import { HEADERS } from './policy';

export const HOST = 'kelderon.localhost';
export const ORIGIN = `http://${HOST}`;

const MIME: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.wasm': 'application/wasm',
  '.css': 'text/css',
  '.py': 'text/plain',
  '.json': 'application/json',
  '.zip': 'application/zip',
  '.png': 'image/png',
  '.ttf': 'font/ttf',
  '.svg': 'image/svg+xml',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.mp4': 'video/mp4',
  '.vtt': 'text/vtt',
};
/** Data that nobody fetched, because its page was reloaded, is let go after this time. */
const KEPT_MS = 60_000;

export interface FileServer {
  port: number;
  /** An address that answers once, with this body. */
  give(body: Uint8Array): string;
  /** An address that takes one body, which `taken` then hands over. */
  take(): string;
  taken(address: string): Uint8Array;
}

/** `roots`: the folders to look in, in this order. */
export async function serveFiles(roots: string[]): Promise<FileServer> {
  const given = new Map<string, Uint8Array>();
  const awaited = new Map<string, Uint8Array | null>();

  function keep<T>(map: Map<string, T>, value: T) {
    const address = `/~once/${randomBytes(24).toString('hex')}`;
    map.set(address, value);
    setTimeout(() => map.delete(address), KEPT_MS).unref();
    return address;
  }

  async function once(address: string, request: IncomingMessage, response: ServerResponse) {
    const body = given.get(address);
    if (request.method === 'GET' && body) {
      given.delete(address);
      return response.writeHead(200, HEADERS).end(body);
    }
    if (request.method !== 'PUT' || awaited.get(address) !== null) return refuse(response, 404, 'Not found');
    const parts: Buffer[] = [];
    for await (const part of request) parts.push(part);
    awaited.set(address, Buffer.concat(parts));
    response.writeHead(204, HEADERS).end();
  }

  const server = createServer(async (request, response) => {
    // A web page elsewhere can reach this port only under another name, or says that it is elsewhere.
    const site = request.headers['sec-fetch-site'] ?? 'none';
    if (request.headers.host !== HOST || !['same-origin', 'none'].includes(String(site)))
      return refuse(response, 403, 'Forbidden');
    try {
      const address = (request.url ?? '/').split('?')[0];
      if (address.startsWith('/~once/')) await once(address, request, response);
      else await sendFile(roots, address, request, response);
    } catch {
      if (!response.headersSent) refuse(response, 404, 'Not found');
      else response.destroy();
    }
  });
  // A dialog may keep a page waiting for long; nothing here is ever slow on purpose.
  server.requestTimeout = 0;
  await new Promise<void>((listening, failed) => {
    server.once('error', failed);
    server.listen(0, '127.0.0.1', listening);
  });
  return {
    port: (server.address() as AddressInfo).port,
    give: body => keep(given, body),
    take: () => keep(awaited, null as Uint8Array | null),
    taken(address) {
      const body = awaited.get(address);
      awaited.delete(address);
      if (!body) throw new Error('The data did not arrive');
      return body;
    },
  };
}

const refuse = (response: ServerResponse, status: number, text: string) =>
  response.writeHead(status, { ...HEADERS, 'content-type': 'text/plain' }).end(text);

async function sendFile(
  roots: string[],
  address: string,
  request: IncomingMessage,
  response: ServerResponse,
) {
  let name: string;
  try {
    name = decodeURIComponent(address).replace(/^\/+/, '') || 'index.html';
  } catch {
    return refuse(response, 400, 'Bad request');
  }
  const type = MIME[extname(name).toLowerCase()] ?? 'application/octet-stream';
  for (const root of roots) {
    const path = resolve(join(root, name));
    if (relative(root, path).split(sep)[0] === '..') return refuse(response, 403, 'Forbidden');
    const headers = { ...HEADERS, 'content-type': type, 'cache-control': caching(name) };
    try {
      if (request.headers.range && /\.mp4$/i.test(name))
        return await sendRange(path, request.headers.range, headers, response);
      const body = await readFile(path);
      return response.writeHead(200, headers).end(body);
    } catch (error) {
      if (root === roots.at(-1)) throw error;
    }
  }
}

/** Built files carry a hash in their name: the same name is the same file, and the kernel stays compiled. */
const caching = (name: string) =>
  /^page\/.*-[\w-]{8}\.\w+$/.test(name) ? 'max-age=31536000, immutable' : 'no-cache';

async function sendRange(path: string, range: string, headers: object, response: ServerResponse) {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const [, first, last] = /bytes=(\d*)-(\d*)/.exec(range) ?? [];
    // "bytes=-500" asks for the last 500 bytes.
    const start = first ? Number(first) : last ? Math.max(0, size - Number(last)) : 0;
    const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
    if (start > end) {
      response.writeHead(416, { ...headers, 'content-range': `bytes */${size}` }).end();
      return;
    }
    const body = Buffer.alloc(end - start + 1);
    await file.read(body, 0, body.length, start);
    response
      .writeHead(206, {
        ...headers,
        'accept-ranges': 'bytes',
        'content-range': `bytes ${start}-${end}/${size}`,
        'content-length': body.length,
      })
      .end(body);
  } finally {
    await file.close();
  }
}
