// What the page loads first: its look and the kernel's code, which compiles while the program is read.
import '@fontsource/ibm-plex-sans/latin-400.css';
import '@fontsource/ibm-plex-sans/latin-500.css';
import '@fontsource/ibm-plex-sans/latin-600.css';
import '@fontsource/ibm-plex-sans/latin-ext-400.css';
import '@fontsource/ibm-plex-sans/latin-ext-500.css';
import '@fontsource/ibm-plex-sans/latin-ext-600.css';
import './ui/look/tokens.css';
import './ui/look/components.css';
import './ui/look/containers.css';
import './ui/look/window.css';
import './ui/splash.css';
import './engine/kernel/occt/file';

// Called from here: a stack trace that reaches the top level of the program has all of it parsed again.
import('./boot')
  .then(({ boot }) => boot())
  // What the page begins with shows the cause, and the error log keeps it.
  .catch(reportError);
