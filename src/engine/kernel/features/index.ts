// Every file that registers feature types.
import './axes-points';
import './combine';
import './components';
import './edges';
import './emboss';
import './extrude';
import './hole';
import './joint';
import './loft';
import './path-pattern';
import './patterns';
import './place';
import './planes';
import './primitives';
import './revolve';
import './sketch';
import './sweep';
