// The bar at the bottom of the view: how the view is turned and what it shows.
import { html } from 'lit-html';
import { micon } from '../../../ui/icon';
import { closeMenus, type MenuItem, openMenu } from '../../../ui/menu';
import { toast } from '../../../ui/messages';
import { A } from '../../state';
import { displayMenu, fitMenu, gridMenu, orbitMenu, viewportsMenu } from './nav-menus';
import { type Drag, setNavOverride } from './nav-drag';
import { fitView } from './view-settings';

const MENUS: Record<string, () => MenuItem[]> = {
  orbit: orbitMenu,
  fit: fitMenu,
  display: displayMenu,
  grid: gridMenu,
  viewports: viewportsMenu,
};

const button = (name: string, title: string) => html`
  <button class="ibtn" data-nav=${name} title=${title} ?data-menu=${name in MENUS && !(name === 'orbit' || name === 'fit')}
    @click=${(event: MouseEvent) => navButton(name, event.currentTarget as HTMLElement)}>${micon(name)}</button>`;

const caret = (name: string, label: string) => html`
  <button class="ibtn more" aria-label=${label} data-menu
    @click=${(event: MouseEvent) => navMenu(name, event.currentTarget as HTMLElement)}>${micon('caret', 9)}</button>`;

export const navbar = () => html`
  <nav class="navbar" id="navbar" ?hidden=${!A.ui.navbar}>
    ${button('orbit', 'Orbit (Shift + middle mouse)')}${caret('orbit', 'Orbit menu')}
    ${button('lookat', 'Look At')}${button('pan', 'Pan (middle mouse)')}${button('zoom', 'Zoom (mouse wheel)')}
    ${button('fit', 'Fit (F6)')}${caret('fit', 'Fit menu')}<hr>
    ${button('display', 'Display Settings')}${caret('display', 'Display menu')}
    ${button('grid', 'Grid and Snaps')}${caret('grid', 'Grid menu')}
    ${button('viewports', 'Viewports')}${caret('viewports', 'Viewports menu')}
  </nav>`;

export const cubeHome = (): void => A.viewer?.setView('home');

export function navButton(name: string, from: HTMLElement): void {
  if (name === 'fit') fitView();
  else if (name === 'lookat') lookAt();
  else if (name in MENUS && name !== 'orbit') navMenu(name, from);
  else setNavOverride(A.viewer.navOverride === name ? null : (name as Drag));
}

export function lookAt() {
  if (A.mode === 'sketch') return A.sketcher.lookAt();
  const face = A.selection.find(item => item.kind === 'face' && item.normal);
  if (face?.kind !== 'face' || !face.normal) return toast('Select a face to look at');
  A.viewer.animateTo(face.normal, Math.abs(face.normal[2]) > 0.95 ? [0, 1, 0] : [0, 0, 1], face.point);
}

/** Opens upwards, since the bar lies at the bottom. */
function navMenu(name: string, from: HTMLElement) {
  if (from.getAttribute('aria-expanded')) return closeMenus();
  const { left, top } = from.getBoundingClientRect();
  const menu = openMenu(MENUS[name](), left - 10, 0, { by: from });
  menu.style.top = `${Math.max(4, top - 4 - menu.getBoundingClientRect().height)}px`;
}
