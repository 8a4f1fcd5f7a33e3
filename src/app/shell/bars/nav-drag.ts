// The left button lent to orbit, pan or zoom.
import { A } from '../../state';

export type Drag = 'orbit' | 'pan' | 'zoom';

/** While set, a drag with the left button moves the view; `mark` shows it on the bar. */
export function setNavOverride(drag: Drag | null, mark = true): void {
  A.viewer.navOverride = drag;
  for (const element of document.querySelectorAll<HTMLElement>('#navbar [data-nav]')) {
    if (mark && element.dataset.nav === drag) element.setAttribute('aria-pressed', 'true');
    else element.removeAttribute('aria-pressed');
  }
  document.getElementById('view')?.classList.toggle('grab', !!drag);
}
