// Inspections and utilities that act at once. Their windows are fetched when they are first asked for.
import { toast } from '../../../../ui/messages';
import { isolate, showEverything, unisolate } from '../../../browser/visibility';
import { orSay } from '../../../document/say';
import { toggleCOM } from '../../../inspect/centre-of-mass';
import '../../../inspect/inspect.css';
import '../../../inspect/reports';
import { selectedBodies } from '../../../selection/bodies';
import { recomputeAll } from '../../../timeline/menus';
import { addCommands } from '../../table';

const opens =
  <Name extends string>(load: () => Promise<Record<NoInfer<Name>, () => void>>, name: Name) =>
  () =>
    void orSay(load().then(windows => windows[name]()));

const ofBodies = () => import('../../../inspect/body-windows');
const ofProgram = () => import('../../../shell/windows/diagnostics');

function isolateSelected(): void {
  const keys = selectedBodies();
  if (keys.length) isolate(keys);
  else toast('Select a body to isolate');
}

addCommands({
  properties: { name: 'Properties', icon: 'params', run: opens(ofBodies, 'showProperties') },
  sustain: { name: 'Sustainability Insights', icon: 'material', run: opens(ofBodies, 'sustainability') },
  fastener: { name: 'Fastener Stack Analysis', run: opens(ofBodies, 'fastenerStack') },
  com: { name: 'Center of Mass', run: toggleCOM },
  dfm: {
    name: 'Manufacturability Check',
    run: opens(() => import('../../../inspect/dfm-window'), 'showDFM'),
  },
  costing: { name: 'Cost Estimate', run: opens(() => import('../../../inspect/cost-window'), 'showCost') },
  diag: { name: 'Diagnostics', icon: 'interference', run: opens(ofProgram, 'showDiagnostics') },
  log: { name: 'Log', icon: 'bom', run: opens(ofProgram, 'showLog') },
  addstore: { name: 'Add-in Store', icon: 'scripts', run: opens(ofProgram, 'showAddIns') },
  computeall: { name: 'Compute All', run: recomputeAll },
  isolate: { name: 'Isolate', icon: 'eye', run: isolateSelected },
  unisolate: { name: 'Unisolate', icon: 'eye', run: unisolate },
  showall: { name: 'Show All', icon: 'eye', run: showEverything },
});
