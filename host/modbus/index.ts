// The Modbus TCP client of the live controller link: one connection for each window.
import type { EventEmitter } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import type { ModbusAddress, ModbusReply, ModbusRequest } from '../../contract/modbus';
import type { Handlers } from '../bridge';
import { releases } from '../ending';
import { log } from '../log';
import type { WindowEvents } from '../shell/window';
import { type Address, Connection, NOT_CONNECTED } from './connection';
import { asRequest, failure, integer } from './frames';
import { HeldBits } from './held';

type Window = EventEmitter<WindowEvents>;

/** How long the end of the program waits for held bits to be written off. */
const LAST_TRY_MS = 4000;

/** A connection is here from the start of its connect, so that whatever comes later ends it. */
const links = new Map<Window, { connection: Connection; held: HeldBits }>();
/**
 * Keyed by the held bits and not by the window, since a window may reopen while the bits of its
 * earlier connection are still being written off.
 */
const settling = new Map<HeldBits, Promise<unknown>>();
/**
 * Weak, so that a window that is gone is not kept in memory by having been followed.
 */
const followed = new WeakSet<Window>();

function follow(window: Window): void {
  if (followed.has(window)) return;
  followed.add(window);
  for (const event of ['closed', 'crashed', 'loading'] as const)
    window.on(event, () => close(window, 'window closed'));
}

/**
 * Gives the address, or as a string the reason for refusing it. A bad host or port is refused, but
 * a unit such as 300 becomes 1 and a timeout of 0 becomes 3000.
 */
function addressOf(options?: Partial<ModbusAddress> | null): Address | string {
  const host = String(options?.host ?? '').trim();
  const [port, unit] = [integer(options?.port ?? 502), integer(options?.unit ?? 1)];
  if (!/^[a-z\d.:-]{1,253}$/i.test(host)) return 'That is not a network address';
  if (port < 1 || port > 0xffff) return 'The port must be 1 to 65535';
  return {
    host,
    port,
    unit: unit >= 0 && unit <= 255 ? unit : 1,
    timeout: integer(options?.timeout) || 3000,
  };
}

export async function open(window: Window, options: ModbusAddress): Promise<ModbusReply> {
  // The old connection ends before the new address is checked, so a refused address also leaves
  // the window without a link.
  close(window, 'reopened');
  const address = addressOf(options);
  if (typeof address === 'string') return failure(address);
  follow(window);
  // By the time this connection ends, the window may have a newer one; comparing the two keeps a
  // late end from closing its successor.
  const connection = new Connection(
    address,
    () => links.get(window)?.connection === connection && close(window),
  );
  links.set(window, { connection, held: new HeldBits(address) });
  const reply = await connection.opened;
  // This connection may take the controller's last slot, so what is still owed goes first.
  for (const held of settling.keys())
    if (held.address.host === address.host && held.address.port === address.port)
      await held.writeOff(connection);
  return reply;
}

export async function request(window: Window, sent: ModbusRequest): Promise<ModbusReply> {
  const link = links.get(window);
  return link?.connection.isOpen ? link.held.follow(asRequest(sent), link.connection) : NOT_CONNECTED;
}

export function close(window: Window, reason = 'closed'): void {
  const link = links.get(window);
  if (!link) return;
  // Taken out first: if abandoning the connection calls back into close, no link is found and
  // nothing is settled twice.
  links.delete(window);
  const { connection, held } = link;
  connection.abandon(reason);
  settling.set(
    held,
    held.settle(connection).then(() => settling.delete(held)),
  );
}

export function closeAll(): Promise<unknown> {
  for (const window of links.keys()) close(window, 'window closed');
  // Also waits for bits of connections that were closed earlier and are not settled yet.
  return Promise.all(settling.values());
}

releases.push(async () => {
  // After the wait, settling still holds just those whose write-off has not finished, and their
  // hosts are logged.
  await Promise.race([closeAll(), pause(LAST_TRY_MS)]);
  for (const { address } of settling.keys()) log('modbus: a held bit may still be on in', address.host);
});

export const modbusHandlers = {
  modbusOpen: (options, from) => open(from, options),
  modbusReq: (sent, from) => request(from, sent),
  modbusClose(_, from) {
    close(from, 'disconnected');
    return true as const;
  },
} satisfies Partial<Handlers>;
