import { job } from '../../base/job';
import { runMeshTask } from './tasks';

export const meshTaskJob = job('mesh-task', runMeshTask);
