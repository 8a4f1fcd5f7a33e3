// The instructions that lie in the link folder, and that `help` answers with.
import { join } from 'node:path';

export function readme({ dir, exe, home }: { dir: string; exe: string; home: string }): string {
  const example = (call: object) => `  ${JSON.stringify(call)}`;
  const inHome = (...names: string[]) => join(home || dir, ...names);
  return `KELDERON LINK FOLDER

This is ${dir}, the link folder of ${exe}.
Every copy of Kelderon has a link folder of its own. The right one is the one whose status.json is
fresh; that file names its folder in "dir", and Kelderon's About box shows it too.
Kelderon is running when status.json has changed in the last 10 seconds.

To send a command, write <name>.json into "in": in one go, or as <name>.json.tmp, which you then rename.
It runs within about a second. The answer is <name>.result.json in "out"; the command moves to "done".

${example({ endpoint: 'run', lang: 'python', code: 'import kelderon as kn\nkn.box(40, 30, 10)' })}
${example({ endpoint: 'run', lang: 'js', code: 'return 6 * 7' })}
${example({ endpoint: 'state' })}
${example({ endpoint: 'screenshot', view: 'iso' })}  (iso, home, top, front, right, back, left, bottom, fit)
${example({ endpoint: 'export', format: 'stl', path: inHome('Exports', 'lid.stl') })}  (stl, 3mf, step, obj, glb, kelderon, png)
${example({ endpoint: 'new' })}
${example({ endpoint: 'errors', n: 20 })}
${example({ endpoint: 'open', path: inHome('Parts', 'lid.kelderon') })}
${example({ endpoint: 'speak', name: 'intro', lines: ['Welcome.'], description: 'A calm voice', seed: 7 })}
${example({ endpoint: 'help' })}

Every error of this copy is written to the error log that status.json names in "errorLog". Read it
when the user asks you to check the error log.

Several calls in one file run in order, and stop at the first that fails unless "stopOnError" is false:
${example({ commands: [{ endpoint: 'new' }, { endpoint: 'screenshot' }] })}

The script API is described in ${inHome('AUTOMATION.md')}.
Optional: "id" names the result file; "timeout" gives a call more time, in milliseconds.
Look at a screenshot before you tell the user that a part is done.
`;
}
