// Whether the home screen covers the window, and how it was left.
import { hook } from '../../base/hook';
import { provided } from '../shell/actions';
import { A, addState } from '../state';

export interface HomeState {
  on: boolean;
  tab: 'mine' | 'projects' | 'tasks' | 'samples' | 'learn';
  view: 'grid' | 'list';
  sort: 'opened' | 'modified' | 'name';
  /** The natural order of the key: newest first, A to Z. */
  desc: boolean;
  q: string;
  hideCards: boolean;
}

declare module '../state' {
  interface AppState {
    home: HomeState;
  }
}
addState({
  home: { on: false, tab: 'mine', view: 'grid', sort: 'opened', desc: true, q: '', hideCards: false },
});

export function coverWindow(on: boolean): void {
  if (on === A.home.on) return;
  A.home.on = on;
  document.body.classList.toggle('at-home', on);
  document.getElementById('homebutton')!.setAttribute('aria-pressed', String(on));
  document.getElementById('doctab')!.setAttribute('aria-selected', String(!on));
  for (const covered of document.querySelectorAll<HTMLElement>('#toolbar, #view, #timeline'))
    covered.inert = on;
  document.getElementById('home')!.hidden = !on;
  // The data panel makes way for the home screen, and takes its room back.
  A.viewer?.resize();
  dispatchEvent(new Event('resize'));
  provided('placeChanged')?.();
}

export const closeHome = (): void => coverWindow(false);

/** Runs the script sample at this place of their list. Answers its error, if any. */
export const runSample = hook(
  async (_index: number): Promise<string | undefined> => 'Scripts are not ready yet',
);
