// What belongs to the computer rather than the design: the tool library, and the post that was used last.
import { readJson, readStore, writeStore } from '../../app/shell/store';
import { A } from '../../app/state';
import { takeIn } from '../../engine/cam/brought-tools';
import { POSTS } from '../../engine/cam/post/dialects';
import { missingTools } from '../../engine/cam/fresh';
import type { OpKind } from '../../engine/cam/kinds';
import { addMissingTools, defaultTools, readTools } from '../../engine/cam/sample-tools';
import { TOOL_TYPES } from '../../engine/cam/tool-kinds';
import type { CamTool, MachiningContext } from '../../engine/cam/types';
import { toast } from '../../ui/messages';
import './state';

let tools: CamTool[] | undefined;

export function camTools(): CamTool[] {
  const library = tools ?? storedTools();
  const brought = readTools(A.cam.brought);
  delete A.cam.brought;
  const added = takeIn(brought, library, A.cam.setups);
  if (!added.length) return library;
  saveTools([...library, ...added]);
  sayAdded(added);
  return tools!;
}

function storedTools(): CamTool[] {
  const stored = readTools(readJson('tools'));
  const kinds = Object.keys(TOOL_TYPES).join();
  tools = stored.length ? stored : defaultTools();
  if (stored.length && readStore('toolKinds') !== kinds && addMissingTools(stored).length) saveTools(stored);
  writeStore('toolKinds', kinds);
  return tools;
}

export function saveTools(library: CamTool[]): void {
  tools = library;
  writeStore('tools', JSON.stringify(library));
}

/** What a new operation needs and the library lacks. */
export function addMissing(
  kind: OpKind,
  ctx: MachiningContext | null,
  wish: { id?: string; side?: string },
): void {
  const added = missingTools(kind, camTools(), ctx, wish);
  if (!added.length) return;
  saveTools([...camTools(), ...added]);
  sayAdded(added);
}

const sayAdded = (added: CamTool[]): void =>
  toast(`Added to the Tool Library: ${added.map(({ desc }) => desc).join(', ')}`);

export function postChoice(): { post: string; units?: string } {
  const { post, units } = readJson('post') ?? {};
  return { post: POSTS.has(post) ? post : 'grbl', units };
}

export function keepPostChoice(choice: { post?: string; units?: string }): void {
  writeStore('post', JSON.stringify({ ...postChoice(), ...choice }));
}
