// Every file that adds operations, in the order in which the help lists them.
import './document';
import './sketch';
import './solids';
import './primitives';
import './holes';
import './faces';
import './bodies';
import './construction';
import './sheetmetal';
import './frames';
import './meshes';
import './looks';
import './assemblies';
import './workspaces';
