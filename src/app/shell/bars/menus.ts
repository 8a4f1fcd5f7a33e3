// The menus of the app bar and of the workspace switcher, and what closes an open menu.
import { closeMenus, type MenuEntry, type MenuItem, openMenu } from '../../../ui/menu';
import { withoutRebuild } from '../../document/rebuild';
import { redo, undo, undoSteps } from '../../document/undo';
import { setPref } from '../../preferences/store';
import { A } from '../../state';
import { linkAddress, noLink } from '../link';
import { provided, type WindowActions } from '../actions';
import { showErrorLog } from '../windows/error-log';
import { uiSizeMenu } from '../interface-size';
import { entryFor } from '../run';
import { showShortcuts } from '../keys/shortcuts';
import { setTheme, theme } from '../theme';
import { user } from '../user';
import { openUserGuide } from '../windows/user-guide';
import { workspaceMenu } from '../../workspace/menu';

/** Pressed again, the button of an open menu closes it. */
function toggleMenu(event: MouseEvent, items: () => MenuItem[], fromRight?: number) {
  // The button that has the listener, not the icon inside it that may have been hit. The menu is
  // placed by its box and its state is read from it.
  const by = event.currentTarget as Element;
  if (by.getAttribute('aria-expanded')) return closeMenus();
  const { left, right, bottom } = by.getBoundingClientRect();
  // The entries are made only now, so ticks and counts are those of this moment. `fromRight` puts
  // the menu's left edge that far left of the button's right edge: with the edge at 1000 and 220
  // given, the menu starts at 780, which keeps it in the window for buttons at the far right.
  openMenu(items(), fromRight === undefined ? left : right - fromRight, bottom + 2, { by });
}

/** An entry whose action another folder brings. */
const entry = (label: string, name: keyof WindowActions): MenuEntry => ({
  label,
  run: provided(name) as () => void,
});

/**
 * Mouse controls and keyboard shortcuts share one window, hence the same action twice.
 */
export const helpMenu = (event: MouseEvent): void =>
  toggleMenu(event, () => [
    { label: 'User Guide (PDF)', run: openUserGuide },
    { label: 'Keyboard Shortcuts', run: showShortcuts },
    { label: 'Mouse Controls', run: showShortcuts },
    '-',
    entryFor('scripts', 'Scripting API (AUTOMATION.md)'),
    entry("What's New", 'whatsNew'),
    { label: 'Error Log', run: showErrorLog },
    '-',
    entry('Check for Updates…', 'checkUpdates'),
    entry('About Kelderon', 'about'),
  ]);

/** The preferences decide at the next start, so they have to know. */
function chooseTheme(name: 'dark' | 'light'): void {
  // Changes the theme at once; the line after it stores the choice, in the capitalised spelling
  // the preference uses.
  setTheme(name);
  setPref('general.theme', name === 'dark' ? 'Dark' : 'Light');
}

export const accountMenu = (event: MouseEvent): void =>
  toggleMenu(
    event,
    () => {
      const { name, email } = user();
      // The size can be set only where the host offers zooming, so in a plain browser the group is
      // missing along with its divider.
      const sizes: MenuItem[] = globalThis.kelderonHost?.uiZoom
        ? ['-', ['Interface size', uiSizeMenu()]]
        : [];
      return [
        { head: name },
        ...(email ? [{ head: email }] : []),
        '-',
        entry('Switch user…', 'switchUser'),
        '-',
        { label: 'Dark theme', check: theme() === 'dark', run: () => chooseTheme('dark') },
        { label: 'Light theme', check: theme() === 'light', run: () => chooseTheme('light') },
        ...sizes,
        '-',
        entry('Preferences…', 'preferences'),
        entry('Check for Updates…', 'checkUpdates'),
        entry('About Kelderon', 'about'),
      ];
    },
    220,
  );

/**
 * Both lines are headings and cannot be chosen. The time shows as "-" until a rebuild has been
 * measured.
 */
export const jobMenu = (event: MouseEvent): void =>
  toggleMenu(
    event,
    () => [{ head: linkState() }, { head: `Last rebuild: ${A.lastRebuildMs ?? '-'} ms` }],
    300,
  );

/**
 * Three cases in order: no desktop host, a host with an address, and a host without one, where
 * `noLink` supplies the end of the sentence.
 */
const linkState = () => {
  if (!globalThis.kelderonHost)
    return 'The link for an AI coding assistant works only in the desktop application';
  return linkAddress
    ? `An AI coding assistant can reach this window at ${linkAddress}`
    : `The link for an AI coding assistant is ${noLink()}`;
};

/**
 * The last twelve, newest first: of 15 notes it shows the 15th down to the 4th. `slice` makes a
 * copy, so `reverse` does not turn the stored notes around.
 */
export const notificationMenu = (event: MouseEvent): void =>
  toggleMenu(
    event,
    () =>
      A.notes.length
        ? A.notes
            .slice(-12)
            .reverse()
            .map(head => ({ head }))
        : [{ head: 'No notifications' }],
    300,
  );

// ---------- several steps back or forth

export const stepsMenu = (event: MouseEvent, way: 'undo' | 'redo'): void =>
  toggleMenu(event, () => {
    // At most ten entries, and no more than there are steps to take, so an entry never asks for a
    // step that was not there when the menu opened.
    const count = Math.min(10, undoSteps()[way === 'undo' ? 0 : 1]);
    if (!count) return [{ head: `Nothing to ${way}` }];
    return Array.from({ length: count }, (_, i) => ({
      label: `${way === 'undo' ? 'Undo' : 'Redo'} ${i ? `${i + 1} steps` : '1 step'}`,
      // Entry `i` takes `i + 1` steps. For "3 steps", `i` is 2: two steps run without a rebuild
      // and the third runs outside, so that the model is rebuilt once, at the state that was asked
      // for.
      run: () => {
        withoutRebuild(() => {
          for (let step = 0; step < i; step++) (way === 'undo' ? undo : redo)();
        });
        (way === 'undo' ? undo : redo)();
      },
    }));
  });

// ---------- workspaces

export const openWorkspaceMenu = (event: MouseEvent): void => toggleMenu(event, workspaceMenu);

// ---------- closing

/** Menus open from these; a press on them is theirs to answer. */
const OPENERS = '.menu, .marking, [data-menu]';

/**
 * Listens in the capture phase, so a press closes the menus even where an element further down
 * stops the event.
 */
export function closeMenusOnPress(): void {
  addEventListener(
    'pointerdown',
    event => {
      // The right button is left out. Openers are spared because closing on the press would clear
      // their expanded state, and the click that follows would open the menu again. A target
      // without `closest`, such as the document, counts as outside.
      if (event.button !== 2 && !(event.target as Element).closest?.(OPENERS)) closeMenus();
    },
    true,
  );
}
