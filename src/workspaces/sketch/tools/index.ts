// Importing this makes the create tools known.
import './line';
import './rectangles';
import './circles';
import './tangent-circles';
import './arcs';
import './tangent-arc';
import './polygons';
import './slots';
import './arc-slots';
import './ellipse';
import './splines';
import './conic';
import './text';
