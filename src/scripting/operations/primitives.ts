import type { Given } from '../table';
import { operations } from '../table';

const at = ({ x, y, z }: Given) => [x, y, z];

operations('Solids without a sketch', {
  'box(width, depth, height / x=0, y=0, z=0, op="new")': {
    doc: 'A block, centred on x and y and standing on z.',
    record: p => ({ type: 'box', name: 'Box', size: [p.width, p.depth, p.height], at: at(p), op: p.op }),
  },
});
