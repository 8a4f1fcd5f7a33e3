// What becomes of a file that a supplier's site downloads: a model goes into the design, KiCad files
// into the parts library, anything else to the user's Downloads folder. Nothing is ever opened.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join, parse } from 'node:path';
import { unzipSync } from 'fflate';
import type { PartDownload } from '../../contract/parts';
import { safeName } from '../../src/base/file-names';
import { foreignText } from '../../src/base/foreign-text';
import { log } from '../log';
import type { Download, StatusKind } from '../shell/site-window';

export interface Receivers {
  /** Where models, KiCad files and zips are kept, and where the rest goes. */
  partsDir: string;
  downloadsDir: string;
  say(text: string, kind: StatusKind): void;
  send(part: PartDownload): void;
}

/**
 * A download and a file out of a zip take the same shape, so both go through the same senders.
 */
interface Entry {
  name: string;
  bytes: Buffer;
}

const CAD_EXT = /\.(step|stp|stl|obj)$/i;
const STEP_EXT = /\.(step|stp)$/i;
const EDA_EXT = /\.(kicad_sym|kicad_mod|lib)$/i;
const ZIP_EXT = /\.zip$/i;
const MEBIBYTE = 1024 * 1024;

/** The site chooses the name: what is left of it is one plain file name, on any system. */
export function downloadName(given: string): string {
  // Both kinds of slash split, whatever the system. Invisible format characters go before the dots
  // are trimmed, or one could shield a leading dot. From ../../.bashrc comes bashrc.
  const last = given
    .split(/[\\/]/)
    .pop()!
    .replace(/\p{Cf}/gu, '')
    .replace(/^[. ]+|[. ]+$/g, '');
  // Cut from the front, so that the extension, by which the file is sorted later, survives.
  const name = last ? safeName(last).slice(-120) : 'download';
  // Windows takes these names for devices even with an extension, so CON.pdf becomes _CON.pdf.
  return /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i.test(name) ? `_${name}` : name;
}

/** Sign-in tokens travel in user info and queries. */
function loggable(address: string): string {
  const url = URL.parse(address);
  return (url?.protocol.startsWith('http') ? url.origin + url.pathname : (url?.protocol ?? '')).slice(0, 200);
}

/**
 * Sorts by name, waits for the bytes, keeps them on disk and then hands them over. The file is
 * saved before it is unpacked, so a zip that cannot be read is still on disk when the user is
 * told.
 */
export async function takeDownload(download: Download, to: Receivers): Promise<void> {
  const name = downloadName(download.name);
  const isPart = [CAD_EXT, EDA_EXT, ZIP_EXT].some(kind => kind.test(name));
  log('parts download', name, loggable(download.url), 'to', isPart ? to.partsDir : to.downloadsDir);
  to.say(`Downloading ${name}…`, 'busy');
  const bytes = await bytesOf(download, name, to);
  if (!bytes) return;
  try {
    // A part file replaces an earlier one of the same name, while a file for the user gets a free
    // name and overwrites nothing found there.
    const saved = isPart
      ? keep(to.partsDir, name, bytes)
      : keep(to.downloadsDir, freeName(to.downloadsDir, name), bytes);
    const from = URL.parse(download.url.replace(/^blob:/, ''))?.hostname.replace(/^www\./, '') ?? '';
    to.say(...handOver({ name, bytes }, saved, from, to));
  } catch (error) {
    log('parts download not read', name, error);
    to.say(`Could not read ${name}: ${(error as Error).message}`, 'err');
  }
}

/** Null after a failure, which has been said. */
async function bytesOf(download: Download, name: string, { say }: Receivers): Promise<Buffer | null> {
  const { state, bytes, received, expected } = await download.ended;
  log('parts download', name, state, `${received} of ${expected} bytes`);
  // An empty buffer counts as no bytes and goes on to the second try.
  if (bytes?.length) return bytes;
  // A cancelled download is not fetched again, and neither is one whose address is not http or
  // https.
  if (state === 'cancelled') say(`Download of ${name} was cancelled`, 'err');
  else if (!/^https?:/i.test(download.url)) say(`Download of ${name} failed. Try again in a moment.`, 'err');
  else
    try {
      say('Download hiccup — trying again…', 'busy');
      const { status, type, body } = await download.fetchAgain();
      log('parts download fetched again', name, status, type);
      // Thrown so that a bad status and an empty body reach the user by the same way as a failed
      // fetch.
      if (status < 200 || status > 299) throw new Error(`the site answered ${status}`);
      if (!body.length) throw new Error('the file is empty');
      return body;
    } catch (error) {
      const reason = (error as Error).message;
      log('parts download failed', name, reason);
      say(`Download of ${name} failed (${reason}). Try again in a moment.`, 'err');
    }
  return null;
}

