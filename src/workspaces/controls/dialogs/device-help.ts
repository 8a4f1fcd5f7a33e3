// The line of help at the foot of an instruction's properties.
import { typeOf } from '../../../engine/controls';

/**
 * Both edge types get this one text, so it has to explain both letters.
 */
const EDGES = 'Passes power for one scan when its tag changes: P when it turns on, N when it turns off.';

/**
 * Keyed by instruction type, not by box kind. A text here goes before the shared box texts in
 * helpFor, so a type needs an entry only when the text of its box would not do. In a Map, has()
 * finds just these keys and nothing inherited from Object.
 */
const BY_TYPE = new Map(
  Object.entries({
    cpt: 'Type a formula with tags and numbers: + − * / MOD **, brackets, and functions like ABS, SQRT, MIN, MAX, LIMIT, SIN, COS. Example: (LEVEL - 4) * 6.25',
    bsl: 'Each time the rung turns on, every bit in the array moves one place up; the source bit comes in at place 0 and the last bit drops into the control tag’s .UL. Use it to follow parts down a conveyor.',
    bsr: 'Each time the rung turns on, every bit moves one place down; the source bit comes in at the top and place 0 drops into .UL.',
    ffl: 'Each time the rung turns on, the source value goes to the back of the queue. The control tag’s .DN is on when it is full, .EM when it is empty. Pair it with an FFU that uses the same control tag.',
    ffu: 'Each time the rung turns on, the oldest value comes out into Dest and the rest move up. Use the same control tag as its FFL.',
    lfl: 'Each time the rung turns on, the source value goes on top of the stack. Pair it with an LFU that uses the same control tag.',
    lfu: 'Each time the rung turns on, the newest value comes off the stack into Dest.',
    cop: 'While the rung is on, copies Length values from one array to the other.',
    fll: 'While the rung is on, sets Length places of the array to the value.',
    jmp: 'While its rung is on, the scan skips to the rung that has the LBL with the same name. Jumping backwards makes a loop: keep those short, a PLC faults if a scan takes too long.',
    neg: 'Dest = −Source.',
    abs: 'Dest = Source without its sign.',
    sqr: 'Dest = square root of Source.',
    bnot: 'Flips every bit of a whole number.',
    lbl: 'A JMP with the same label name lands on this rung. A label always passes power.',
    mcr: 'Use two: the first (with conditions) starts a zone, the second (no conditions) ends it. While the first one’s rung is off, every rung in the zone is held off.',
    pedge: EDGES,
    nedge: EDGES,
    tgl: 'Each time the rung turns on, the tag flips: on, off, on… (an alternating relay).',
    ons: 'Passes power for one scan when its rung goes true. Give each one-shot its own storage bit.',
  }),
);

/**
 * Goes from the particular to the general: the type's own text, then that of its box, then the one
 * for contacts, then a last sentence that fits the rest. For example fls has no entry above, but
 * its box is timer, so it gets the text about DN, TT and EN.
 */
export function helpFor(type: string): string {
  // Without a box the empty string matches none of the box tests below.
  const { box = '', contact } = typeOf(type);
  if (BY_TYPE.has(type)) return BY_TYPE.get(type)!;
  if (['cmp', 'lim', 'math', 'mov', 'clr'].includes(box))
    return 'Sources can be a number (10) or a tag: a number tag (N1) or a timer/counter value (TR1.ACC, CT1.ACC). Dest is the tag that gets the result.';
  if (box === 'counter')
    return 'Counts once each time its rung goes true. CT1.DN turns on at the preset; use RES to clear it.';
  if (box === 'timer')
    return 'Use TR1.DN (done), TR1.TT (timing) and TR1.EN (enabled) as contact tags elsewhere.';
  // Contacts with a text of their own, or with one of the boxes above, have already returned.
  if (contact) return 'Examine a coil, latch, input or a member like TR1.DN / CT1.DN.';
  return 'The description prints above the instruction.';
}
