// Importing this makes the create tools known.
import './line';
import './rectangles';
import './circles';
import './tangent-circles';
import './splines';
import './text';
