// Asks the host for a newer release and offers the restart that installs it.
import { html, nothing } from 'lit-html';
import type { UpdateInfo } from '../../../contract/bridge';
import { newer } from '../../../contract/versions';
import { APP_VERSION } from '../../base/version';
import { toast } from '../../ui/messages';
import { screenOpen } from '../shell/keys/keys';
import { hideNotice, type Notice, putNotice, shorten } from './notice';
import { restartForUpdate } from './restart';

/** Checks that nobody asked for tell of each version once. */
let updShown = '';

export async function checkForUpdates(manual: boolean): Promise<void> {
  const say: typeof toast = manual ? toast : () => undefined;
  if (!globalThis.kelderonHost) return say('Updates work in the desktop app');
  say('Checking for updates…');
  const info = await kelderonHost!
    .checkUpdate(manual)
    .catch((error: Error): UpdateInfo => ({ version: APP_VERSION, notes: [], error: error.message }));
  if (!info) return say("Couldn't check for updates", 'err');
  if (newer(info.version, APP_VERSION)) {
    if (manual || info.version !== updShown) offerUpdate(info);
  } else if (info.error) say(`Couldn't check for updates: ${info.error}`, 'err');
  else say(`Kelderon is up to date (${APP_VERSION})`);
}

function offerUpdate({ version, notes: [note] }: UpdateInfo): void {
  updShown = version;
  const notice: Notice = {
    glyph: 'refresh',
    title: `Update ready: Kelderon ${version}`,
    body: html`
      ${note ? html`<ul><li>${shorten(note, 260)}</li></ul>` : nothing}
      <div class="buttons">
        <button class="btn primary" @click=${restartForUpdate}>Restart to update</button>
        <button class="btn" @click=${() => hideNotice(notice)}>Later</button>
      </div>`,
  };
  const panel = putNotice(notice);
  // While someone models, Space and Enter belong to the commands and must not restart the program.
  if (document.activeElement === document.body && screenOpen())
    panel.querySelector<HTMLElement>('.primary')!.focus({ preventScroll: true });
}
