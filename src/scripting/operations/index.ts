// Every file that adds operations, in the order in which the help lists them.
import './sketch';
import './primitives';
