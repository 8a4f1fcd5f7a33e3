// Every save of a design file goes through the host's store, which keeps it in the history and never
// lets it replace a save that this window has not seen.
import { html } from 'lit-html';
import type { SaveAnswer } from '../../../contract/share';
import { designName, fileName, isDesignFile } from '../../base/file-names';
import { choose, toast } from '../../ui/messages';
import { saveDesign } from '../document/commands';
import { designSession } from '../document/file';
import { proposedFile, saySaved, writeDesign } from '../document/design-file/save';
import { orSay } from '../document/say';
import { DESIGN_FILES } from '../document/write';
import { user } from '../shell/user';
import { A } from '../state';
import { attach, shareBar } from './session';
import { askStore, shareOn } from './store';
import { isOwnWindow, onDevice } from './words';

/** For a script, which cannot see the window that tells the user. */
const CHANGED = 'is open or was changed elsewhere, so it stays, and the design was saved beside it as';

/** Equals no revision, so that the store writes a copy. */
const HELD = 'held by someone else';

/** The path written; null when nothing was; undefined for a file that the store does not look after. */
export async function saveShared(
  target: string | null,
  scripted: boolean,
): Promise<string | null | undefined> {
  if (!shareOn() || (target && !isDesignFile(target))) return undefined;
  const file = target ?? (await askForPlace());
  if (!file) return null;
  const own = file === A.path;
  const holder = own ? A.share.ro : null;
  if (holder && !scripted) {
    void shareAskRO();
    return null;
  }
  const base = own ? (holder ? HELD : A.share.base) : undefined;
  let answer!: SaveAnswer;
  await writeDesign(async data => (answer = await askStore('save', { file, data, who: user(), base })).path);
  if (A.share.state === 'newer' && A.path === answer.path) shareBar(null);
  if (answer.conflict) void tellOfCopy(file, answer, holder?.name);
  else saySaved();
  if (answer.conflict && scripted) toast(`${fileName(file)} ${CHANGED} ${fileName(answer.path)}`, 'err');
  return answer.path;
}

async function askForPlace(): Promise<string | null> {
  const session = designSession;
  const file = await kelderonHost!.pickSave({ defaultName: await proposedFile(), filters: DESIGN_FILES });
  if (file && session !== designSession)
    throw new Error('The design was not saved: another one was opened meanwhile');
  return file;
}

async function tellOfCopy(file: string, { path, theirs }: SaveAnswer, holder?: string): Promise<void> {
  const other = holder ?? theirs?.by ?? 'Someone else';
  const design = html`<b>${designName(file)}</b>`;
  let why = html`<b>${other}</b> saved ${design} while you had it open, so Kelderon did not save over their work.`;
  if (holder) why = html`<b>${holder}</b> has ${design} open for editing, so Kelderon did not save over it.`;
  else if (theirs?.unreadable)
    why = html`${design} could not be read just now and may hold a newer save, so Kelderon did not save over it.`;
  const text = html`
    <div class="prose">
      <p>${why}</p>
      <p>Your work is safe. It was saved beside it as <b>${designName(path)}</b>${
        A.path === path ? ', and that is the design you have open now' : ''
      }.</p>
      <p class="dim">To bring the two together, open both and copy what you need from one into the other.</p>
    </div>`;
  const open = `Open ${other}'s version in a new window`;
  if ((await choose('SAVED AS A COPY', text, 'OK', open)) === open)
    await orSay(kelderonHost!.openWindow(file));
}

async function shareAskRO(): Promise<void> {
  const { ro } = A.share;
  const own = isOwnWindow(ro);
  const text = own
    ? html`
    <div class="prose">
      <p>Your other window has this design open, so saving here would clash with your work there.</p>
      <p>Save your changes as a copy, or go on editing here.</p>
    </div>`
    : html`
    <div class="prose">
      <p><b>${ro?.name || 'Someone'}</b> has <b>${A.docName}</b> open${onDevice(ro)}, so saving here would clash with their work.</p>
      <p>Save your changes as a copy, or take over editing (they are told, so ask them first).</p>
    </div>`;
  const title = own ? 'OPEN IN ANOTHER WINDOW' : 'SOMEONE ELSE IS EDITING';
  const answer = await choose(title, text, 'Save a copy', 'Take over and save', 'Cancel');
  if (answer === 'Save a copy') await saveDesign(true);
  if (answer !== 'Take over and save') return;
  await attach(true);
  if (!A.share.ro) await saveDesign();
}
