// Importing this makes the tools known that bring the model into the sketch.
import './copies';
import './spun';
import './curves3';
import './blend';
