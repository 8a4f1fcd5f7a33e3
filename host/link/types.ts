// What a command file holds, and what is answered.
import type { ErrorReport } from '../../contract/bridge';
import type { RelayAnswer } from '../relay';

/** As it stands in the file: nothing about it is known. */
export type LinkCommand = Record<string, unknown>;
export interface LinkAnswer {
  ok: boolean;
  error?: string;
  [more: string]: unknown;
}

export interface Link {
  dir: string;
  askRenderer(kind: string, payload: object, timeoutMs?: number): Promise<RelayAnswer>;
  capture(): Promise<Uint8Array>;
  version: string;
  home: string;
  portable: boolean;
  exe: string;
  errorLog: string;
  /** Newest first. */
  errors(): ErrorReport[];
  log(line: string): void;
  pollMs: number;
}
