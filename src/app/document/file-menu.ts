// The File menu of the window.
import { type MenuItem, openMenu } from '../../ui/menu';
import { captureImageDialog, exportDialog, print3dDialog } from '../exporters/dialogs';
import { provide, provided } from '../shell/actions';
import { resetLayout } from '../shell/keys/keys';
import { never } from '../shell/menu-items';
import { entryFor } from '../shell/run';
import type { Layout } from '../shell/state';
import { toggleFullScreen, uiToggle } from '../shell/bars/view-settings';
import { A } from '../state';
import { newDesign, openDoc, recoverDocuments, saveDesign, saveVersion } from './commands';

/** Entries that other folders answer. */
export const fileActions: Partial<
  Record<'newDrawing' | 'newElectronics' | 'newLibrary' | 'history' | 'share', () => void>
> = {};

function fileMenu(): void {
  const by = document.getElementById('filebutton')!;
  const { left, bottom } = by.getBoundingClientRect();
  openMenu(entries(), left, bottom + 2, { by });
}

const entries = (): MenuItem[] => [
  [
    'New',
    [
      { label: 'New Design', icon: 'design', key: 'Ctrl+N', run: newDesign },
      { label: 'New Drawing', icon: 'drawing', run: fileActions.newDrawing },
      { label: 'New Electronics Design', icon: 'pcb3d', run: fileActions.newElectronics },
      { label: 'New Electronics Library', icon: 'pcb3d', run: fileActions.newLibrary },
    ],
  ],
  never('Add To Assembly', 'insertcomp'),
  { label: 'Open…', icon: 'folder', key: 'Ctrl+O', run: openDoc },
  { label: 'Recover Documents', icon: 'history', run: recoverDocuments },
  { label: 'Upload…', icon: 'insert', run: provided('dataUpload') },
  '-',
  { label: 'Save', icon: 'save', key: 'Ctrl+S', run: () => saveDesign() },
  { label: 'Save As', key: 'Ctrl+Shift+S', run: () => saveDesign(true) },
  never('Save As Latest'),
  { label: 'Export…', icon: 'print3d', run: exportDialog },
  '-',
  { label: 'Create Version', run: saveVersion },
  { label: '3D Print', icon: 'print3d', run: print3dDialog },
  { label: 'Capture Image…', icon: 'canvas', run: captureImageDialog },
  { label: 'History…', icon: 'history', run: fileActions.history },
  { label: 'Share This Project…', icon: 'datapanel', run: fileActions.share },
  '-',
  never('View Details on Web'),
  ['View', viewMenu()],
];

const panel = (label: string, part: keyof Layout, key?: string): MenuItem => ({
  label,
  key,
  check: A.ui[part],
  run: () => uiToggle(part),
});

const viewMenu = (): MenuItem[] => [
  { label: 'Reset to Default Layout', key: 'Ctrl+Alt+R', run: resetLayout },
  '-',
  panel('Show Data Panel', 'data', 'Ctrl+Alt+P'),
  panel('Show Browser', 'browser', 'Ctrl+Alt+B'),
  panel('Show Comments', 'comments', 'Ctrl+Alt+A'),
  panel('Show Timeline', 'timeline'),
  panel('Show Navigation Bar', 'navbar', 'Ctrl+Alt+N'),
  panel('Show View Cube', 'cube', 'Ctrl+Alt+V'),
  entryFor('scripts', 'Show Text Commands', {
    key: 'Ctrl+Alt+C',
    check: !document.getElementById('scripts')?.hidden,
  }),
  '-',
  { label: 'Enter Full Screen', key: 'Ctrl+Shift+F', run: toggleFullScreen },
];

provide({ fileMenu });
