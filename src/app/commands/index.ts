// Every family of commands, in the order of the command search.
import './families/solid/sketch';
import './families/solid/extrude';
import './families/solid/revolve';
import './families/solid/hole';
import './families/solid/primitives';
import './families/solid/faces';
import './families/solid/move';
import './families/solid/bodies';
import './families/solid/simplify';

export { closeCommand, editFeature, openCommand } from './dialog/open';
export { renderDialog, setDialogError } from './dialog/dialog';
