// Blocks, and the clipboard, which carries them from one drawing into another.
import type { Vec2 } from '../../../base/vec';
import { sub } from '../../../base/vec2';
import { counted } from '../../../base/words';
import { xy } from '../../../engine/draft/curves';
import { carried } from '../../../engine/draft/dim-style';
import {
  blockNames,
  blockOf,
  blocksUsed,
  cleanName,
  layerNamed,
  sameName,
} from '../../../engine/draft/document';
import { moveM } from '../../../engine/draft/matrix';
import type { Block, Draft, DraftEntity, Insert, Shape } from '../../../engine/draft/types';
import type { DraftUI } from '../command-line';
import { need } from '../prompts';

const insertOf = (name: string, p: Vec2): Insert => ({ t: 'insert', name, p, sx: 1, sy: 1, rot: 0 });
/**
 * An exact match goes first, so that of two names which sameName takes as equal, the one typed is
 * found.
 */
const blockCalled = (D: Draft, typed: string) =>
  blockNames(D).find(name => name === typed) ?? blockNames(D).find(name => sameName(name, typed));

export async function BLOCK(ui: DraftUI) {
  const ents = await ui.selection('BLOCK  Select the objects that make the block');
  const typed = cleanName(await need(ui.string('Block name')));
  if (!typed) return;
  // Takes over the spelling of an existing block, so that a name typed a little differently
  // redefines that block instead of adding a second one.
  const name = blockCalled(ui.D, typed) ?? typed;
  // If the selection uses the block being redefined, the new definition would contain itself and
  // drawing it would never end.
  if (blocksUsed(ui.D, ents).has(name))
    return ui.echo(`Block ${name} cannot hold itself. Explode it first, or choose another name.`);
  const question = `A block named ${name} exists. Redefine it?`;
  if (blockOf(ui.D, name) && (await ui.keyword(question, ['Yes', 'No'], 'No')) !== 'Yes') return;
  const base = await need(ui.point('Specify the insertion base point'));
  // The definition is stored before the insert that refers to it. The insert stands at the block's
  // own base with scale 1 and no rotation, so the picture stays where the deleted objects were.
  ui.set({ blocks: { ...ui.D.blocks, [name]: { base, ents } } });
  ui.del(ents);
  ui.add(insertOf(name, base));
  ui.select([]);
  ui.echo(`Block ${name} made from ${counted(ents.length, 'object')}`);
}

export async function INSERT(ui: DraftUI) {
  const names = blockNames(ui.D);
  if (!names.length) return ui.echo('This drawing has no blocks yet. Make one with BLOCK.');
  const listed = [...names.slice(0, 12), ...(names.length > 12 ? ['…'] : [])].join(', ');
  // The remembered name may not exist in this drawing, so it is looked up first and the first
  // block is offered if it is not found.
  const last = names.find(name => name === ui.defaults.block) ?? names[0];
  const name = blockCalled(ui.D, await need(ui.string(`INSERT  Block name  (${listed})`, last)));
  if (!name) return ui.echo('No block with that name.');
  ui.defaults.block = name;
  const rubber = (p: Vec2) => [insertOf(name, p)];
  // Inserts are placed one after another until need ends the command for want of a point.
  for (;;)
    ui.add(insertOf(name, await need(ui.point('Specify insertion point (Enter to finish)', { rubber }))));
}

export function copyClip(ui: DraftUI): void {
  const ents = ui.selected();
  if (!ents.length) return;
  // The clip keeps the source drawing's blocks, layers and styles along with the chosen entities,
  // so that carry can still look them up when another drawing is open.
  ui.clip = { from: { ...ui.D, ents }, base: xy(ui.extents(ents)) };
  ui.echo(`${counted(ents.length, 'object')} copied`);
}

/** Adds the blocks, layers and line types that the drawing lacks, and answers the entities to paste. */
function carry(ui: DraftUI, from: Draft): DraftEntity[] {
  const { D } = ui;
  const needed = [...blocksUsed(from, from.ents)].filter(name => blockOf(from, name));
  // Files number their anonymous blocks alike: the same name need not be the same picture.
  const nameHere = (name: string): string =>
    name.startsWith('*') && (blockOf(D, name) ?? blockOf(from, name)) !== blockOf(from, name)
      ? freeName(name)
      : name;
  // Adds underscores until the name is free in both drawings: *D1 becomes *D1_, then *D1__ if that
  // is taken. Looking in the source as well keeps a new name from meeting another block of the
  // same paste.
  const freeName = (name: string): string =>
    blockOf(D, name) || blockOf(from, name) ? freeName(`${name}_`) : name;
  // Inserts must follow their blocks to the new names, and dimensions are adjusted from the
  // source's dimension style to this drawing's. Other shapes pass through as they are.
  const renamed = <E extends Shape>(e: E): E => {
    if (e.t === 'dim') return { ...e, ...carried(e, from.dim, D.dim) };
    if (e.t !== 'insert') return e;
    return { ...e, name: nameHere(e.name), ...(e.dim && { dim: carried(e.dim, from.dim, D.dim) }) };
  };
  // A block whose name is already here is not brought along, so for ordinary names this drawing's
  // definition wins and the pasted insert shows that one.
  const blocks = needed
    .filter(name => !blockOf(D, nameHere(name)))
    .map((name): [string, Block] => [
      nameHere(name),
      { ...from.blocks[name], ents: from.blocks[name].ents.map(renamed) },
    ]);
  const ents = from.ents.map(renamed);
  // Layers are gathered from the blocks' contents too, since an entity inside a block may lie on a
  // layer that no pasted entity uses directly.
  const used = new Set([...ents, ...blocks.flatMap(([, block]) => block.ents)].map(({ layer }) => layer));
  const layers = from.layers.filter(({ name }) => used.has(name) && !layerNamed(D, name));
  if (blocks.length) ui.set({ blocks: { ...D.blocks, ...Object.fromEntries(blocks) } });
  if (layers.length) ui.set({ layers: [...D.layers, ...layers] });
  // Spreading D.ltypes last lets this drawing's line types win where both have the name; spreading
  // it first keeps its own entries at the front.
  if (from.ltypes !== D.ltypes) ui.set({ ltypes: { ...D.ltypes, ...from.ltypes, ...D.ltypes } });
  return ents;
}

export async function PASTECLIP(ui: DraftUI) {
  if (!ui.clip) return ui.echo('Nothing copied yet (select objects and press Ctrl+C).');
  const { from, base } = ui.clip;
  const to = (p: Vec2) => moveM(sub(p, base));
  const p = await need(ui.point('PASTE  Specify insertion point', { rubber: ui.ghost(from.ents, to) }));
  // carry runs while the arguments are worked out, so blocks and layers are in the drawing before
  // the entities arrive. It also runs after the point is given, so giving up at the prompt adds
  // nothing.
  ui.move(carry(ui, from), to(p), true);
}
