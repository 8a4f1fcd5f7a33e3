// Hands what a page asks to the function that answers it.
import {
  type Answer,
  type Asked,
  type Heard,
  OPERATIONS,
  type Pushed,
  type Sent,
  type Told,
} from '../contract/bridge';
import type { Receiver, ShellWindow } from './shell/window';

/** One function for each operation of the bridge; it also learns which window asks. */
export type Handlers = {
  [Op in Asked]: (message: Sent<Op>, from: ShellWindow) => Answer<Op> | Promise<Answer<Op>>;
} & { [Op in Told]: (message: Sent<Op>, from: ShellWindow) => void };

export function receiver(handlers: Handlers): Receiver {
  const byChannel = new Map<string, (message: any, from: ShellWindow) => unknown>();
  for (const [name, { channel, kind }] of Object.entries(OPERATIONS))
    if (kind !== 'hear') byChannel.set(channel, handlers[name as Asked | Told] as any);
  return (channel, message, from) => {
    const handler = byChannel.get(channel);
    if (!handler) throw new Error(`Unknown channel ${channel}`);
    return handler(message, from);
  };
}

/** Sends a message to the listeners of a window's page, and settles once they have heard it. */
export const push = <Op extends Heard>(to: ShellWindow, operation: Op, message: Pushed<Op>) =>
  to.push(OPERATIONS[operation].channel, message);
