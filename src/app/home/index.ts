// The home screen lies over the window, below the app bar. Its pages load on first use.
import { designChanged, noteRecent } from '../document/hooks';
import { provide } from '../shell/actions';
import { screenOpen } from '../shell/keys/keys';
import { A } from '../state';
import { forgetListing, rememberFile } from './recent';
import { closeHome, coverWindow } from './state';

export const loadHome = () => import('./screen');

export async function showHome(on = true): Promise<void> {
  coverWindow(on);
  if (!on) return;
  forgetListing();
  (await loadHome()).renderHome();
}

export function startHome(): void {
  provide({ home: (on = !A.home.on) => void showHome(on), closeHome });
  screenOpen.fill(() => A.home.on);
  noteRecent.fill(rememberFile);
  designChanged.push(closeHome);
}
