// The windows Export, Capture Image and 3D Print.
import { visibleBodies } from '../document/visible';
import { html, type TemplateResult } from 'lit-html';
import { fileName, safeName, withEnding } from '../../base/file-names';
import { choice, field, form, textBox, tick, ticked, typed } from '../../ui/form';
import { confirmWindow, toast } from '../../ui/messages';
import { numberIn } from '../../ui/number-field';
import { addCommands } from '../commands/table';
import type { Detail } from '../display/meshes';
import { orSay } from '../document/say';
import { dataFolder, exportFile, inDataFolder } from '../document/write';
import { A } from '../state';
import { exportAs } from './export-as';

/** `read` takes the answers while the window still stands; what it returns runs when it is gone. */
const ask = (title: string, rows: TemplateResult[], okLabel: string, read: () => () => Promise<unknown>) =>
  form(
    title,
    rows,
    () => {
      const run = read();
      queueMicrotask(() => void orSay(run()));
    },
    okLabel,
  );

// ------------------------------------------------------------------ export

const TYPES: [string, string][] = [
  ['kelderon', 'Kelderon design (*.kelderon)'],
  ['step', 'STEP Files (*.step)'],
  ['stl', 'STL Files (*.stl)'],
  ['3mf', '3MF Files (*.3mf)'],
  ['obj', 'OBJ Files (*.obj)'],
  ['glb', 'glTF Binary (*.glb)'],
  ['png', 'PNG image (*.png)'],
];

export async function exportDialog(): Promise<void> {
  const folder = await dataFolder().catch(() => null);
  const rows = [
    field('Name', textBox('exportname', A.docName)),
    field('Type', choice('exporttype', TYPES)),
    field('Location', html`<span>${folder ?? 'Ask me where'}</span>`),
    html`<p class="dim">STL and 3MF are for your slicer. STEP keeps exact geometry for other CAD programs. GLB is for Blender and game engines.</p>`,
  ];
  ask('EXPORT', rows, 'Export', () => {
    const format = typed('exporttype');
    const file = withEnding(safeName(typed('exportname').trim() || A.docName), format);
    return () => exportTo(format, file);
  });
}

async function exportTo(format: string, file: string): Promise<void> {
  const path = await inDataFolder(file).catch(() => null);
  if (path && !(await mayWrite(path))) return;
  await exportAs(format, path);
}

async function mayWrite(path: string): Promise<boolean> {
  if (!(await kelderonHost!.fileInfo(path))) return true;
  return confirmWindow('EXPORT', `${fileName(path)} is already there. Replace it?`, 'Replace');
}

// ------------------------------------------------------------------ pictures

const SIZES: [string, string][] = [
  ['1', 'Current document window size'],
  ['2', '2x'],
  ['4', '4x'],
];

export function captureImageDialog(): void {
  const rows = [
    field('Image Resolution', choice('capturesize', SIZES)),
    field('Transparent Background', tick('captureclear')),
    field('Anti-aliasing', tick('capturesmooth', true, true)),
  ];
  ask('CAPTURE IMAGE', rows, 'OK', () => {
    const size = numberIn('capturesize');
    const transparent = ticked('captureclear');
    return () => (size === 1 && !transparent ? exportAs('png') : captureView(size, transparent));
  });
}

/** The 3D view alone, since the rest of the window has one size and a ground. */
async function captureView(size: number, transparent: boolean): Promise<void> {
  const { clientWidth, clientHeight } = A.viewer.renderer.domElement;
  const options = { transparent, hideHelpers: false };
  const picture = await A.viewer.renderImage(clientWidth * size, clientHeight * size, options);
  const data = new Uint8Array(await picture.arrayBuffer());
  await exportFile({ name: `${safeName(A.docName)}.png`, data, kind: 'PNG image', said: 'Exported PNG' });
}

// ------------------------------------------------------------------ 3D print

const PRINT_TYPES: [string, string][] = [
  ['stl', 'STL (Binary)'],
  ['3mf', '3MF'],
  ['obj', 'OBJ'],
];
const REFINEMENTS: [string, string][] = [
  ['high', 'High'],
  ['medium', 'Medium'],
  ['low', 'Low'],
];

export function print3dDialog(): void {
  if (!A.result.bodies.length) {
    toast('Nothing to print yet');
    return;
  }
  const keys = new Set(A.selection.map(item => ('body' in item ? item.body : null)));
  const visible = visibleBodies();
  const picked = visible.filter(body => keys.has(body.key));
  const bodies = picked.length ? picked : visible;
  const rows = [
    field('Selection', html`<span>${bodies.length} bodies</span>`),
    field('Format', choice('printtype', PRINT_TYPES)),
    field('Refinement', choice('printfine', REFINEMENTS, 'medium')),
    field('Send to 3D Print Utility', tick('printsend')),
    html`<p class="dim">Saves a mesh file your slicer (Bambu Studio, Cura, PrusaSlicer…) can open.</p>`,
  ];
  ask('3D PRINT', rows, 'OK', () => {
    const format = typed('printtype');
    const refinement = typed('printfine') as Detail;
    const send = ticked('printsend');
    return async () => {
      const path = await exportAs(format, null, { bodies, refinement });
      if (path && send) await globalThis.kelderonHost?.showItem(path);
    };
  });
}

addCommands({
  print3d: {
    name: '3D Print',
    icon: 'print3d',
    tip: 'Exports the visible bodies as STL for your slicer.',
    run: print3dDialog,
  },
  exportstep: { name: 'Export STEP', icon: 'exportstep', run: () => void orSay(exportAs('step')) },
  exportglb: { name: 'Export GLB (Blender)', icon: 'exportglb', run: () => void orSay(exportAs('glb')) },
  export: { name: 'Export', icon: 'print3d', run: exportDialog },
});
