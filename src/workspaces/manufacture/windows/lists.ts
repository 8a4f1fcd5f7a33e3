// The Post Library and the Task Manager.
import { html } from 'lit-html';
import { orSay } from '../../../app/document/say';
import { row, table } from '../../../ui/table';
import { A } from '../../../app/state';
import { POSTS } from '../../../engine/cam/post/dialects';
import { totalTime } from '../../../engine/cam/setup-sheet';
import type { CamOperation } from '../../../engine/cam/types';
import { CLOSE, liveWindow } from '../../../ui/form';
import { modalOpen, toast } from '../../../ui/messages';
import { redraw } from '../changes';
import { generated, invalidate } from '../generation';
import { keepPostChoice, postChoice } from '../library';
import { button, verdict } from './frame';

export function postLibraryModal(): void {
  const rows = [...POSTS.values()].map(({ id, name, notes, for: machines }) => {
    const use = () => {
      keepPostChoice({ post: id });
      toast(`${name} is now the default post`);
      postLibraryModal();
    };
    return row([
      html`<b>${name}</b>`,
      machines,
      notes,
      id === postChoice().post ? verdict(true, 'Default') : button('Set Default', use),
    ]);
  });
  liveWindow(
    'Post Library',
    'cam-window',
    html`<p>A post processor turns toolpaths into the G-code your machine's control understands. The one marked <b>Default</b> is picked when you post.</p>
      ${table(['Post', 'For', 'Notes', ''], rows)}`,
  );
}

function statusOf({ suppressed, error, toolpath, dirty }: CamOperation) {
  if (suppressed) return html`<span class="dim">Suppressed</span>`;
  if (error) return html`<span class="bad">Error: ${error}</span>`;
  return toolpath && !dirty
    ? html`<span class="good">Done</span>`
    : html`<span class="waiting">Not generated</span>`;
}

async function regenerate(only?: CamOperation): Promise<void> {
  for (const setup of A.cam.setups) {
    const ops = setup.ops.filter(op => !only || op === only);
    invalidate(ops);
    if (!(await generated(setup, ops))) break;
  }
  redraw();
  if (modalOpen()) taskManagerModal();
}

export function taskManagerModal(): void {
  const { setups } = A.cam;
  if (!setups.length) {
    toast('No setups yet — create a Setup first');
    return;
  }
  const minutes = (time?: number) => (time === undefined ? '' : `${time.toFixed(2)} min`);
  const rows = setups.flatMap(({ name, ops }) =>
    ops.map(op =>
      row([
        name,
        op.name,
        statusOf(op),
        op.toolpath?.moves.length,
        minutes(op.toolpath?.time),
        op.suppressed ? '' : button('Generate', () => orSay(regenerate(op))),
      ]),
    ),
  );
  liveWindow(
    'Task Manager',
    'cam-window',
    html`${table(['Setup', 'Operation', 'Status', 'Moves', 'Machining time', ''], rows)}
      <p>Total machining time ${minutes(totalTime(setups.flatMap(({ ops }) => ops)))}</p>`,
    [CLOSE, ['Generate All', () => orSay(regenerate())]],
  );
}
