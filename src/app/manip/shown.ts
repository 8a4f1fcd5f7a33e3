// The handles that are in the view now, and the values behind them.
import type { Command, ManipHandle } from '../commands/types';

export const manips: ManipHandle[] = [];

/** The value as a number; `otherwise` stands for one that is none. */
export const numberOf = (cmd: Command, key: string, otherwise = 0): number => {
  const value = Number(cmd.values[key]);
  return Number.isFinite(value) ? value : otherwise;
};
