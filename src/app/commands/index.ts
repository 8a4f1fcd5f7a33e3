// What the rest of the window asks of commands.
export { closeCommand, editFeature, fieldsOf, openCommand } from './dialog/open';
export { renderDialog, setDialogError } from './dialog/dialog';
