import { afterOpening } from '../../app/commands/hooks';
import { afterBodies } from '../../app/display/bodies';
import { workspaceShown } from '../../app/workspace/table';
import type { Editor } from '../../app/workspace/types';
import './assembly.css';
import './commands/components';
import './commands/constraints';
import './commands/joint';
import './commands/layout';
import './commands/motion-link';
import './commands/origins';
import './motion/drive-dialog';
import { applyDrive, camTable, placeDriven } from './motion/drives';
import './motion/positions';
import './motion/study-dialog';

declare module '../../app/script-services' {
  interface ScriptServices {
    applyDrive(): void;
    camTable(cam: string, follower: string): number[];
  }
}

afterBodies.push(placeDriven);
workspaceShown.push(placeDriven);
afterOpening.push(placeDriven);

export const editor: Editor = { services: { applyDrive, camTable } };
