// Every family of commands, in the order of the command search.
import './primitives';

export { closeCommand, editFeature, openCommand } from './open';
export { renderDialog, setDialogError } from './dialog';
