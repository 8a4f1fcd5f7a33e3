// The page's end of the automation API: answers the calls that the host hands over.
import type { ApiCallMessage } from '../../contract/bridge';
import { exportAs } from '../app/exporters/export-as';
import { loadDoc, newDoc } from '../app/document/file';
import { drawNow } from '../app/display/draw-now';
import { provided } from '../app/shell/actions';
import { A } from '../app/state';
import { bodyInfo } from '../engine/kernel';
import type { BodyInfo } from '../engine/kernel/types';
import { apiHooks } from './hooks';
import { runScript, type ScriptResult } from './runner';
import { showView } from './view';

export interface DesignState {
  document: string;
  path: string | null;
  features: {
    index: number;
    id: string;
    type: string;
    name?: string;
    error?: string;
    warning?: string;
    suppressed?: true;
  }[];
  bodies: BodyInfo[];
  errors: Record<string, string>;
}

/** The design as the last rebuild left it. */
export function stateObj(): DesignState {
  const { bodies, errors, warnings } = A.result;
  return {
    document: A.docName,
    path: A.path,
    features: A.features.map(({ id, type, name, suppressed }, index) => ({
      index,
      id,
      type,
      name,
      ...(errors[id] && { error: errors[id] }),
      ...(warnings[id] && { warning: warnings[id] }),
      ...(suppressed && { suppressed }),
    })),
    bodies: bodies.map(bodyInfo),
    errors,
  };
}

const done = { ok: true };

const KINDS: Record<string, (payload: any) => unknown> = {
  run: ({ lang, code }) => runScript(A, apiHooks(), lang ?? 'python', code ?? ''),
  state: stateObj,
  export: async ({ format, path }) => ({
    saved: await exportAs(String(format || 'stl').toLowerCase(), path || null),
  }),
  new() {
    newDoc();
    return done;
  },
  open({ text, path }) {
    loadDoc(text, path);
    return stateObj();
  },
  async view({ view }) {
    await showView(apiHooks(), view);
    await drawNow();
    return done;
  },
  async frame() {
    await drawNow();
    return done;
  },
};

export async function handleApiCall({ id, kind, payload }: ApiCallMessage): Promise<void> {
  const reply = (result: unknown, error?: string) =>
    globalThis.kelderonHost!.apiReply({ id, result, ...(error && { error }) });
  try {
    if (!Object.hasOwn(KINDS, kind)) throw new Error('Unknown call');
    if (kind !== 'state' && kind !== 'frame') provided('closeHome')?.();
    const result = await KINDS[kind](payload ?? {});
    reply(result, kind === 'run' ? (result as ScriptResult).error : undefined);
  } catch (error) {
    reply(null, (error as Error)?.message ?? String(error));
  }
}
