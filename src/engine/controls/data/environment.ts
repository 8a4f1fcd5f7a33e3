// The simulator state as a text program sees it: its tags, the calls that remember, and function block instances.
import {
  type CallArgument,
  numberOf,
  type PinValue,
  runST,
  type TagEnv,
  textForm,
  type Value,
} from '../../plcst';
import { TIMING } from '../ladder/timers';
import {
  getBit,
  getNum,
  getStr,
  isBitRef,
  isNumberRef,
  isStrRef,
  setBit,
  setNum,
  setStr,
} from '../tags/access';
import { type FunctionBlockDef, type PlcSimState, remember } from '../tags/state';

/** The calls that keep a record under the name of their first argument. */
export const ST_BLOCKS: ReadonlyMap<string, 'timer' | 'counter'> = new Map([
  ['TON', 'timer'],
  ['TOF', 'timer'],
  ['RTO', 'timer'],
  ['TP', 'timer'],
  ['CTU', 'counter'],
  ['CTD', 'counter'],
]);

/** Timers, counters and edges: a memory, an input, and a bit as the result. */
export const hasMemory = (call: string): boolean =>
  ST_BLOCKS.has(call) || ['R_TRIG', 'F_TRIG', 'ONS'].includes(call);

const MAX_CALLS = 9;
/** Of all the blocks that one routine calls in a scan, since each call has a budget of its own. */
const MAX_STEPS = 200_000;

function builtIn(
  st: PlcSimState,
  dt: number,
  name: string,
  [first, input, preset]: CallArgument[],
): boolean | undefined {
  const on = !!input?.v;
  if (name === 'R_TRIG' || name === 'ONS') return !remember(st, `__st_${first?.ref ?? '?'}`, on) && on;
  if (name === 'F_TRIG') return !!remember(st, `__sf_${first?.ref ?? '?'}`, on) && !on;
  const family = ST_BLOCKS.get(name);
  if (!family && name !== 'RES') return undefined;
  if (!first?.ref) return false;
  const [type, tag] = [name === 'TON' ? 'tcoil' : name.toLowerCase(), st.names.baseOf(first.ref)];
  TIMING[type]({ type, tag, preset: preset && numberOf(preset.v) }, on || !family, st, dt);
  if (!family) return false;
  const record = (family === 'timer' ? st.timers : st.counters).get(tag)!;
  return !!(name === 'TP' ? record.tt : record.dn);
}

/** `spent` counts the steps of the function blocks that are called. */
export const envOf = (st: PlcSimState, dtMs: number, spent = { steps: 0 }): Required<TagEnv> => ({
  num: ref => getNum(st, ref),
  bit: ref => getBit(st, ref),
  str: ref => getStr(st, ref),
  isBit: ref => isBitRef(st, ref),
  isStr: ref => isStrRef(st, ref),
  isNumber: ref => isNumberRef(st, ref),
  setNum: (ref, value) => setNum(st, ref, value),
  setBit: (ref, on) => setBit(st, ref, on),
  setStr: (ref, text) => setStr(st, ref, text),
  call: (name, args) => builtIn(st, dtMs, name, args),
  // `this` is the caller: inside a block, output bindings land in that block's own variables.
  fbCall(name, pins) {
    return callFB(st, dtMs, name, pins, this, spent);
  },
});

/** In a body, the block's variables and memories are those of one instance; other names are global. */
export function fbEnv(base: Required<TagEnv>, instance: string, def: FunctionBlockDef): Required<TagEnv> {
  const own = (ref: string) => {
    const name = /^\w*/.exec(ref)![0].toUpperCase();
    if (def.vars.some(({ n }) => n === name)) return `${instance}.${name}`;
    return def.blocks.has(name) ? `${instance}__${name}${ref.slice(name.length)}` : ref;
  };
  return {
    num: ref => base.num(own(ref)),
    bit: ref => base.bit(own(ref)),
    str: ref => base.str(own(ref)),
    isBit: ref => base.isBit(own(ref)),
    isStr: ref => base.isStr(own(ref)),
    isNumber: ref => base.isNumber(own(ref)),
    setNum: (ref, value) => base.setNum(own(ref), value),
    setBit: (ref, on) => base.setBit(own(ref), on),
    setStr: (ref, text) => base.setStr(own(ref), text),
    call: (name, args) =>
      base.call(
        name,
        args.map((arg, i) => (i === 0 && arg.ref ? { ...arg, ref: own(arg.ref) } : arg)),
      ),
    fbCall: base.fbCall,
  };
}

function runBody(
  st: PlcSimState,
  dtMs: number,
  instance: string,
  def: FunctionBlockDef,
  spent: { steps: number },
): void {
  if (st.fbDepth >= MAX_CALLS) throw new Error('Function blocks are calling each other in a circle');
  if (spent.steps > MAX_STEPS)
    throw new Error(`${instance} did not finish its scan: it is called too often (a loop that never ends?)`);
  st.fbDepth++;
  const run = runST(def.ast, fbEnv(envOf(st, dtMs, spent), instance, def));
  st.fbDepth--;
  if (!run.ok) throw new Error(`in ${def.name} (${instance}), line ${run.line}: ${run.error}`);
  spent.steps += run.steps;
}

/** Runs an instance and answers its first output; undefined when the name is no instance. Throws a sentence. */
export function callFB(
  st: PlcSimState,
  dtMs: number,
  name: string,
  named: PinValue[],
  caller?: TagEnv,
  spent = { steps: 0 },
): Value | undefined {
  const instance = name.toUpperCase();
  const def = st.fbs.get(st.fbInst.get(instance) ?? '');
  if (!def) return undefined;
  const read = (pin: string): Value => {
    const ref = `${instance}.${pin}`;
    return isStrRef(st, ref) ? getStr(st, ref) : isBitRef(st, ref) ? getBit(st, ref) : getNum(st, ref);
  };
  for (const pin of named) {
    const n = pin.n.toUpperCase();
    const variable = def.vars.find(v => v.n === n);
    if (!variable) throw new Error(`${def.name} has no pin called ${n}`);
    if (!('v' in pin)) continue;
    if (variable.t === 'STRING') setStr(st, `${instance}.${n}`, textForm(pin.v));
    else setNum(st, `${instance}.${n}`, numberOf(pin.v));
  }
  runBody(st, dtMs, instance, def, spent);
  for (const pin of named) {
    if (!('out' in pin)) continue;
    const value = read(pin.n);
    if (typeof value === 'string') caller?.setStr?.(pin.out, value);
    else if (typeof value === 'boolean') caller?.setBit(pin.out, value);
    else caller?.setNum(pin.out, value);
  }
  const result = def.vars.find(({ dir }) => dir === 'out');
  return result ? read(result.n) : false;
}
