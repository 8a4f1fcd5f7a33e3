// The wire to Chromium: JSON messages, each ended by a zero byte, over two pipes that nobody else can open.
import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** One conversation: with the browser itself, or with one page. */
export interface Session {
  send<C extends keyof Commands>(
    command: C,
    ...params: Commands[C]['paramsType']
  ): Promise<Commands[C]['returnType']>;
  on<E extends keyof Events>(event: E, fn: (message: Events[E][0]) => void): void;
}

export interface Chromium extends Session {
  process: ChildProcess;
  /** Settles when the browser has gone, with the last that it had to say. */
  ended: Promise<string>;
  /** The conversation with the page of an attached target. */
  session(id: string): Session;
}

export function startChromium(program: string, args: string[]): Chromium {
  const child = spawn(program, ['--remote-debugging-pipe', ...args], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  });
  const output = child.stdio[3] as Writable;
  const waiting = new Map<number, { resolve(result: any): void; reject(error: Error): void }>();
  const listeners = new Map<string, ((message: any) => void)[]>();
  let last = 0;

  function session(sessionId?: string): Session {
    return {
      send(method: string, params?: unknown) {
        const id = ++last;
        return new Promise((resolve, reject) => {
          if (output.destroyed) return reject(new Error(`The window is closed (${method})`));
          waiting.set(id, { resolve, reject });
          output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
        });
      },
      on(event: string, fn: (message: any) => void) {
        const key = `${sessionId ?? ''} ${event}`;
        listeners.set(key, [...(listeners.get(key) ?? []), fn]);
      },
    } as Session;
  }

  function receive(text: string) {
    const { id, method, params, result, error, sessionId } = JSON.parse(text);
    if (method) for (const fn of listeners.get(`${sessionId ?? ''} ${method}`) ?? []) fn(params);
    const call = waiting.get(id);
    waiting.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  }

  let words = '';
  child.stderr!.on('data', data => {
    words = (words + data).slice(-1000);
  });
  const ended = new Promise<string>(resolve => {
    child.on('error', error => resolve(error.message));
    child.on('exit', () => resolve(words));
  });

  function end() {
    output.destroy();
    for (const call of waiting.values()) call.reject(new Error('The window is closed'));
    waiting.clear();
  }
  readMessages(child.stdio[4] as Readable, receive);
  output.on('error', end);
  void ended.then(end);
  return { ...session(), process: child, ended, session };
}

function readMessages(input: Readable, receive: (text: string) => void) {
  let parts: Buffer[] = [];
  input.on('data', (chunk: Buffer) => {
    let from = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
      parts.push(chunk.subarray(from, end));
      receive(Buffer.concat(parts).toString());
      parts = [];
      from = end + 1;
    }
    if (from < chunk.length) parts.push(chunk.subarray(from));
  });
}
