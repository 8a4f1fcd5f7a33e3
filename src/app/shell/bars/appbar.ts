// The bar at the top: files and the open design on the left, help and the user on the right.
import { html, nothing } from 'lit-html';
import { icon, micon } from '../../../ui/icon';
import { closeMenus } from '../../../ui/menu';
import { addCommands } from '../../commands/table';
import { newDesign, saveDesign } from '../../document/commands';
import { redo, undo, undoSteps } from '../../document/undo';
import { provided } from '../actions';
import { accountMenu, helpMenu, jobMenu, notificationMenu, stepsMenu } from './menus';
import { A } from '../../state';
import { runCommand } from '../run';
import { initials } from '../user';

type Press = (event: MouseEvent) => void;
/**
 * What only some of the bar's buttons need; both are left out of the markup when not given.
 */
interface Extra {
  id?: string;
  /** A press on it is not one beside its open menu. */
  menu?: boolean;
}

/**
 * `nothing` removes the id attribute altogether, where undefined would leave an empty one behind.
 */
const button = (glyph: string, title: string, press: Press, { id, menu }: Extra = {}) => html`
  <button class="ibtn" id=${id ?? nothing} title=${title} ?data-menu=${menu}
    @click=${press}>${micon(glyph)}</button>`;

/**
 * A caret opens a menu, so `data-menu` is fixed here and not left to the caller. Showing only a
 * glyph and having no title, it needs the label for screen readers.
 */
const caret = (label: string, press: Press, { id }: Extra = {}) => html`
  <button class="ibtn more" id=${id ?? nothing} aria-label=${label} data-menu
    @click=${press}>${micon('caret', 9)}</button>`;

/**
 * Actions of other folders are looked up at the press, not while drawing. They may be provided
 * after the bar is on screen, and until then a press on them does nothing.
 */
export function appbar() {
  const linked = !!globalThis.kelderonHost;
  // Shared by the File button and the caret next to it. Both look at the File button to learn
  // whether the menu is open, so pressing either one closes it again.
  const fileMenu = () => {
    if (document.querySelector('#filebutton[aria-expanded]')) closeMenus();
    else provided('fileMenu')?.();
  };
  return html`
    <header class="appbar" id="appbar">
      ${button('home', 'Home', () => provided('home')?.(), { id: 'homebutton' })}
      ${button('datapanel', 'Show Data Panel', switchDataPanel, { id: 'databutton' })}
      <span class="gap"></span>
      ${button('file', 'File', fileMenu, { id: 'filebutton', menu: true })}
      ${caret('File menu', fileMenu)}
      ${button('save', 'Save (Ctrl+S)', () => saveDesign())}
      ${button('undo', 'Undo (Ctrl+Z)', undo, { id: 'undo' })}
      ${caret('Undo several steps', event => stepsMenu(event, 'undo'), { id: 'undomore' })}
      ${button('redo', 'Redo (Ctrl+Y)', redo, { id: 'redo' })}
      ${caret('Redo several steps', event => stepsMenu(event, 'redo'), { id: 'redomore' })}
      <div class="doctab" id="doctab" @click=${() => provided('closeHome')?.()}>
        ${icon('doc', 15)}<span id="docTitle">Untitled</span>
        <button class="ibtn" title="Close" @click=${closeTab}>${micon('close', 12)}</button>
      </div>
      ${button('plus', 'New Design', newDesign)}
      <span class="end"></span>
      <button class="badge" id="link" data-menu aria-invalid=${String(!linked)}
        title="Automation link for an AI coding assistant" @click=${jobMenu}>${linked ? 'Linked' : 'Preview'}</button>
      ${button('assistant', 'Kelderon Assistant', () => provided('assistant')?.(), { id: 'assistant' })}
      ${button('addins', 'Scripts and Add-Ins', () => runCommand('scripts'))}
      ${button('job', 'Job Status', jobMenu, { menu: true })}
      ${button('bell', 'Notifications', notificationMenu, { menu: true })}
      ${button('help', 'Help', helpMenu, { menu: true })}
      <button class="avatar" id="account" title="Account" data-menu @click=${accountMenu}>${initials()}</button>
    </header>`;
}

/** Greys Undo and Redo while there is nothing to take back; a click on them still says so. */
export function greyUndo(): void {
  // The counts come as a pair, undo first. With 3 steps back and 0 forth, Undo gets
  // `aria-disabled` "false" and Redo "true"; the real `disabled` is not used because it would
  // swallow the click.
  const [back, forth] = undoSteps();
  for (const [id, steps] of [
    ['undo', back],
    ['redo', forth],
  ] as const)
    document.getElementById(id)?.setAttribute('aria-disabled', String(!steps));
}

/**
 * The button lies inside the document tab, whose own click closes the home screen. Without
 * stopping the event, that handler would run as well.
 */
function closeTab(event: MouseEvent): void {
  event.stopPropagation();
  // There is one tab, so closing it means starting a new design in its place.
  newDesign();
}

/** The home screen leaves no room for it. */
function switchDataPanel(): void {
  // Has to be read before the home screen is closed, as afterwards it could no longer tell that
  // the panel was covered.
  const covered = A.home?.on;
  provided('closeHome')?.();
  // Coming from the home screen, the panel is opened for certain. Otherwise false is turned into
  // undefined, because `dataPanel` takes false as an order to close and undefined as a switch.
  provided('dataPanel')?.(covered || undefined);
}

// The same functions as behind the bar's buttons, registered so that they can also be run as
// commands.
addCommands({
  undo: { name: 'Undo', anyMode: true, run: undo },
  redo: { name: 'Redo', anyMode: true, run: redo },
});
