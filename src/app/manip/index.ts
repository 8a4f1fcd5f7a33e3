// Handles in the view that change the values of the open command.
import './manip.css';

export { placeBox as positionManipBox } from './box';
export { endDrag, manipParam, startManipDrag } from './drag';
export { clearManip, manipHit, manipSoon, updateManip } from './handles';
