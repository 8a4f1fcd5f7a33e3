// One design with something of every workspace in it.
import { expect } from 'vitest';
import type { Program } from './program';

/**
 * The exprs entry ties the box's first size to the parameter `length`, so the two configurations
 * change the box itself, 60 or 90 long. Order matters: the dimensions need the id of the first
 * drawing view, and the nets and placements need the references that elecPart returns. The awaits
 * keep the script from ending before the drafting and the routing are done.
 */
const SCRIPT = `
  kn.newDocument();
  kn.userParam('length', '60');
  kn.component('Base');
  kn.setParam(kn.box(60, 40, 10), 'exprs', { 'size.0': 'length' });
  kn.hole(-20, 0, 10, 6);
  kn.configure({ Short: { length: 60 }, Long: { length: 90 } });

  kn.simStudy({ mesh: 'coarse' });
  kn.simConstraint([[-30, 0, 5]]);
  kn.simLoad([[30, 0, 5]], 200);
  kn.camSetup();
  kn.camOperation('face');
  kn.camOperation('drill');

  kn.component('Cover');
  kn.flange(kn.sketch('XY', { offset: 30 }).rect(60, 40));
  kn.flange([30, 0, 32.5], 12);
  kn.joint('Cover', [0, 0, 10], [0, 0, 30], { kind: 'slider', flip: true });
  kn.appearance(1, 'Brass - Satin');
  kn.sceneSettings({ brightness: 1.5 });
  kn.animExplode();
  kn.animCallout(0, [0, 0, 10], 'Base');

  kn.drawing({ size: 'A4' });
  const { id } = kn.drawingView({ dir: 'top' });
  kn.drawingView({ kind: 'projected', side: 'down', dist: 30 });
  kn.drawingDimension({ view: id, p1: [-30, -20], p2: [30, -20] });
  kn.drawingDimension({ view: id, kind: 'datum', p1: [0, 20], letter: 'A' });

  kn.draftingLayer('Walls', { color: 3 });
  await kn.drafting('REC 0,0 @80,50 C 40,25 10 H 5,5 ; DLI 0,0 80,0 40,-10');

  const [r, led] = [kn.elecPart('R', 0, 0, { value: '330' }), kn.elecPart('LED', 20.32, 0)];
  kn.elecNet('LIGHT', [r + '.2', led + '.A']);
  kn.elecBoard({ width: 40, height: 25 });
  kn.elecPlace(r, 10, 12);
  kn.elecPlace(led, 30, 12);
  kn.elecText('LAMP', 5, 20);
  await kn.elecAutoroute();`;

/** Scripts do not reach these workspaces. */
const COMMANDS = {
  panel: ['pn_add1', 'pn_add2'],
  controls: ['ct_sample', 'ct_newst', 'fb_new', 'sf_new', 'hm_screen', 'ct_iosheet', 'ct_layout', 'ct_cover'],
};

/** The keys of the design file that each workspace shows. */
export const DOCUMENTS = {
  render: 'scene',
  animation: 'anim',
  electronics: 'elec',
  panel: 'panels',
  controls: 'controls',
  simulation: 'sim',
  manufacture: 'cam',
  drafting: 'draft',
  drawing: 'drawings',
};

/**
 * The script goes first, since kn.newDocument() in it starts a new design; the commands then add
 * to that design, and the program is left in the design workspace.
 */
export async function makeWholeDesign({ api, page }: Program): Promise<void> {
  const { result } = await api('/run', { lang: 'js', code: SCRIPT });
  // Both fields must be missing: even an empty `errors` list would fail here, with its content in
  // the message.
  expect(result.error ?? result.errors).toBeUndefined();
  // Each workspace is entered before its commands run, and they run one after another in the
  // listed order.
  for (const [workspace, ids] of Object.entries(COMMANDS)) {
    await page.evaluate(`__setWs('${workspace}')`);
    for (const id of ids) await page.evaluate(`__T.run('${id}')`);
  }
  await page.evaluate(`__setWs('design')`);
}

/**
 * Without any drawing in the design this returns quietly and the workspace stays as it was, so a
 * caller cannot take the switch to 'drawing' for granted.
 */
export async function enter({ page }: Program, workspace: string): Promise<void> {
  if (workspace !== 'drawing') return void (await page.evaluate(`__setWs('${workspace}')`));
  // A drawing is chosen by its name, at the end of the menu.
  if (!(await page.evaluate('__A.drawings.length'))) return;
  // The last match is taken each time. The second '.menu .item' finds another element than the
  // first, because the pointerenter and click before it have opened more of the menu. An empty
  // match throws inside the page and rejects the call.
  for (const selector of ['#workspace', '.menu .item', '.menu .item'])
    await page.$$eval(selector, all => {
      all.at(-1)!.dispatchEvent(new PointerEvent('pointerenter'));
      (all.at(-1) as HTMLElement).click();
    });
  await page.waitForSelector('body[data-workspace=drawing]');
}
