// Release notes at the start, and the quiet checks for updates from then on.
import { afterOpening } from '../commands/hooks';
import { provide } from '../shell/actions';
import { readStore } from '../shell/store';
import { showAbout } from './about';
import { checkForUpdates } from './check';
import { showNotice, showWhatsNew } from './notes';

const FIRST_CHECK_MS = 4000;
const CHECK_EVERY_MS = 120_000;

/**
 * Read anew at every check, so a changed setting counts without a restart. Anything but '0' means
 * on.
 */
const autoUpdate = () => readStore('autoupd') !== '0';

export function startUpdates(): void {
  provide({ whatsNew: showWhatsNew, about: showAbout, checkUpdates: () => checkForUpdates(true) });
  // The notes load in the background. The promise gives null when no notice went up, and then
  // there is nothing for the hook to hide.
  void showNotice().then(hide => hide && afterOpening.push(hide));
  if (!globalThis.kelderonHost) return;
  const check = () => autoUpdate() && checkForUpdates(false);
  setTimeout(check, FIRST_CHECK_MS);
  setInterval(check, CHECK_EVERY_MS);
  addEventListener('focus', check);
}
