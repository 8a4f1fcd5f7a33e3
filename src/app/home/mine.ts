// The first page of the home screen: a welcome, ways to start, the recent designs, and ways to explore.
import { html, nothing } from 'lit-html';
import { APP_VERSION } from '../../base/version';
import { icon, micon } from '../../ui/icon';
import { modal } from '../../ui/messages';
import { table } from '../../ui/table';
import { openDoc } from '../document/commands';
import { showNewDialog } from '../newdesign';
import { createNewKind } from '../newdesign/create';
import { linkAddress, noLink } from '../shell/link';
import { showShortcuts } from '../shell/keys/shortcuts';
import { dataNewFolder, dataPickRoot, dataUpload } from '../project/folders';
import { firstName } from '../project/user';
import { A } from '../state';
import { checkForUpdates } from '../updates/check';
import { showWhatsNew } from '../updates/notes';
import { recentDesigns } from './designs';
import { change, inProject, keysWay, link, openScripts, ways } from './parts';
import { ROCKET, TICK_OVER_PLATE } from './pictures';

const address = () => linkAddress ?? '127.0.0.1:7777';
const toLearn = () => change({ tab: 'learn' });

/** A portable copy goes from hand to hand. */
const greeted = () => (globalThis.kelderonHost?.portable === false ? firstName() : 'there');

const welcome = () => html`
  <div class="welcome">
    <section>
      <h3>Kelderon ${APP_VERSION} <span class="installed">INSTALLED</span></h3>
      <p>Parametric solid modelling on your own computer. While it is open, an AI coding assistant on this computer
        can reach it at ${address()}. Designs are saved as .kelderon files in your project folder.</p>
      <div class="row">
        <button class="btn" @click=${() => checkForUpdates(true)}>Check for updates</button>
        <button class="btn" @click=${showWhatsNew}>What's new</button>
      </div>
      ${ROCKET}
    </section>
    <section>
      <h3>First things to try</h3>
      <ol>
        <li>${link('Take a tour to get oriented', showShortcuts)}</li>
        <li>${link('Open samples to explore completed designs', () => change({ tab: 'samples' }))}</li>
        <li>${link('Follow tutorials for step-by-step guidance', toLearn)}</li>
      </ol>
      ${TICK_OVER_PLATE}
    </section>
  </div>`;

export const minePage = () => html`
  <h2 class="title">Hi ${greeted()}
    <button class="ibtn" title="${A.home.hideCards ? 'Show' : 'Hide'} the welcome cards"
      @click=${() => change({ hideCards: !A.home.hideCards })}>${micon('pencil', 14)}</button>
  </h2>
  ${A.home.hideCards ? nothing : welcome()}
  <h3>Start working</h3>
  <div class="row">
    <button class="btn primary" @click=${() => showNewDialog()}>${micon('plus', 13)}New</button>
    <button class="btn" @click=${() => createNewKind({ k: 'hybrid', units: A.defaultUnits })}>${icon('body')}New Hybrid Design</button>
    <button class="btn" @click=${inProject(dataNewFolder)}>${icon('folder')}New Project</button>
    <i class="sep"></i>
    <button class="btn" @click=${openDoc}>${icon('folder')}Open</button>
    <button class="btn" @click=${inProject(dataUpload)}>${micon('upload', 14)}Upload</button>
  </div>
  ${recentDesigns()}
  <h3>Ways to explore</h3>
  ${ways([
    keysWay('Every shortcut and how the mouse moves around.'),
    ['Self-paced learning', 'Short lessons on sketching, the timeline and typing sizes.', toLearn],
    ['Scripts and Add-Ins', 'Build parts from Python or JavaScript.', openScripts],
    ['Assistant link', 'Ask an assistant, also from a phone, to build and export parts.', showLink],
    ['Blender & printing', 'Which export to use for Blender, slicers and CAD.', showExports],
    ['Project folder', 'Change where your designs are kept.', inProject(dataPickRoot)],
  ])}`;

async function showLink(): Promise<void> {
  const host = globalThis.kelderonHost;
  const guide = host
    ? await host.joinPath([await host.homeDir(), 'AUTOMATION.md'])
    : 'AUTOMATION.md in your Kelderon folder';
  modal(
    'ASSISTANT LINK',
    html`
      <div class="mbody reading">
        <p>While Kelderon is open it listens at ${address()}, on this computer only.</p>
        <p>Ask an AI coding assistant, on this computer or from your phone, for something like “a 40 mm bracket with two
          M4 holes, exported as STL”. It runs a script in this window, checks a screenshot and saves the results.</p>
        <p>The details are in <code>${guide}</code>.</p>
        <p>Status: ${linkAddress ? html`<b class="good">listening</b>` : noLink()}</p>
      </div>`,
  );
}

const EXPORTS = [
  ['3D printing (slicer)', 'STL or 3MF'],
  ['Blender (real size, right way up)', 'GLB'],
  ['Blender (keep millimetres)', 'OBJ'],
  ['Other CAD programs', 'STEP'],
  ['Picture', 'Capture Image (PNG)'],
];

const showExports = () => modal('EXPORTS', html`<div class="mbody">${table([], EXPORTS)}</div>`);
