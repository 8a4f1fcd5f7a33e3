// Modbus TCP, as a page asks it of the host.

export interface ModbusAddress {
  host: string;
  /** 502 when absent. */
  port?: number;
  unit?: number;
  /** Milliseconds to wait for the connection. */
  timeout?: number;
}

export interface ModbusRequest {
  /** Reads: 1 coils, 2 inputs, 3 holding and 4 input registers. Writes: 5 and 15 coils, 6 and 16 registers. */
  fc: number;
  /** As it goes on the wire. */
  addr: number;
  count?: number;
  values?: number[];
  /** It must not reach the device after this time, in milliseconds since 1970. */
  until?: number;
  /**
   * With code 5 or 6: the bits of the value that are on only while a button is held. Unless a later write
   * turns them off, the host does so when the connection or the page ends.
   */
  hold?: number;
}

export interface ModbusReply {
  ok: boolean;
  bits?: boolean[];
  regs?: number[];
  host?: string;
  port?: number;
  /** The device's exception code. */
  exc?: number;
  /** Written for the user. */
  error?: string;
  timeout?: true;
  /** The window has no connection. */
  gone?: true;
}

/** Exceptions 1 to 3 say that the request is wrong. The others (busy, a gateway's trouble) may pass. */
export const isFinalRefusal = ({ exc }: ModbusReply): boolean => exc !== undefined && exc <= 3;
