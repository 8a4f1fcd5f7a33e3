// Shares the work of a job out among workers beside the one that runs it. They end when that one does.
import type { Spread } from '../../base/job';
import { clamp } from '../../base/numbers';
import { type Hand, hire } from './ask';

const MOST_WORKERS = 8;
/** The page, and whoever asked, need theirs. */
const OTHERS = 2;

const hands: Hand[] = [];

export const spreadFor =
  (label: string): Spread =>
  async (job, inputs, progress) => {
    const workers = clamp(
      (navigator.hardwareConcurrency || 1) - OTHERS,
      1,
      Math.min(MOST_WORKERS, inputs.length),
    );
    while (hands.length < workers)
      hands.push(hire(name => new Worker(self.location.href, { type: 'module', name })));
    const results: any[] = [];
    const shares = inputs.map(() => 0);
    let next = 0;
    const work = async (hand: Hand) => {
      while (next < inputs.length) {
        const i = next++;
        const heard = (done: number) => {
          shares[i] = done;
          progress(shares.reduce((sum, share) => sum + share, 0) / inputs.length);
        };
        results[i] = await hand.ask({ id: job.id, input: inputs[i], label }, heard);
        heard(1);
      }
    };
    await Promise.all(hands.slice(0, workers).map(work));
    return results;
  };
