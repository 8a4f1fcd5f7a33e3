// The Simulate dialog; the player lives as long as it is open.
import { closeCommand } from '../../app/commands/dialog/open';
import { check, choice, group, info } from '../../app/commands/kit/rows';
import { command } from '../../app/commands/table';
import type { Command } from '../../app/commands/types';
import { afterBodies } from '../../app/display/bodies';
import { orSay } from '../../app/document/say';
import { runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { Gouges } from '../../engine/cam/gouges';
import { Replay } from '../../engine/cam/stock';
import { toast } from '../../ui/messages';
import { camGroup } from './display';
import { camCtx, generated } from './generation';
import { Player } from './player';
import { camSetup, opSelected, opsInScope } from './state';

const defaults = () => ({
  scope: opSelected() ? 'op' : 'setup',
  toolpath: true,
  stock: true,
  tool: true,
  model: true,
  speed: 3,
});
type Values = ReturnType<typeof defaults>;

let open: { values: Values; scope: string; speed?: number; player?: Player } | null = null;
let modelHidden = false;

// Only their pictures go: a body that is hidden would leave the setup.
afterBodies.push(() => {
  if (open?.values.model === false)
    for (const { mesh, lines } of A.viewer.bodies) mesh.visible = lines.visible = false;
  else if (modelHidden) for (const body of A.viewer.bodies) A.viewer.applyVS(body);
  modelHidden = open?.values.model === false;
});

export const SCOPES = [
  ['setup', 'Whole setup'],
  ['op', 'Selected operation'],
] satisfies [string, string][];

function stopSim(): void {
  open?.player?.close();
  open = null;
  camGroup.visible = true;
}

async function startSim(cmd: Command<Values>): Promise<void> {
  stopSim();
  const mine = { values: cmd.values, scope: cmd.values.scope };
  open = mine;
  const [setup, ops] = [camSetup(), opsInScope(mine.scope === 'setup')];
  if (!setup || !(await generated(setup, ops)) || open !== mine) return;
  const ctx = camCtx(setup);
  const replay = new Replay(ops, ctx.tools, ctx.stock);
  if (replay.segs.length) open.player = new Player(replay, new Gouges(replay.sim, ops, ctx));
  else toast('Nothing to simulate — generate a toolpath first');
  show();
}

function show(): void {
  if (!open?.player) return;
  const { player, values } = open;
  // The bar has a speed slider of its own, which stands until the dialog's number changes.
  if (open.speed !== values.speed) player.speed = (open.speed = values.speed) || 1;
  player.stock.visible = values.stock;
  player.tool.visible = values.tool;
  camGroup.visible = values.toolpath;
  player.drawBar();
  A.viewer.requestRender();
}

export const simulateDialog = command<Values>({
  defaults,
  fields: () => [
    choice('scope', 'Simulate', ...SCOPES),
    group('Display'),
    check('toolpath', 'Toolpath'),
    check('stock', 'Stock'),
    check('tool', 'Tool'),
    check('model', 'Model'),
    { key: 'speed', type: 'number', label: 'Speed', unit: '×', zero: 1 },
    info(
      'The player bar under the viewport runs the simulation. Yellow = rapid, blue = cutting, green = lead/link, red = plunge. Where the tool cuts into the part, the stock turns red.',
    ),
  ],
  live: cmd => (open?.scope === cmd.values.scope ? show() : void orSay(startSim(cmd))),
  onClose: stopSim,
});

/** For tools that work the player without its bar. */
export const playerControls = {
  startSim: () => runCommand('mfg_simulate'),
  stopSim: () => open && closeCommand(false),
  simSeek: (move: number) => open?.player?.seek(move, false),
  simStep: (moves = 1) => open?.player?.seek(open.player.replay.i + moves, false),
  sim: () => open?.player?.replay ?? null,
};
