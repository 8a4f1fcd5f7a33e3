import { A } from '../../../state';
import { addCommands } from '../../table';

addCommands({
  sketch: {
    name: 'Create Sketch',
    icon: 'sketch',
    run: () => A.sketcher.startPlanePick(),
  },
});
