// The user's own parts: imported from KiCad files, and kept in the page's store for every design.
import { html, nothing } from 'lit-html';
import type { LibraryFile } from '../../../contract/parts';
import { orSay } from '../../app/document/say';
import { readFile, textOf } from '../../app/insert/pick';
import { provided } from '../../app/shell/actions';
import { dropStore, readJson, readStore, tryStore } from '../../app/shell/store';
import { A } from '../../app/state';
import { counted, listInWords } from '../../base/words';
import { deviceById, footprintOf, importedDevices, registerDevice } from '../../engine/elec/library/registry';
import { besideOthers, keepWhatFits } from '../../engine/elec/library/shelf';
import { joinedPins } from '../../engine/elec/nets';
import { soundDevices } from '../../engine/elec/normalise';
import { syncBoard } from '../../engine/elec/sync';
import type { Device } from '../../engine/elec/types';
import { importFiles, type KicadImportResult } from '../../engine/kicadlib';
import { confirmWindow, modal, toast } from '../../ui/messages';
import { elecLibrary, partSources } from './dialogs/library';
import { elecRefresh } from './edits';

const ELEC_SITES = [
  ['snapmagic', 'SnapMagic Search'],
  ['ultralibrarian', 'Ultra Librarian'],
  ['cse', 'Component Search Engine'],
  ['digikey', 'Digi-Key'],
  ['mouser', 'Mouser'],
] as const;

const STORE = 'elecLib';
/** A whole library has hundreds of parts. */
const MOST_NAMED = 8;

/** The ids that this window has had. Any other in the store was put there by another window, and stays. */
const known = new Set<string>();

const stored = () => soundDevices(readJson(STORE));

/** What the open design brought along holds over the store. */
export function elecLibLoad(): void {
  for (const device of stored()) {
    known.add(device.id);
    if (!deviceById(device.id)) registerDevice(device);
  }
}

const FULL = 'Your parts library is full. Remove imported parts you no longer use.';

/** Answers the parts that found no room there. */
function keep(own: Device[]): Device[] {
  const before = stored();
  const ids = new Set(before.map(({ id }) => id));
  const others = before.filter(({ id }) => !known.has(id));
  const isKept = ({ id }: Device) => ids.has(id);
  return keepWhatFits(
    [...own, ...others.filter(({ id }) => own.every(device => device.id !== id))],
    isKept,
    besideOthers(isKept, text => tryStore(STORE, text)),
  );
}

function elecLibStore(): void {
  for (const { id } of importedDevices()) known.add(id);
  const left = keep(importedDevices());
  if (left.length) toast(`${FULL} Not kept for the next start: ${namesOf(left)}`, 'err');
}

/** Those of new devices that would be gone after a restart. Nothing is changed yet. */
function withoutRoom(devices: Device[]): Device[] {
  const before = readStore(STORE);
  const fresh = new Map(devices.map(device => [device.id, device]));
  const others = importedDevices().filter(({ id }) => !fresh.has(id));
  const left = new Set(keep([...others, ...fresh.values()]));
  if (before === null) dropStore(STORE);
  else tryStore(STORE, before);
  return devices.filter(device => left.has(device));
}

function namesOf(devices: Device[]): string {
  const names = devices.slice(0, MOST_NAMED).map(device => device.name);
  return names.join(', ') + (devices.length > MOST_NAMED ? ` and ${devices.length - MOST_NAMED} more` : '');
}

function showNotes(devices: Device[], notes: string[], back: () => void): void {
  const [was, it] = devices.length > 1 ? ['were', 'them'] : ['was', 'it'];
  modal(
    'IMPORT NOTES',
    html`
      <div class="mbody reading scroll">
        <p>${namesOf(devices)} ${was} added. Worth a look before you use ${it}:</p>
        <ul>${notes.map(note => html`<li>${note}</li>`)}</ul>
        <p class="dim">Always check an imported footprint against the part's datasheet before ordering boards.</p>
      </div>
      <footer class="mfoot"><button class="btn primary" @click=${back}>Back to parts</button></footer>`,
  );
}

function showAdded({ devices, notes: general }: KicadImportResult, from: string): void {
  const own = ({ name, notes = [] }: Device) =>
    notes.map(note => (devices.length > 1 ? `${name}: ${note}` : note));
  const notes = [...general, ...devices.flatMap(own)];
  const link = html`
    <button class="link" @click=${() => showNotes(devices, notes, show)}>${counted(notes.length, 'note')}</button>`;
  const footer = html`<b>Added ${namesOf(devices)}</b>${from && ` from ${from}`}.${notes.length ? link : nothing}`;
  const show = () => elecLibrary(devices[0].id, footer);
  provided('closeHome')?.();
  show();
}

