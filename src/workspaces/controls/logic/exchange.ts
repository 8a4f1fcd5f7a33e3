// The windows through which programs, tags and whole projects go out and come in.
import { html } from 'lit-html';
import { pickBinary, textOf } from '../../../app/insert/pick';
import { exportFile } from '../../../app/document/write';
import { counted } from '../../../base/words';
import {
  addImported,
  exportTagsCSV,
  fileBase,
  importL5X,
  importTagsCSV,
  projectFileText,
  readProjectFile,
  writeL5X,
} from '../../../engine/plcconv';
import { closeModal, modal, toast } from '../../../ui/messages';
import type { LogicHost } from './host';

/** A failure is said, and the window stays for another try. */
function offer(caption: string, note: string, act: () => Promise<unknown>, primary = false) {
  // Only a rejected promise is caught here. The import handlers are async, so a sentence thrown
  // while a file is read arrives as a rejection and is shown as a toast.
  const click = () => act().catch(error => toast(error.message, 'err'));
  return html`<button class=${primary ? 'btn primary' : 'btn'} @click=${click}>${caption}</button>${note && html`<p class="dim">${note}</p>`}`;
}

const listed = (remarks: string[]) =>
  html`<div class="remarks">${remarks.map(text => html`<p>• ${text}</p>`)}</div>`;

/** `written` tells of the program that has just been exported. */
export function ctExport(ui: LogicHost, written?: { differs: string[]; renamed: string[] }): void {
  // Opened from the menu there is no `written`, and both lists are empty and not drawn. After an
  // export `program` opens the window again with the remarks.
  const { differs: differences, renamed } = written ?? { differs: [], renamed: [] };
  const save = (ending: string, kind: string, data: string, said: string) =>
    exportFile({ name: fileBase(ui.proj) + ending, data, kind, said });
  const program = async () => {
    // `notes` is all that `writeL5X` answers besides the text, and is handed on whole to the next
    // `ctExport`.
    const { text, ...notes } = writeL5X(ui.proj);
    const { differs } = notes;
    const done = `Exported the PLC program${differs.length ? `, with ${counted(differs.length, 'difference')}` : ''}`;
    // When `save` answers something falsy, the window stays as it was, without remarks about a
    // file that was not written.
    if (await save('.L5X', 'L5X', text, done)) ctExport(ui, notes);
  };
  modal(
    'EXPORT',
    html`
      <div class="mbody logic">
        <p>Save the control drawings in other formats.</p>
        ${offer('PLC program (.L5X, rung text)', 'The rungs as text in an L5X file. Check it in your PLC software before downloading it to a real controller.', program, true)}
        ${differences.length ? html`<p class="caution">These will not do the same in a controller:</p>${listed(differences)}` : ''}
        ${renamed.length ? html`<p>These names are written otherwise in the file:</p>${listed(renamed)}` : ''}
        ${offer('Tag list (.csv)', '', () => save('_tags.csv', 'CSV', exportTagsCSV(ui.proj), 'Exported the tag list'))}
        ${offer('Control project (.kelctl)', 'The .kelctl file holds every sheet, the catalog and the parts. Import it into another design.', () => save('.kelctl', 'Kelderon controls', projectFileText(ui.proj), 'Exported the control project'))}
      </div>`,
  );
}

/** Throws a sentence when the file cannot be read, and then changes nothing. */
export function ctImportL5X(ui: LogicHost, text: string) {
  // Reading comes first because it can throw: up to here the simulator still runs and no undo step
  // exists. The undo step must then come before `addImported`, which changes the project in place.
  const result = importL5X(text, ui.proj);
  const { sheets, notes, rungs, skipped, tags } = result;
  ui.stopSim();
  ui.snap();
  addImported(ui.proj, result);
  ui.show(sheets[0]);
  // Sheets that are not Structured Text are counted as ladder. Of three sheets with one text,
  // `where` names two ladder sheets and one routine; with no text the second half is dropped.
  const texts = sheets.filter(sheet => sheet.kind === 'st').length;
  const where =
    counted(sheets.length - texts, 'ladder sheet') +
    (texts ? `, and ${counted(texts, 'Structured Text routine')}` : '');
  modal(
    'L5X IMPORTED',
    html`
      <div class="mbody logic">
        <p><b>${rungs - skipped} of ${rungs} rungs drawn</b> on ${where}. ${tags.size} tag descriptions read.</p>
        ${notes.length ? listed(notes) : html`<p>Everything in the file was read.</p>`}
        <p class="dim">
          Buttons come in as plain contacts. To press one in the simulator, choose a pushbutton as Instruction in its
          properties; for a STOP that is closed at rest, a selector switch.
        </p>
        <p class="dim">
          Not all tags, timers and special instructions of the software that wrote the file have an equal here, and
          its Structured Text may need small edits before it runs.
        </p>
      </div>
      <footer class="mfoot"><button class="btn primary" @click=${closeModal}>OK</button></footer>`,
  );
  // For callers that want the counts; the import window ignores it.
  return result;
}

/**
 * `importTagsCSV` changes the project it is given and answers how many instructions it updated.
 * The trial's count is thrown away. If the trial throws, the project is untouched and the button's
 * handler shows the message.
 */
function importTags(ui: LogicHost, text: string): void {
  // Tried on a copy, so that a file that is refused leaves no undo step.
  importTagsCSV(structuredClone(ui.proj), text);
  ui.snap();
  toast(`Updated ${importTagsCSV(ui.proj, text)} instructions from the CSV`);
  closeModal();
  ui.refresh();
}

/**
 * Puts the file's project in place of the open one. It is read before anything is touched, so a
 * file that throws changes nothing. The undo step has to hold the old project, so it comes before
 * the assignment. A sheet of the new project is shown at once, because the one on show belongs to
 * the old.
 */
function importProject(ui: LogicHost, text: string): void {
  const { project, dropped } = readProjectFile(text);
  ui.stopSim();
  ui.snap();
  ui.proj = project;
  ui.show(project.sheets[0]);
  closeModal();
  // Damaged items do not stop the import: the rest is already in place, and the toast is only
  // coloured as an error so that the loss is noticed.
  if (dropped) toast(`Imported the control project, without ${counted(dropped, 'damaged item')}`, 'err');
  else toast('Imported the control project');
}

export function ctImport(ui: LogicHost): void {
  // Makes the click handler for one kind of file. No file chosen, or one of size 0, ends quietly
  // with the window still open. `take` is called inside the async function, so that what it throws
  // reaches the catch in `offer`.
  const open =
    (name: string, extensions: string[], take: (ui: LogicHost, text: string) => unknown) => async () => {
      const file = await pickBinary({ name, extensions });
      if (file?.size) take(ui, textOf(file));
    };
  modal(
    'IMPORT',
    html`
      <div class="mbody logic">
        ${offer('Tag descriptions & addresses (.csv)', 'Columns: Name, Address, Description (Type and Lines are ignored). Fills in the matching tags.', open('CSV', ['csv'], importTags), true)}
        ${offer('Program (.L5X)', "A routine exported as L5X from the PLC maker's programming software. Its ladder rungs and Structured Text are added as new routines; nothing you have is replaced.", open('L5X', ['l5x', 'L5X', 'xml'], ctImportL5X))}
        ${offer('Control project (.kelctl)', "Replaces this design's control drawings (you can undo it).", open('Kelderon controls', ['kelctl', 'json'], importProject))}
      </div>`,
  );
}
