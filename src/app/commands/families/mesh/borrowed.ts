// Entries of the mesh tab whose work another command does.
import { toast } from '../../../../ui/messages';
import { orSay } from '../../../document/say';
import { exportAs } from '../../../exporters/export-as';
import { deleteSelection } from '../../../selection/bodies';
import { runCommand } from '../../../shell/run';
import { addCommands } from '../../table';

const borrow = (name: string, icon: string, id: string) => ({ name, icon, run: () => void runCommand(id) });

addCommands({
  meshflip: borrow('Flip Normal', 'mirror', 'reversenormal'),
  meshcombine: borrow('Combine', 'combine', 'combine'),
  meshdirect: borrow('Direct Edit', 'move', 'move'),
  meshshell: borrow('Shell', 'shell', 'shell'),
  reorient: borrow('Reorient', 'align', 'align'),
  meshdelete: { name: 'Delete', icon: 'delete', run: deleteSelection },
  meshexport: {
    name: 'Export Mesh',
    tip: 'Writes the visible bodies as an STL file.',
    icon: 'print3d',
    run: () => void orSay(exportAs('stl')),
  },
  convertmesh: {
    name: 'Convert Mesh',
    icon: 'derive',
    run: () => toast('Meshes inserted with Insert Mesh are already solid bodies — Convert is not needed'),
  },
});
