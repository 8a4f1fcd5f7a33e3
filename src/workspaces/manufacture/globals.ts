// For test scripts outside the page.
import { holeGroups } from '../../engine/cam/recognition/hole-groups';
import { MACHINES, machineCheck, machineFor } from '../../engine/cam/machines';
import { generateAll, postCurrent } from './actions';
import { camGroup } from './display';
import { camCtx, ensureGenerated } from './generation';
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

Object.assign(globalThis, {
  __CAM: {
    ...exportsOf(import.meta.glob(['../../engine/cam/**/*.ts', '!**/*.test*.ts'], { eager: true })),
    TURN: exportsOf(import.meta.glob(['../../engine/turning/*.ts', '!**/*.test.ts'], { eager: true })),
    ADD: exportsOf(import.meta.glob(['../../engine/additive/*.ts', '!**/*.test.ts'], { eager: true })),
    camSetup,
    camGroup,
    generateAll,
    postCurrent,
  },
  __camCtx: camCtx,
  __machineSim: machineSim,
  __holeRecog: {
    groups: () => (camSetup() ? holeGroups(camCtx(camSetup()!)) : []),
    apply: holeRecognitionApply,
  },
});
