import { A } from '../../../state';
import { addCommands } from '../../table';

addCommands({
  sketch: {
    name: 'Create Sketch',
    icon: 'sketch',
    tip: 'Starts a sketch on a plane or a flat face.',
    run: () => A.sketcher.startPlanePick(),
  },
});
