// The panels that lie on the view: the frame of the model browser, and the comments.
import { html } from 'lit-html';
import { micon } from '../../../ui/icon';
import { designChanged } from '../../document/hooks';
import { updateTitle } from '../../document/title';
import { A } from '../../state';

/** Both buttons of the browser's head do this: only the head stays, or all comes back. */
export function switchBrowser(): void {
  const tree = document.getElementById('tree')!;
  tree.hidden = !tree.hidden;
  document.getElementById('browser')!.toggleAttribute('data-small', tree.hidden);
}

const field = () => document.querySelector<HTMLTextAreaElement>('#comments textarea')!;

function switchComments(): void {
  const text = field();
  text.hidden = !text.hidden;
  if (!text.hidden) text.focus();
}

// It may stand open from one design to the next, and a key pressed there stores all that it holds.
designChanged.push(() => {
  field().value = A.comments;
});

function keepComments(): void {
  A.comments = field().value;
  A.dirty = true;
  updateTitle();
}

export const commentsPanel = () => html`
  <section class="comments" id="comments" ?hidden=${!A.ui.comments}>
    <header>COMMENTS<button class="ibtn" title="Comments" @click=${switchComments}>${micon('plus', 12)}</button></header>
    <textarea hidden spellcheck="false" placeholder="Notes for this design (saved with the file)"
      @input=${keepComments}></textarea>
  </section>`;
