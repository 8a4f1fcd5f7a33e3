// Runs statements within a budget of steps, so that a loop that never ends cannot hold up the window.
import { assign, evalNode, refText } from './evaluate';
import { type Expression, failureOf, STError, type Statement, type StRunResult, type TagEnv } from './tree';
import { numberOf, truth } from './values';

const MAX_STEPS = 20000;

interface Counter {
  steps: number;
  line: number;
}
type Leave = 'exit' | 'return' | undefined;

function step(counter: Counter, line: number, message: string): void {
  if (++counter.steps > MAX_STEPS) throw new STError(message, line);
}

function runBlock(list: Statement[], env: TagEnv, counter: Counter): Leave {
  for (const statement of list) {
    step(counter, statement.line, 'This routine did not finish its scan (a loop that never ends?)');
    counter.line = statement.line;
    const leave = run(statement, env, counter);
    if (leave) return leave;
  }
}

function run(s: Statement, env: TagEnv, counter: Counter): Leave {
  switch (s.k) {
    case 'set':
      assign(s.target, evalNode(s.e, env), env);
      return;
    case 'do':
      evalNode(s.call, env);
      return;
    case 'if':
      return runBlock(s.arms.find(arm => truth(evalNode(arm.cond, env)))?.body ?? s.els ?? [], env, counter);
    case 'case': {
      const v = numberOf(evalNode(s.sel, env));
      const arm = s.arms.find(({ vals }) => vals.some(([low, high]) => low <= v && v <= high));
      return runBlock(arm?.body ?? s.els ?? [], env, counter);
    }
    case 'for': {
      const number = (node: Expression) => numberOf(evalNode(node, env));
      const [ref, to, by] = [refText(s.v, env), number(s.to), number(s.by) || 1];
      env.setNum(ref, number(s.from));
      return loop(s, 'This FOR loop did not finish its scan', env, counter, round => {
        if (round) env.setNum(ref, env.num(ref) + by);
        return by > 0 ? env.num(ref) <= to : env.num(ref) >= to;
      });
    }
    case 'while':
      return loop(s, 'This WHILE loop never ends', env, counter, () => truth(evalNode(s.cond, env)));
    case 'repeat':
      return loop(s, 'This REPEAT loop never ends', env, counter, round => !round || !evalNode(s.cond, env));
    default:
      return s.k;
  }
}

function loop(
  { body, line }: { body: Statement[]; line: number },
  tooLong: string,
  env: TagEnv,
  counter: Counter,
  goesOn: (round: number) => boolean,
): Leave {
  for (let round = 0; goesOn(round); round++) {
    step(counter, line, tooLong);
    const leave = runBlock(body, env, counter);
    if (leave) return leave === 'return' ? leave : undefined;
  }
}

export function runST(program: Statement[], env: TagEnv): StRunResult {
  const counter = { steps: 0, line: 1 };
  try {
    runBlock(program, env, counter);
    return { ok: true, steps: counter.steps };
  } catch (error) {
    return failureOf(error, counter.line);
  }
}
