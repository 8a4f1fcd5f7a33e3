// Every file that registers feature types.
import './edges';
import './emboss';
import './extrude';
import './hole';
import './primitives';
import './revolve';
import './sketch';
