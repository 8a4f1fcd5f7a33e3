// The Python interpreter inside the page. It is loaded by the first Python script and then stays.
import type { PyodideInterface } from 'pyodide';
import { hook } from '../../base/hook';

export type Interpreter = PyodideInterface;

/** Where the interpreter's own files lie, beside the page. */
const FOLDER = 'python/';

/** Tests start it from its package instead. */
export const startInterpreter = hook(async (): Promise<Interpreter> => {
  const indexURL = new URL(FOLDER, document.baseURI).href;
  const page = globalThis as { loadPyodide?: typeof import('pyodide').loadPyodide };
  if (!page.loadPyodide) await addScript(`${indexURL}pyodide.js`);
  return page.loadPyodide!({ indexURL });
});

function addScript(address: string): Promise<void> {
  const script = document.createElement('script');
  script.src = address;
  return new Promise((resolve, reject) => {
    script.onload = () => resolve();
    script.onerror = () => {
      script.remove();
      reject(new Error('Could not load the Python engine'));
    };
    document.head.append(script);
  });
}

let loading: Promise<Interpreter> | null = null;

/** For an interpreter that was broken off, and cannot go on. The next script starts a new one. */
export function dropInterpreter(): void {
  loading = null;
}

/** One interpreter for the page; a load that failed is tried again by the next caller. */
export function loadPy(): Promise<Interpreter> {
  loading ??= startInterpreter().catch(error => {
    loading = null;
    throw error;
  });
  return loading;
}
