// Every file that registers feature types.
import './box';
import './extrude';
