// The page's end of the automation API: answers the calls that the host hands over.
import { namedBodyInfo } from '../app/document/names';
import { modelSettled } from '../app/document/background';
import type { ApiCallMessage } from '../../contract/bridge';
import { exportAs, FORMATS } from '../app/exporters/export-as';
import { loadDoc, newDoc } from '../app/document/file';
import { flatPatternPart } from '../app/document/hooks';
import { kernelSettled } from '../app/document/fresh-kernel';
import { drawNow } from '../app/display/draw-now';
import { provided } from '../app/shell/actions';
import { A } from '../app/state';
import { extensionOf } from '../base/file-names';
import type { BodyInfo } from '../engine/kernel/types';
import { hearFailures } from '../ui/errlog';
import { fileNamed } from './file-named';
import { apiHooks } from './hooks';
import { runScript } from './runner';
import { mayAsk, stoppable, takeTurn } from './turns';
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
    bodies: bodies.map(namedBodyInfo),
    errors,
  };
}

const done = { ok: true };

/** They only look, and need not wait for a script that does. */
const LOOKING = ['state', 'view', 'frame'];

const KINDS: Record<string, (payload: any) => unknown> = {
  state: stateObj,
  async export({ format, path }) {
    const ending = extensionOf(path ?? '');
    // A mesh called "lid.step" is of no use to anybody.
    const kind = String(format || (Object.hasOwn(FORMATS, ending) ? ending : 'stl')).toLowerCase();
    const saved = await fileNamed(path, () => exportAs(kind, path || null));
    return { saved, ...(kind === 'dxf' && { part: flatPatternPart() }) };
  },
  new() {
    newDoc({ unasked: true });
    return done;
  },
  async open({ text, path }) {
    await fileNamed(path, () => loadDoc(text, path));
    await kernelSettled();
    await modelSettled();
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

/** The answer, with what the window has said meanwhile: whoever asked does not see the window. */
async function withWarnings(work: () => unknown): Promise<unknown> {
  const warnings: string[] = [];
  const hearNoMore = hearFailures(text => void warnings.push(text));
  try {
    const answer = await work();
    return warnings.length ? { ...(answer as object), warnings } : answer;
  } finally {
    hearNoMore();
  }
}

const SCRIPT_FIELDS = ['code', 'lang', 'timeout'];

/** Without its code a script does nothing, and that would look like success. */
function checkedScript(fields: { lang?: string; code?: string }) {
  const unknown = Object.keys(fields).find(name => !SCRIPT_FIELDS.includes(name));
  if (fields.code === undefined && unknown)
    throw new Error(`run does not know the field "${unknown}"; it takes ${SCRIPT_FIELDS.join(', ')}`);
  return fields;
}

export async function handleApiCall({ id, kind, payload, until = Infinity }: ApiCallMessage): Promise<void> {
  const reply = (result: unknown, error?: string) =>
    globalThis.kelderonHost!.apiReply({ id, result, ...(error && { error }) });
  try {
    if (kind !== 'run' && !Object.hasOwn(KINDS, kind)) throw new Error('Unknown call');
    if (kind !== 'state' && kind !== 'frame') provided('closeHome')?.();
    if (kind === 'run') {
      const { lang = 'python', code = '' } = checkedScript(payload ?? {});
      const result = await runScript(A, apiHooks(), lang, code, until);
      return reply(result, result.error);
    }
    const work = (stop: AbortSignal) =>
      mayAsk(
        stop,
        withWarnings(() => KINDS[kind](payload ?? {})),
      );
    // One that asks for a path may wait long for its answer.
    const asks = kind === 'export' && !payload?.path;
    reply(await (asks || LOOKING.includes(kind) ? stoppable(work) : takeTurn(work, until)));
  } catch (error) {
    reply(null, (error as Error)?.message ?? String(error));
  }
}
