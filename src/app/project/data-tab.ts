// The Data tab: where in the project the panel stands, and the folders and designs there.
import { holdsText } from '../../base/names';
import { html, nothing } from 'lit-html';
import type { DirListing, FileEntry } from '../../../contract/bridge';
import type { LockHolder } from '../../../contract/share';
import { designName } from '../../base/file-names';
import { safeThumb } from '../../base/pictures';
import { icon, micon } from '../../ui/icon';
import { type MenuItem, openMenu } from '../../ui/menu';
import { orSay } from '../document/say';
import { shareHistory } from '../sharing/history';
import { shareOn, tryStore } from '../sharing/store';
import { dayAndTime } from '../sharing/words';
import { groups, item } from '../shell/menu-items';
import { readStore } from '../shell/store';
import { A } from '../state';
import { dataPanelGo, folderName, openDesign } from './folders';

/**
 * A list item, because its callers put it into the list of the panel, alone or above the cards.
 */
export const line = (text: string) => html`<li class="note">${text}</li>`;

/**
 * Shows the two ends of the path and leaves out what lies between: in a folder b inside a, the
 * crumbs are the home button, the project and b. At the top the link to the project is left out,
 * since its name already stands at the end.
 */
export function crumbs(root: string | null, folder: string | null) {
  // The folder's own name is used only when a chosen project folder has been stored. Otherwise the
  // project goes by its default name.
  const label = root && readStore('root') ? folderName(root) : 'Default Project';
  const toRoot = () => dataPanelGo(null);
  const chevron = micon('chevron', 9);
  return html`
    <button class="ibtn" title=${label} @click=${toRoot}>${micon('home', 14)}</button>${chevron}
    ${folder === root ? nothing : html`<button class="link" @click=${toRoot}>${label}</button>${chevron}`}
    <span class="grow">${folder && folder !== root ? folderName(folder) : label}</span>
    ${folder ? html`<i title=${folder}>${micon('link', 14)}</i>` : nothing}`;
}

export async function folderCards(folder: string) {
  let listing: DirListing;
  try {
    listing = await kelderonHost!.listDir(folder);
  } catch {
    // A folder that cannot be read becomes a line in the list, so the panel still has something to
    // draw.
    return line(`Could not read ${folder}`);
  }
  // Locks are asked for only while sharing is on. Without an answer the map is empty and the cards
  // appear without them. Its keys are file names, not paths.
  const locks = new Map(
    Object.entries((shareOn() && (await tryStore('locks', { dir: folder }))?.locks) || {}),
  );
  const wanted = (name: string) => holdsText(name, A.dpQuery);
  // Folders come before designs, and the search text filters both by name.
  const cards = [
    ...listing.dirs.filter(wanted).map(name => folderCard(folder, name)),
    ...listing.files.filter(({ name }) => wanted(name)).map(file => designCard(file, locks.get(file.name))),
  ];
  // While a search is on, its line stands above the cards, so that an empty result is not taken
  // for an empty folder.
  if (A.dpQuery) return [line(`${cards.length ? 'Names' : 'No names here'} with "${A.dpQuery}"`), cards];
  return cards.length ? cards : line('No designs here yet. Save one with Ctrl+S.');
}

/** The second click of a double click meets whatever the first one brought up. */
const once = (run: () => unknown) => (event: MouseEvent) => event.detail < 2 && run();

/**
 * The path is joined by the host at the click, so the separator of the system is used.
 */
const folderCard = (parent: string, name: string) => html`
  <li @click=${once(async () => dataPanelGo(await kelderonHost!.joinPath([parent, name])))}>
    <i class="dir">${icon('folder', 24)}</i><span class="grow" title=${name}>${name}</span>
  </li>`;

/**
 * The design that is open is marked as selected; for the others, nothing removes the attribute
 * altogether. A lock is shown only when somebody else holds it.
 */
function designCard({ name, path, mtime, thumb }: FileEntry, lock?: LockHolder) {
  // Without a usable thumbnail the card falls back to an icon.
  const picture = safeThumb(thumb);
  return html`
    <li aria-selected=${path === A.path ? 'true' : nothing} @click=${once(() => openDesign(path))}>
      ${picture ? html`<img src=${picture} alt="">` : html`<i class="dir">${icon('body', 24)}</i>`}
      <span class="grow">
        <span class="name" title=${designName(name)}>${icon('design', 12)}<span>${designName(name)}</span></span>
        <small>${dayAndTime(mtime)}</small>
        ${
          lock && !lock.mine
            ? html`<small class="editing" title="Open on ${lock.device || 'another PC'}">● ${lock.name} is editing</small>`
            : nothing
        }
      </span>
      ${menuButton(() => designMenu(path))}
    </li>`;
}

/**
 * The host calls are wrapped in orSay to report a failure. openDesign needs no wrapper here
 * because it does that itself.
 */
const designMenu = (path: string): MenuItem[] =>
  groups(
    [
      item('Open', () => openDesign(path)),
      item('Open in new window', () => orSay(kelderonHost!.openWindow(path))),
      item('History…', () => shareHistory(path)),
    ],
    [item('Show in folder', () => orSay(kelderonHost!.showItem(path), 'Could not show the file: '))],
  );

/**
 * Takes a function, so the items are made when the menu opens and not for every card on every
 * draw.
 */
export function menuButton(items: () => MenuItem[]) {
  const open = (event: MouseEvent) => {
    // The button lies inside a card that opens its design on a click. Without this line, opening
    // the menu would open the design as well.
    event.stopPropagation();
    const by = event.currentTarget as Element;
    // The menu starts at the left edge of the button, two pixels below it.
    const { left, bottom } = by.getBoundingClientRect();
    openMenu(items(), left, bottom + 2, { by });
  };
  return html`<button class="ibtn" aria-label="More" @click=${open}>${micon('caret', 9)}</button>`;
}
