// Handles in the view that change the values of the open command.
import './manip.css';

export { startManipDrag } from './drag';
export { manipHit } from './handles';
