// What makes a download trustworthy: a list of files signed with Ed25519, and each file's size and
// digest in that list. Where the bytes came from does not matter.
import { createHash, createPublicKey, verify } from 'node:crypto';
import settings from './release-settings.json';

const APP = 'kelderon';
/** Base addresses of the releases, each ending in a slash, tried in this order. */
export const SOURCES: string[] = settings.sources;
/** Raw public keys in Base64. A build without one takes no updates. */
export const KEYS: string[] = settings.keys;
/** Signed before the list, so that a signature made for something else is worth nothing here. */
export const TAG: string = settings.tag;

const FORMAT = 'corvend-release-1';
/** What stands before a raw Ed25519 key in a DER SubjectPublicKeyInfo. */
const SPKI_HEAD = Buffer.from('302a300506032b6570032100', 'hex');

export interface ListedFile {
  name: string;
  size: number;
  sha256: string;
}
export interface ReleaseList {
  format: string;
  app: string;
  version: string;
  files: ListedFile[];
}

/** What was downloaded is not what was signed. */
export class NotVerified extends Error {}

const sha256 = (bytes: Uint8Array): string => createHash('sha256').update(bytes).digest('hex');

export function parseJson(bytes: Uint8Array | string): any {
  try {
    return JSON.parse(typeof bytes === 'string' ? bytes : new TextDecoder().decode(bytes));
  } catch {
    return undefined;
  }
}

function signatureOk(list: Uint8Array, signature: string, keys = KEYS): boolean {
  const record = parseJson(signature);
  if (record?.alg !== 'ed25519' || typeof record.sig !== 'string') return false;
  const message = Buffer.concat([Buffer.from(TAG), list]);
  return keys.some(text => {
    const raw = Buffer.from(text, 'base64');
    if (raw.length !== 32) return false;
    try {
      const key = createPublicKey({ key: Buffer.concat([SPKI_HEAD, raw]), format: 'der', type: 'spki' });
      return verify(null, message, key, Buffer.from(record.sig, 'base64'));
    } catch {
      return false;
    }
  });
}

export function readManifest(bytes: Uint8Array, signature: string, keys = KEYS, app = APP): ReleaseList {
  if (!signatureOk(bytes, signature, keys))
    throw new NotVerified('the update is not signed by a trusted key');
  const list = parseJson(bytes);
  if (list === undefined) throw new NotVerified('the signed update list is damaged');
  const numbered = typeof list?.version === 'string' && /^\d+\.\d+\.\d+$/.test(list.version);
  if (!numbered || list.format !== FORMAT || list.app !== app || !Array.isArray(list.files))
    throw new NotVerified('the signed update list is not for this app');
  return list;
}

export function checkFile(list: Pick<ReleaseList, 'files'>, name: string, bytes: Uint8Array): ListedFile {
  const entry = list.files.find(file => file?.name === name);
  if (!entry) throw new NotVerified(`${name} is not in the signed update list`);
  if (entry.size !== bytes.length || entry.sha256 !== sha256(bytes))
    throw new NotVerified(`${name} does not match the signed update list`);
  return entry;
}
