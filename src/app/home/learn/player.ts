// One tutorial video in a window, with the way to its neighbours.
import { html } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { modal } from '../../../ui/messages';
import { redraw } from '../parts';
import { type TutorialEntry, tutMarkWatched, tutorialFile } from './course';

const MISSING = html`
  <p><b>This video is not on this computer yet.</b> It comes with the full installer — get the newest Kelderon-Setup from Corvend and run it once.</p>`;

export function playTutorial(list: TutorialEntry[], i: number, missing = false): void {
  const entry = list[i];
  // The course behind the window is current whichever way that is closed.
  const watched = () => {
    tutMarkWatched(entry.id);
    redraw();
  };
  const failed = (event: Event) => (event.target as Element).isConnected && playTutorial(list, i, true);
  const video = html`
    <video controls autoplay src=${tutorialFile(entry.video)} @playing=${watched} @ended=${watched} @error=${failed}></video>`;
  modal(
    entry.title,
    html`
      <div class="mbody reading player">${missing ? MISSING : keyed(entry, video)}<p class="dim">${entry.desc}</p></div>
      <footer class="mfoot">
        <button class="btn" ?disabled=${i === 0} @click=${() => playTutorial(list, i - 1)}>Previous</button>
        <button class="btn primary" ?disabled=${i === list.length - 1} @click=${() => playTutorial(list, i + 1)}>Next tutorial</button>
      </footer>`,
  );
}
