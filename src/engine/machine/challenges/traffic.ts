// The challenge of the traffic light. Its lamps are red, yellow and green of one road, then of the other.
import { type Challenge, near, type Rig } from './rig';

const [NS, EW] = [0, 3];
const [RED, YELLOW, GREEN] = [0, 1, 2];

const CYCLE = [
  { phase: 'NS green', lamp: NS + GREEN, seconds: 5 },
  { phase: 'NS yellow', lamp: NS + YELLOW, seconds: 2 },
  { phase: 'EW green', lamp: EW + GREEN, seconds: 5 },
  { phase: 'EW yellow', lamp: EW + YELLOW, seconds: 2 },
];
const NEVER_GREEN = 'North-south never turned green.';

const mayGo = (r: Rig, road: number) => r.lamp(road + GREEN) || r.lamp(road + YELLOW);
const showsOne = (r: Rig, road: number) => [RED, YELLOW, GREEN].filter(i => r.lamp(road + i)).length === 1;
const phaseOf = (r: Rig) => CYCLE.find(({ lamp }) => r.lamp(lamp))?.phase ?? 'all red';

/** The phases that ended in that time; a short all-red between two of them is allowed, and left out. */
function watchPhases(r: Rig, seconds: number): { phase: string; seconds: number }[] {
  const log: { phase: string; seconds: number }[] = [];
  let [phase, since] = [phaseOf(r), r.t];
  r.run(seconds, () => {
    if (phaseOf(r) === phase) return;
    log.push({ phase, seconds: r.t - since });
    [phase, since] = [phaseOf(r), r.t];
  });
  return log.filter(entry => entry.phase !== 'all red' || entry.seconds > 0.3 + 1e-9);
}

/** Up to a whole cycle passes before the first green that counts, and each phase may last half a second longer. */
const WATCHED_S = 50;

function checkCycle(r: Rig): void {
  r.sw('RUN', true);
  const log = watchPhases(r, WATCHED_S);
  const [first] = CYCLE;
  r.must(
    log.some(entry => entry.phase === first.phase),
    NEVER_GREEN,
  );
  // A program may start in the middle of its first green.
  const start = log.findIndex(
    (e, i) => e.phase === first.phase && (i > 0 || near(e.seconds, first.seconds, 0.5)),
  );
  for (let i = 0; i < 2 * CYCLE.length; i++) {
    const [got, wanted, before] = [log[Math.max(0, start) + i], CYCLE[i % 4], CYCLE[(i + 3) % 4]];
    r.must(got, `The cycle stopped after ${i} steps; it should repeat for ever.`);
    r.must(
      got.phase === wanted.phase,
      `After ${before.phase} came ${got.phase}; it should be ${wanted.phase}.`,
    );
    r.must(
      near(got.seconds, wanted.seconds, 0.5),
      `${wanted.phase} lasted ${got.seconds.toFixed(1)} s; it should last ${wanted.seconds} s.`,
    );
  }
}

// biome-ignore format: a script reads one step to a line
export const traffic: Challenge = {
  level: 4,
  learn: 'A sequence driven by one timer; outputs that must never be on together.',
  checks: [
    ['Never green in both directions', r => {
      const [northWent, eastWent] = [NS, EW].map(road => r.ever(() => r.lamp(road + GREEN)));
      r.always(() => !(mayGo(r, NS) && mayGo(r, EW)), 'Both directions were green or yellow at the same moment.');
      r.sw('RUN', true);
      r.run(32);
      r.must(northWent(), NEVER_GREEN);
      r.must(eastWent(), 'East-west never turned green.');
    }],
    ['Each direction shows exactly one lamp', r => {
      r.sw('RUN', true);
      r.run(0.2);
      r.always(() => showsOne(r, NS) && showsOne(r, EW), 'A direction showed two lamps at once, or none.');
      r.run(30);
    }],
    ['Green 5 s, yellow 2 s, then the other direction, and repeat', checkCycle],
    ['With RUN off everything is red', r => {
      r.run(1);
      r.must([NS, EW].every(road => r.lamp(road + RED) && !mayGo(r, road)), 'With RUN off both directions should show red and nothing else.');
    }],
    ['FLASH blinks both reds', r => {
      r.sw('RUN', true);
      r.run(3);
      r.sw('FLASH', true);
      let [lit, changes] = [r.lamp(NS + RED), 0];
      r.always(() => !mayGo(r, NS) && !mayGo(r, EW), 'A green or yellow lamp was on while FLASH was on.');
      r.run(6, () => {
        r.must(r.lamp(NS + RED) === r.lamp(EW + RED), 'The two reds do not blink together.');
        if (r.lamp(NS + RED) !== lit) [lit, changes] = [!lit, changes + 1];
      });
      r.must(changes >= 4, 'The reds do not blink with FLASH on (S.P1S is a ready-made one-second blink).');
    }],
  ],
};
