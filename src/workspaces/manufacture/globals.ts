// For test scripts outside the page.
import { addDiagnostics } from '../../app/diagnostics';
import { holeGroups } from '../../engine/cam/recognition/hole-groups';
import { MACHINES, machineCheck, machineFor } from '../../engine/cam/machines';
import { generateAll, postCurrent } from './actions';
import { camGroup, drawSetup } from './display';
import { camCtx, ensureGenerated } from './generation';
import { playerControls } from './simulate';
import { camSetup } from './state';
import { holeRecognitionApply } from './windows/hole-recognition';

const exportsOf = (modules: Record<string, object>): object => Object.assign({}, ...Object.values(modules));

function machineSim(id?: string) {
  const setup = camSetup();
  if (!setup) throw new Error('No setup');
  ensureGenerated(setup, setup.ops);
  return machineCheck(
    setup,
    setup.ops,
    camCtx(setup),
    MACHINES.find(one => one.id === id) ?? machineFor(setup),
  );
}

const CAM = {
  ...exportsOf(import.meta.glob(['../../engine/cam/**/*.ts', '!**/*.test*.ts'], { eager: true })),
  TURN: exportsOf(import.meta.glob(['../../engine/turning/*.ts', '!**/*.test.ts'], { eager: true })),
  ADD: exportsOf(import.meta.glob(['../../engine/additive/*.ts', '!**/*.test.ts'], { eager: true })),
  camSetup,
  camGroup,
  generateAll,
  postCurrent,
};

addDiagnostics({
  cam: () => ({
    CAM,
    setup: camSetup,
    ctx: camCtx,
    post: postCurrent,
    gen: generateAll,
    display: drawSetup,
    group: () => camGroup,
    ...playerControls,
  }),
});

Object.assign(globalThis, {
  __CAM: CAM,
  __camCtx: camCtx,
  __machineSim: machineSim,
  __holeRecog: {
    groups: () => (camSetup() ? holeGroups(camCtx(camSetup()!)) : []),
    apply: holeRecognitionApply,
  },
});
