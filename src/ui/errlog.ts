// Collects what goes wrong in this window. Every report carries the user's last steps and goes to
// the host, which keeps the log files; repeats within a minute are counted, not reported.
import type { ErrorReport } from '../../contract/bridge';

const REPEAT_MS = 60_000;

const steps: string[] = [];
const recent: ErrorReport[] = [];
const seen = new Map<string, { at: number; more: number }>();
let context: () => object | null | undefined = () => ({});
let send: ((report: ErrorReport) => void) | null = null;
let busy = false;

/** A step of the user that later reports may need: `crumb('open Extrude')`. */
export function crumb(text: string): void {
  const time = new Date().toLocaleTimeString('en-GB', { hour12: false });
  steps.push(`${time}  ${String(text).slice(0, 160)}`);
  if (steps.length > 40) steps.shift();
}

/** The last reports of this window, oldest first. */
export const list = (): ErrorReport[] => [...recent];

/** Hear every failure that the user is told of, also one that was told before. */
const listeners = new Set<(text: string) => void>();

/** Until the answer is called. */
export function hearFailures(listener: (text: string) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Never throws: callers are often already handling a failure. */
export function report(kind: string, message: unknown, stack = '', extra: object | null = null): void {
  // The context function or the sender may fail loudly themselves; that must not come back here.
  if (busy) return;
  busy = true;
  try {
    if (kind === 'message') for (const hear of listeners) hear(String(message));
    record(kind, String(message ?? '').slice(0, 600), String(stack ?? ''), extra);
  } catch {
    // A message without a text form is not worth a second failure.
  } finally {
    busy = false;
  }
}

function record(kind: string, message: string, stack: string, extra: object | null): void {
  const key = `${kind}|${message}`;
  const now = Date.now();
  const before = seen.get(key);
  if (before && now - before.at < REPEAT_MS) {
    before.more++;
    return;
  }
  seen.set(key, { at: now, more: 0 });
  const entry: ErrorReport = {
    time: new Date(now).toISOString(),
    kind,
    message,
    stack: stack.split('\n').slice(0, 12).join('\n'),
    extra,
    where: attempt(context) ?? {},
    steps: steps.slice(-25),
    repeatsBefore: before?.more ?? 0,
  };
  recent.push(entry);
  if (recent.length > 50) recent.shift();
  attempt(() => send?.(entry));
}

function attempt<T>(fn: () => T): T | undefined {
  try {
    return fn();
  } catch {
    return undefined;
  }
}

/** Called first of all at start-up. */
export function install(getContext: typeof context, sender?: typeof send): void {
  context = getContext;
  send = sender ?? null;
  addEventListener('error', event => {
    if (!event.message && !event.error) return;
    const at = `${String(event.filename ?? '').replace(/^.*[\\/]/, '')}:${event.lineno}`;
    report('error', event.message || event.error, event.error?.stack, { at });
  });
  addEventListener('unhandledrejection', event => {
    report('error', `Unhandled: ${event.reason?.message ?? event.reason}`, event.reason?.stack);
  });
  const write = console.error;
  console.error = (...parts: unknown[]) => {
    write.apply(console, parts);
    const error = parts.find(part => part instanceof Error) as Error | undefined;
    report('quiet', parts.map(asText).join(' '), error?.stack);
  };
}

function asText(part: unknown): string {
  if (part instanceof Error) return part.message;
  if (typeof part === 'string') return part;
  return attempt(() => JSON.stringify(part)) ?? attempt(() => String(part)) ?? '';
}
