// Everything of a machine that moves. It is made fresh for each run, and never saved.
import { entryOf } from '../controls/tags/state';
import type { MachineSheet } from '../controls/types';
import { type MachinePart, setting } from './parts';

export const ROOM_TEMPERATURE = 20;

export interface MachinePartState {
  /** The key of the injected fault; empty for none. */
  fault: string;
  /** Sees a box, is lit, or runs. */
  on: boolean;
  /** Of a pusher: 0 at home, 1 fully out. */
  ext: number;
  /** A door from 0 (closed) to 1, a lift in floors from 0, a ram from 0 (top) to 1. */
  pos: number;
  /** Millimetres of belt, or degrees of a fan. */
  spin: number;
  /** Boxes in a bin. */
  count: number;
  pressed: boolean;
  /** What was last written to the tag of a button or switch. */
  sent?: boolean;
  feedPrev: boolean;
  /** Seconds since a feeder's last box. */
  since: number;
  level: number;
  filling?: boolean;
  draining?: boolean;
  /** A tank runs over, or a lift was driven past its last floor. */
  over?: boolean;
  /** Both directions are commanded. */
  clash?: boolean;
  /** Of a drive, per cent, signed. */
  actual: number;
  temp: number;
  heat: number;
  /** Position and speed of an axis. */
  real: number;
  v: number;
  homed?: boolean;
  hand?: boolean;
  /** Seconds for which a ram has been coming down on a hand. */
  handT: number;
  hurt?: boolean;
  strokes: number;
}

export interface MachineBox {
  id: number;
  x: number;
  /** Of its underside. */
  y: number;
  z: number;
  h: number;
  tall: boolean;
  vy: number;
  /** The conveyor it rides. */
  on: string | null;
  gone?: boolean;
  goneAt?: number;
  /** The bin it landed in. */
  binned?: string;
  taken?: boolean;
}

export interface MachineState {
  t: number;
  boxes: MachineBox[];
  /** Boxes made so far. */
  n: number;
  parts: Map<string, MachinePartState>;
}

const atRest = (part: MachinePart): MachinePartState => ({
  fault: '',
  on: false,
  ext: 0,
  pos: 0,
  spin: 0,
  count: 0,
  pressed: false,
  feedPrev: false,
  since: 0,
  level: part.type === 'tank' ? part.start : 0,
  actual: 0,
  temp: ROOM_TEMPERATURE,
  heat: 0,
  real: part.type === 'axis' ? 0.3 * setting(part, 'len') : 0,
  v: 0,
  handT: 0,
  strokes: 0,
});

export const newState = (sheet: MachineSheet): MachineState => ({
  t: 0,
  boxes: [],
  n: 0,
  parts: new Map(sheet.parts.map(part => [part.id, atRest(part)])),
});

export const stateOf = (state: MachineState, part: MachinePart): MachinePartState =>
  state.parts.get(part.id) ?? entryOf(state.parts, part.id, () => atRest(part));

const switchesSaying = (sheet: MachineSheet, word: string) =>
  sheet.parts.filter(part => part.type === 'sw' && part.text.toUpperCase().includes(word));

/** The switches that stand for the world around a machine are known by their captions. */
export function doorwayBlocked(sheet: MachineSheet, state: MachineState): boolean {
  const [first] = switchesSaying(sheet, 'BLOCK');
  return !!first && stateOf(state, first).pressed;
}

export const handInPress = (sheet: MachineSheet, state: MachineState): boolean =>
  switchesSaying(sheet, 'HAND').some(part => stateOf(state, part).pressed);
