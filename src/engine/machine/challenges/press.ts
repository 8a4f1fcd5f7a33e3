// The challenge of the press. Its E-STOP is wired normally closed: switching it on pushes it.
import { atEnd } from '../physics/signals';
import type { Challenge, Rig } from './rig';

const HANDS = ['LEFT', 'RIGHT'];
const NO_STROKE = 'With both buttons held the ram did not reach the bottom.';

const ram = (r: Rig) => r.S(r.part('press'));
const drivenDown = (r: Rig) => r.out(r.part('press'), 'down');
const reachesBottom = (r: Rig) => r.until(() => atEnd(ram(r).pos), 3);
const neverHurt = (r: Rig) =>
  r.always(() => !ram(r).hurt, 'The ram was driven down with a hand in the press.');

function hold(r: Rig, buttons: string[], seconds: number): void {
  r.press(...buttons);
  r.run(seconds);
}

function letGo(r: Rig, seconds: number): void {
  r.release(...HANDS);
  r.run(seconds);
}

function beginStroke(r: Rig, seconds: number): void {
  hold(r, HANDS, seconds);
  r.must(drivenDown(r), 'With both buttons held after RESET the ram did not start down.');
}

// biome-ignore format: a script reads one step to a line
export const press: Challenge = {
  level: 11,
  learn: 'Safety logic: two-hand control, one stroke per press, a light curtain, an e-stop that needs a reset.',
  checks: [
    ['Nothing moves until RESET has been pressed', r => {
      neverHurt(r);
      hold(r, HANDS, 1);
      r.must(!drivenDown(r) && ram(r).pos === 0, 'The press ran before RESET was pressed. The safety latch must start off.');
      r.must(!r.lamp(0), 'PL_SAFE is on before RESET.');
      letGo(r, 0.3);
      r.tap('RESET');
      beginStroke(r, 0.3);
    }],
    ['Both hands together bring the ram down', r => {
      r.tap('RESET');
      r.must(r.lamp(0), 'PL_SAFE did not light after RESET.');
      hold(r, ['LEFT'], 0.1);
      r.press('RIGHT');
      r.must(reachesBottom(r), NO_STROKE);
    }],
    ['One hand alone does nothing', r => {
      r.tap('RESET');
      for (const hand of HANDS) {
        hold(r, [hand], 1.5);
        r.must(ram(r).pos === 0, `The ram moved with only the ${hand} button held.`);
        letGo(r, 0.2);
      }
      beginStroke(r, 0.3);
    }],
    ['A second hand that comes late does not count', r => {
      r.tap('RESET');
      hold(r, ['LEFT'], 1.2);
      hold(r, ['RIGHT'], 1.5);
      // The count too: a quick ram has made its one stroke and is back at the top by now.
      r.must(ram(r).pos === 0 && !ram(r).strokes, 'One button was held (or taped down) for over half a second before the other was pressed, and the press still ran. Both must be pressed within 0.5 s.');
      letGo(r, 0.3);
      r.press(...HANDS);
      r.must(reachesBottom(r), 'After letting go of both and pressing them together the press should run.');
    }],
    ['One stroke for each press of the buttons', r => {
      r.tap('RESET');
      hold(r, HANDS, 6);
      const { strokes, pos } = ram(r);
      r.must(strokes, 'The ram never completed a stroke.');
      r.must(strokes === 1, `Holding the buttons gave ${strokes} strokes. The ram must go down once, then wait for both buttons to be let go.`);
      r.must(pos === 0, 'The ram did not go back up after its stroke.');
    }],
    ['Letting go of a button stops the ram', r => {
      r.tap('RESET');
      beginStroke(r, 0.35);
      r.release('RIGHT');
      r.run(0.1);
      r.must(!drivenDown(r), 'One button was let go mid-stroke and the ram kept coming down.');
    }],
    ['A hand in the light curtain stops the ram', r => {
      neverHurt(r);
      r.tap('RESET');
      r.sw('HAND IN', true);
      hold(r, HANDS, 1.5);
      r.must(ram(r).pos === 0, 'The ram moved with the light curtain blocked.');
      r.release(...HANDS);
      r.sw('HAND IN', false);
      r.run(0.2);
      // A program may well want a RESET after the curtain was broken.
      r.tap('RESET');
      beginStroke(r, 0.3);
      r.sw('HAND IN', true);
      r.run(0.5);
    }],
    ['E-STOP stops it, and it needs RESET afterwards', r => {
      r.tap('RESET');
      beginStroke(r, 0.3);
      r.sw('E-STOP', true);
      r.run(0.1);
      r.must(!drivenDown(r), 'E-STOP was pushed and the ram is still driven down.');
      r.must(!r.lamp(0), 'PL_SAFE stayed on with the E-STOP pushed.');
      r.release(...HANDS);
      r.sw('E-STOP', false);
      r.run(0.3);
      hold(r, HANDS, 1.5);
      r.must(ram(r).pos === 0 && !ram(r).strokes, 'After the E-STOP was pulled out the press ran again without RESET.');
      letGo(r, 0.2);
      r.sw('E-STOP', true);
      r.tap('RESET');
      r.must(!r.lamp(0), 'RESET worked while the E-STOP was still pushed in.');
    }],
  ],
};
