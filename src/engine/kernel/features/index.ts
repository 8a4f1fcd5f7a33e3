// Every file that registers feature types.
import './box';
import './emboss';
import './extrude';
import './revolve';
import './sketch';
