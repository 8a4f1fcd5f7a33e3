// Whose program has connected to a port of this computer, as far as the system tells.
import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** Linux lists the sockets of IPv4 and of IPv6 apart; a program may reach the same port from either. */
const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];

/** An address as the tables write it: words of four bytes, each in the order of the processor. */
function tabled(address: string, port: number): string[] {
  const bytes = address
    .replace(/^::ffff:/i, '')
    .split('.')
    .map(Number);
  if (bytes.length !== 4) return [];
  const word = Buffer.from(bytes).readUInt32LE().toString(16).toUpperCase().padStart(8, '0');
  const end = `:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  return [word + end, `0000000000000000FFFF0000${word}${end}`];
}

export interface Ends {
  remoteAddress?: string;
  remotePort?: number;
  localAddress?: string;
  localPort?: number;
}

/**
 * The user behind the far end of a connection. Null where that end is closed already, and nobody can be named;
 * undefined where the tables tell nothing at all.
 */
export function ownerIn(tables: string[], { remoteAddress, remotePort, localAddress, localPort }: Ends) {
  const rows = tables.flatMap(table => table.trim().split('\n').slice(1)).map(row => row.trim().split(/\s+/));
  if (!rows.length) return undefined;
  const theirs = tabled(remoteAddress ?? '', remotePort ?? 0);
  const ours = tabled(localAddress ?? '', localPort ?? 0);
  const row = rows.find(([, from, to]) => theirs.includes(from) && ours.includes(to));
  // A socket that nobody holds any more is listed as the administrator's, without a file.
  return row && row[9] !== '0' ? Number(row[7]) : null;
}

/** The tables are read in pieces while connections come and go, so that a row can be missed. */
const LOOKS = 3;

/** False where the system does not tell. */
export function isOfAnotherUser(socket: Socket): boolean {
  for (let look = 0; look < LOOKS; look++) {
    const tables = TABLES.flatMap(table => {
      try {
        return [readFileSync(table, 'latin1')];
      } catch {
        return []; // another system, or one without IPv6
      }
    });
    const owner = ownerIn(tables, socket);
    if (owner !== null) return owner !== undefined && owner !== process.geteuid!();
  }
  return true;
}
