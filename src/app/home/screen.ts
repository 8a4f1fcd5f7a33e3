// The frame of the home screen: the side column, the banner with its search, and the page on show.
import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { choice } from '../../ui/form';
import { icon, micon } from '../../ui/icon';
import { NO_EFFECT } from '../../ui/idle';
import '../../ui/look/home.css';
import { openDoc } from '../document/commands';
import { showNewDialog } from '../newdesign';
import { hubLabel } from '../project/user';
import { A } from '../state';
import type { HomeState } from './state';
import { fillRecent } from './designs';
import './home.css';
import { fillTutorials, learnPage } from './learn/page';
import { minePage } from './mine';
import { change, redraw } from './parts';
import { BANNER } from './pictures';
import { fillProjects, projectsPage } from './projects';
import { samplesPage } from './samples';

interface HomePage {
  name: string;
  draw(): unknown;
  /** Fetches what the page lists; it is drawn again then. */
  fill?(): Promise<void>;
}

const TASK_ORDERS = ['Due date', 'Name'].map(order => [order, order]);

const tasksPage = () => html`
  <h2 class="title">Tasks</h2>
  <div class="recentbar">
    <h3>Assigned to me</h3>
    <span class="dim">Sort by</span>
    <span class="idle" title=${NO_EFFECT}>${choice({ label: 'Sort by' }, TASK_ORDERS)}</span>
  </div>
  <p class="dim">No tasks assigned to you.</p>`;

const PAGES: Record<HomeState['tab'], HomePage> = {
  mine: { name: 'My Kelderon', draw: minePage, fill: fillRecent },
  projects: { name: 'Projects', draw: projectsPage, fill: fillProjects },
  tasks: { name: 'Tasks', draw: tasksPage },
  samples: { name: 'Samples', draw: samplesPage },
  learn: { name: 'Learn', draw: learnPage, fill: fillTutorials },
};

const side = () => html`
  <aside>
    <h1>${icon('design', 24)}Kelderon</h1>
    <p class="hub">${micon('gear')}<span class="grow">${hubLabel()}</span>${micon('down', 10)}</p>
    <button class="btn" @click=${openDoc}>Open…</button>
    <button class="btn" @click=${() => showNewDialog()}>New…</button>
    <nav>
      ${Object.entries(PAGES).map(
        ([tab, { name }]) => html`
          <button data-page=${tab} aria-current=${tab === A.home.tab ? 'page' : nothing}
            @click=${() => change({ tab: tab as HomeState['tab'] })}>${name}</button>`,
      )}
    </nav>
  </aside>`;

function search(event: SubmitEvent): void {
  event.preventDefault();
  change({ tab: 'mine', q: (event.target as Element).querySelector('input')!.value });
}

const banner = () => html`
  <form class="banner" @submit=${search}>
    ${BANNER}
    <label class="well">${micon('search')}
      <input placeholder="Search by design properties or file name in current hub" spellcheck="false"
        .value=${A.home.q}>
    </label>
    <button class="btn">Search</button>
  </form>`;

export function renderHome(again = true): void {
  if (!A.home.on) return;
  const { tab } = A.home;
  const page = keyed(tab, html`<main class="scroll" data-page=${tab}>${PAGES[tab].draw()}</main>`);
  render(html`${side()}<div class="homepage">${banner()}${page}</div>`, document.getElementById('home')!);
  if (again) void PAGES[tab].fill?.().then(() => renderHome(false));
}

redraw.fill(again => renderHome(!!again));
