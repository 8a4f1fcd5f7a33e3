// Python's own files live in the memory of the page. A script that opens one below the user's folders would
// believe that it had written it to the disk.
import type { Interpreter } from './interpreter';

const WATCH = `
import os, re, sys
def watch(event, args, own=own, target={'open': 0, 'os.rename': 1}, elsewhere=re.compile(r'/|[A-Za-z]:[\\\\/]|\\\\\\\\').match):
    if event not in target or not isinstance(args[target[event]], (str, bytes)):
        return
    path = os.fsdecode(args[target[event]])
    if elsewhere(path) and not (os.path.normpath(path) + '/').startswith(own):
        reads = event == 'open' and (args[1] or '').strip('bt') == 'r'
        raise OSError(f'{path} cannot be opened: the files of a Python script live in memory, not on the disk. ' + (
            'Put the text that it is to read into the script' if reads else
            'Print the text, or make it the last value of the script, and save it from there; kn.export(path) and '
            'the other operations with a path write real files'))
sys.addaudithook(watch)
if user:
    os.environ['HOME'] = user
`;

/** Where the interpreter's own modules lie, and what the system keeps for every program. */
const OWN = ['/tmp/', '/lib/', '/usr/', '/etc/', '/dev/', '/proc/'];

const watched = new WeakSet<Interpreter>();

/** `user` is the folder that a script finds as the user's home. */
export function refuseRealPaths(python: Interpreter, user: string): void {
  if (watched.has(python)) return;
  watched.add(python);
  const globals = python.toPy({ user });
  globals.set('own', python.toPy([...OWN, `${(python.FS as any).cwd()}/`]));
  python.runPython(`own = tuple(own)\n${WATCH}`, { globals });
  globals.destroy();
}
