// Every family of commands, in the order of the command search.
import './sketch';
import './extrude';
import './revolve';
import './hole';
import './primitives';
import './faces';
import './move';
import './bodies';
import './simplify';

export { closeCommand, editFeature, openCommand } from './open';
export { renderDialog, setDialogError } from './dialog';