type Imported = KicadImportResult | null;

/** `from` names the site that the files came from. Null when nothing could be read, or a whole library was refused. */
export function elecImportFiles(files: LibraryFile[], from = ''): Imported | Promise<Imported> {
  let result: KicadImportResult;
  try {
    result = importFiles(files);
  } catch (error) {
    toast((error as Error).message, 'err');
    return null;
  }
  const { devices, notes } = result;
  if (!devices.length) {
    toast(notes[0] ?? 'No part was found in that download', 'err');
    return result;
  }
  const left = withoutRoom(devices);
  if (devices.length <= MOST_NAMED && !left.length) return takeIn(result, from);
  const parts = counted(devices.length, 'part');
  const size = `This is a whole library: it holds ${parts}, and all of them would be added to your parts.`;
  const room = `Your parts library has room for ${counted(devices.length - left.length, 'more part')}. After a restart these would be gone, except from designs that use them: ${namesOf(left)}. Remove imported parts you no longer use to make room.`;
  const text = [devices.length > MOST_NAMED && size, left.length > 0 && room].filter(Boolean).join(' ');
  return confirmWindow('IMPORT PARTS', text, `Add ${parts}`).then(yes => (yes ? takeIn(result, from) : null));
}

/** What is built of each part on the board, by its reference. */
const builtPackages = () =>
  new Map(A.elec.brd.parts.map(part => [part.ref, JSON.stringify(footprintOf(part))]));

const builtOf = () => ({ packages: builtPackages(), joined: joinedPins(A.elec.sch) });

/** What an import has changed on a drawn sheet, and on a board that may be routed already. */
function changesSince({ packages: before, joined }: ReturnType<typeof builtOf>, devices: Device[]): string {
  const { packages: now, joined: joinedNow } = builtOf();
  const other = [...now.keys()].filter(ref => before.has(ref) && before.get(ref) !== now.get(ref));
  const gone = [...before.keys()].filter(ref => !now.has(ref));
  const drawn = A.elec.sch.parts.filter(part => devices.some(({ id }) => id === part.dev));
  const rewired = drawn.map(({ ref }) => ref).filter(ref => joined.get(ref) !== joinedNow.get(ref));
  return [
    rewired.length &&
      `The pins of ${listInWords(rewired)} have moved: wires there end on other pins now, or beside them`,
    other.length &&
      `${listInWords(other)} ${other.length > 1 ? 'have' : 'has'} other pads now: check the traces there`,
    gone.length && `${listInWords(gone)} ${gone.length > 1 ? 'are' : 'is'} no longer on the board`,
  ]
    .filter(Boolean)
    .join('. ');
}

function takeIn(result: KicadImportResult, from: string): KicadImportResult {
  const { devices } = result;
  const before = builtOf();
  for (const device of devices) registerDevice(device);
  // A new version of a part that is in use may have other pins.
  if (A.elec.sch.parts.some(part => devices.some(device => device.id === part.dev))) {
    syncBoard(A.elec.sch, A.elec.brd);
    elecRefresh();
  }
  const changes = changesSince(before, devices);
  showAdded(result, from);
  toast(`Added ${namesOf(devices)} to your parts`);
  if (changes) toast(changes, 'err');
  elecLibStore();
  return result;
}

function elecPickFiles(): void {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', multiple: true, accept: '.kicad_sym,.kicad_mod,.lib' });
  input.onchange = async () => {
    const read = async (file: File) => ({ name: file.name, text: textOf(await readFile(file)) });
    const files = await orSay(Promise.all([...input.files!].map(read)));
    if (files?.length) await elecImportFiles(files);
  };
  input.click();
}

async function openSite(site: string): Promise<void> {
  if (!globalThis.kelderonHost)
    toast(
      'Finding parts online works in the desktop app. Here, download the KiCad files and use Import KiCad files.',
    );
  else if (await orSay(kelderonHost!.partsOpen({ site })))
    toast('Find the part, choose the KiCad format and download. It is added to your parts here.');
}

partSources.fill(() => ({ sites: ELEC_SITES, openSite, pickFiles: elecPickFiles, store: elecLibStore }));