function freeName(folder: string, wanted: string): string {
  const { name, ext } = parse(wanted);
  let free = wanted;
  // If sheet.pdf is taken, sheet (1).pdf is tried, then sheet (2).pdf, until one is free.
  for (let n = 1; existsSync(join(folder, free)); n++) free = `${name} (${n})${ext}`;
  return free;
}

function keep(folder: string, name: string, bytes: Buffer): string {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), bytes);
  return name;
}

/** Gives what to tell the user. */
function handOver(file: Entry, saved: string, from: string, { send }: Receivers): [string, StatusKind] {
  // Library files travel together in one message, since a part needs both symbol and footprint;
  // models are sent one by one.
  const sendLibrary = (files: Entry[]) =>
    send({ eda: files.map(({ name, bytes }) => ({ name, text: foreignText(bytes) })), from });
  const sendModels = (models: Entry[]): [string, StatusKind] => {
    for (const { name, bytes } of models)
      send({ name, base64: bytes.toString('base64'), size: bytes.length });
    return [`Inserted ${models.map(({ name }) => name).join(', ')} into your design`, 'ok'];
  };
  const { name, bytes } = file;
  if (CAD_EXT.test(name)) return sendModels([file]);
  if (EDA_EXT.test(name)) {
    sendLibrary([file]);
    return [
      `Sent ${name} to Kelderon. A part needs a symbol and a footprint: download the other one too if it comes separately.`,
      'ok',
    ];
  }
  // The first four bytes tell a zip without its ending. takeDownload went by the name, so such a
  // file already lies in the Downloads folder, yet its parts are still handed over.
  if (!ZIP_EXT.test(name) && bytes.toString('latin1', 0, 4) !== 'PK\x03\x04')
    return [`Saved ${saved} to your Downloads folder (not a 3D model)`, 'ok'];

  // Library files win: from a zip with a.step and a.kicad_sym, just the symbol is sent.
  const library = unzipCAD(bytes, EDA_EXT, 40, 8 * MEBIBYTE);
  if (library.length) {
    sendLibrary(library);
    const names = library
      .slice(0, 4)
      .map(entry => entry.name)
      .join(', ');
    return [
      `Added the part from ${name} to your Kelderon parts (${names}${library.length > 4 ? '…' : ''})`,
      'ok',
    ];
  }
  // STEP is preferred, so a part that comes as both part.step and part.stl is not inserted twice.
  // The other formats are looked for when there is none.
  const steps = unzipCAD(bytes, STEP_EXT);
  const models = steps.length ? steps : unzipCAD(bytes, CAD_EXT);
  if (models.length) return sendModels(models);
  return [`${name} has no STEP, STL or OBJ file inside — pick the STEP format and download again`, 'err'];
}

/** Only so many entries below such a size are unpacked: a small zip can hold gigabytes. */
function unzipCAD(zip: Buffer, wanted: RegExp, most = 5, largest = 200 * MEBIBYTE): Entry[] {
  // Raised by the last test of the filter, so entries that fail an earlier one do not use up the
  // limit. Of seven STL files the first five are taken.
  let taken = 0;
  try {
    const files = unzipSync(zip, {
      filter: ({ name, compression, originalSize }) =>
        wanted.test(name) &&
        !/(^|\/)__MACOSX\//.test(name) &&
        (compression === 0 || compression === 8) &&
        originalSize < largest &&
        taken++ < most,
    });
    // Names inside a zip may carry folders and get the same treatment as the site's own: m/1.stl
    // becomes 1.stl.
    return Object.entries(files).map(([name, bytes]) => ({
      name: downloadName(name),
      bytes: Buffer.from(bytes),
    }));
  } catch (cause) {
    // takeDownload puts this text behind the file's name for the user.
    throw new Error('not a zip file', { cause });
  }
}
