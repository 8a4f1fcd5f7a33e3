// Which key runs which command, by what the user is doing. The first match of a list wins; some
// rows are answered earlier (Delete, F6 …) and only tell menus what to show beside the command.
import { A } from '../../state';

type Binding = [id: string, key: string];

/** "id key" pairs in order. */
const keys = (text: string): Binding[] =>
  text
    .trim()
    .split(/\s*\n\s*|,\s*/)
    .map(pair => pair.split(' ') as Binding);

export const KEYMAP: Record<string, Binding[]> = {
  model: keys(`
    meshgroups Shift+F, extrude E, hole H, presspull Q, fillet F, move M, showhide V, compcolors Shift+N
    appearance A, computeall Ctrl+B, joint J, asbuilt Shift+J, measure I, scripts Shift+S
    mselect 1, freeform 2, paint 3, delete Del`),
  // A is the arc tool here, taken by the sketch editor itself.
  sketch: keys(`
    line L, rect R, circle C, trim T, offset O, project P, construction X, dimension D
    measure I, computeall Ctrl+B, scripts Shift+S, mselect 1, freeform 2, paint 3, sk_delete Del`),
  form: keys('fm_display Alt+1, scripts Shift+S, appearance A, measure I'),
  render: keys('appearance A, scripts Shift+S'),
  animation: keys(`
    anim_transform M, anim_autoexplodeall U, anim_manualexplode E, anim_viewaction Ctrl+R, anim_publish P
    anim_fit F6, scripts Shift+S`),
  simulation: keys(`
    sim_newstudy N, sim_settings E, sim_constraint C, sim_load L, sim_dof Ctrl+D, sim_results Ctrl+R
    scripts Shift+S`),
  manufacture: keys('mfg_generate Ctrl+G, log Ctrl+L, scripts Shift+S'),
  drawing: keys('dwg_projview P, dwg_move M, dwg_centermark C, dwg_dimension D, dwg_text T, dwg_balloon B'),
  schematic: keys(`
    el_place A, el_net R, el_name N, el_value V, el_move M, el_copy Ctrl+C, el_delete Del, el_label Shift+L
    el_schtext T, el_erc Ctrl+E, el_undo Ctrl+Z, el_redo Ctrl+Y, el_tosch Ctrl+1, el_tobrd Ctrl+2
    el_to3d Ctrl+3, scripts Alt+Shift+S`),
  board: keys(`
    el_route R, el_name N, el_value V, el_move M, el_copy Ctrl+C, el_delete Del, el_hole H, el_text T
    el_ripup U, el_via Alt+V, el_drc Ctrl+D, el_undo Ctrl+Z, el_redo Ctrl+Y, el_tosch Ctrl+1
    el_tobrd Ctrl+2, el_to3d Ctrl+3, scripts Alt+Shift+S`),
  pcb3d: keys('el_tosch Ctrl+1, el_tobrd Ctrl+2, el_to3d Ctrl+3'),
};

const KEY_NAMES: Record<string, string> = { Del: 'Delete', Esc: 'Escape' };

export function keyCtx(): string {
  if (A.mode === 'sketch' || A.mode === 'form') return A.mode;
  if (A.workspace === 'electronics') {
    return { SCHEMATIC: 'schematic', '3D PCB': 'pcb3d' }[A.elecTab] ?? 'board';
  }
  return A.workspace && KEYMAP[A.workspace] ? A.workspace : 'model';
}

/** The shortcut of a command where the user is now, or an empty text. */
export const keyFor = (id: string): string => KEYMAP[keyCtx()].find(([other]) => other === id)?.[1] ?? '';

/** Letters and digits go by the place of the key, so they hold on every keyboard layout. */
export function keyMatch(event: KeyboardEvent, text: string): boolean {
  const words = text.split('+');
  const key = words.pop() || '+';
  if ((event.ctrlKey || event.metaKey) !== words.includes('Ctrl')) return false;
  if (event.altKey !== words.includes('Alt') || event.shiftKey !== words.includes('Shift')) return false;
  if (/^[A-Z0-9]$/.test(key)) return keyPlace(event) === key;
  return keyName(event) === (KEY_NAMES[key] ?? key);
}

/** "A" for the key that is A on a plain keyboard, whatever it writes. */
export const keyPlace = (event: KeyboardEvent): string =>
  /^(?:Key|Digit)(.)$/.exec(event.code)?.[1] ?? keyName(event);

const keyName = ({ key }: KeyboardEvent) => (key.length === 1 ? key.toUpperCase() : key);
