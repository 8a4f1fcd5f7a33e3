// Importing this makes known the tools that change curves.
import './cut';
import './offset';
import './corners';
import './copies';
