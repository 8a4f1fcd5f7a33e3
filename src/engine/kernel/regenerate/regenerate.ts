// Walks the timeline from the first record that is not in the cache. A feature that fails leaves
// its text in the result, and the walk goes on.
import { bendLines, hasSheets } from '../../sheetmetal/context';
import { runWithSheets } from '../../sheetmetal/unfolding/steps';
import { emptySheetMetal, type SheetMetalState } from '../../sheetmetal/types';
import { calledBody, type CurrentFeature, evaluation, warn } from '../evaluation';
import { componentsLeft } from '../features/assembly/components';
import { unreadImports } from '../imports';
import { Deferred } from '../mesh-work';
import { atWork, kernelLost, madeWithin, partsOf, solidsOf } from '../occt';
import { lostPicks, noteBodies, tellLost } from '../picks';
import { fontsReady } from '../profiles/fonts';
import type {
  BodyRecord,
  FeatureNotes,
  FeatureRecord,
  KernelShape,
  RegenContext,
  RegenOptions,
  RegenResult,
} from '../types';
import { describeFailure } from './failure';
import { haltText, noteMaker, watchTimeline } from './halted';
import { lookUp, type RegenState, type Said, saidBefore, store } from './prefix-cache';
import { emptyContext, keepBodies } from './run-feature';
import { checkBodies } from './sound-bodies';
import { KNOWN_LATER, sigAfter, sigOf, type Trail } from './signature';
import { refuseHugeNumbers, refuseTexts } from './too-large';

export function regenerate(
  features: FeatureRecord[],
  upto = features.length,
  options: RegenOptions = {},
): RegenResult {
  const { smRules = null, smActive = null, flat = null } = options;
  const rigid = rigidGroups(features.slice(0, upto));
  const head: Trail = { text: JSON.stringify([smRules, smActive, rigid]), before: null };
  const cached = !flat && !options.noCache;

  if (!evaluation.CUR) watchTimeline(features);
  const source = flat ? foldedSteps(features, upto, options) : undefined;

  evaluation.bodyCounter = 0;
  evaluation.names = options.names ?? {};
  evaluation.features = features;
  const found = cached ? lookUp(head, features, upto) : { known: 0, trail: head, state: null, isBack: false };
  let { trail } = found;
  const state = found.state ?? emptyState(smRules, smActive);
  const { planes, axes, points, drilled, held, rides, comps, sm } = state;
  sm.source = source;
  const smOpts = { smRules, smActive };
  for (const f of features.slice(0, found.known)) if (isGroup(f) && f.asPlaced) rigid.push(f.comps);
  const ctx: RegenContext = {
    ...{ rigid, planes, axes, points, drilled, held, rides, comps },
    ...{ sm, flat, features, smOpts },
  };
  const result = emptyResult(state);
  for (const [i, f] of features.slice(0, found.known).entries()) {
    const said = saidBefore(i);
    if (found.isBack || !f.refs || KNOWN_LATER.some(key => said.moved?.[key] && !f[key]))
      sayTo(f, said, result);
  }

  let storing = cached;
  const isThere = (f: FeatureRecord) => !f.suppressed && !result.errors[f.id] && !isPending(f, features);
  for (let i = found.known; i < upto; i++) {
    const f = features[i];
    ctx.isWhole = () => features.slice(0, i).every(isThere);
    // A timeline that still waits for a file or for the fonts would be remembered without them.
    if (!f.suppressed && isPending(f, features)) storing = false;
    // Work that is done later is found again by its shape, which only the cache keeps.
    const isLong = !f.suppressed && evaluate(f, result, ctx, storing && !!options.defer, options.isPreview);
    if (f.suppressed && f.type === 'component' && f.activate !== false) comps.active = null;
    if (result.waiting || result.tooMuch) break;
    if (!storing) continue;
    const lost = !!state.notes[f.id]?.lost?.length;
    trail = { ...sigAfter(f, features, result.moved[f.id]), lost, before: trail };
    const [refs, remaps, moved] = [result.refs[f.id], result.remaps[f.id], result.moved[f.id]];
    store(i, f, trail, state, { refs, remaps, moved }, isLong);
  }
  noteBodies(result.bodies);
  result.comps = componentsLeft(comps, result.bodies);
  tellSheets(result, sm);
  return result;
}

const emptyResult = (state: RegenState): RegenResult => ({
  ...state,
  rawErrors: {},
  refs: {},
  remaps: {},
  moved: {},
  bends: state.sm.bends,
  lay: state.sm.bends,
  bendLines: [],
  smActive: null,
  smRules: null,
});

function tellSheets(result: RegenResult, sm: SheetMetalState): void {
  result.bends = sm.bends;
  result.lay = sm.open?.lay ?? sm.bends;
  result.bendLines = bendLines(sm.bends);
  result.steps = sm.steps;
  result.smActive = sm.active;
  result.smRules = sm.rules;
}

function sayTo({ id }: FeatureRecord, { refs, remaps, moved }: Said, result: RegenResult): void {
  if (refs) result.refs[id] = refs;
  if (remaps) result.remaps[id] = remaps;
  if (moved) result.moved[id] = moved;
}

/** Picks are made on the folded model, so the flat one is built after it. */
function foldedSteps(features: FeatureRecord[], upto: number, options: RegenOptions) {
  if (!hasSheets(features)) return {};
  return (options.folded ?? regenerate(features, upto, { ...options, flat: null, noCache: true })).steps;
}

const emptyState = (smRules: RegenOptions['smRules'], smActive: string | null): RegenState => ({
  bodies: [],
  sketches: {},
  errors: {},
  warnings: {},
  notes: {},
  planes: {},
  axes: {},
  points: {},
  drilled: {},
  held: {},
  rides: {},
  comps: { list: [], active: null },
  sm: emptySheetMetal(smRules, smActive),
});

const isGroup = (f: FeatureRecord): boolean => f.type === 'rigidgroup' && !f.suppressed;

/** The components that all joints move together. A group of parts as they were placed is added at its own step. */
const rigidGroups = (features: FeatureRecord[]): string[][] =>
  features.filter(f => isGroup(f) && !f.asPlaced).map(f => [...(f.comps ?? [])]);

const isPending = (f: FeatureRecord, all: FeatureRecord[]): boolean =>
  unreadImports([f]).length > 0 || (!fontsReady && sigOf(f, all).text.includes('"t":"text"'));

function evaluate(
  f: FeatureRecord,
  result: RegenResult,
  ctx: RegenContext,
  defer: boolean,
  isPreview = false,
): boolean {
  const outer = evaluation.CUR;
  const current: CurrentFeature = { f, refs: {}, remap: [], since: performance.now() };
  const before = result.bodies.map(body => ({ ...body }));
  evaluation.CUR = current;
  evaluation.defer = defer;
  Object.assign(atWork, { isPreview, isLong: false });
  try {
    const halted = kernelLost() ? 'The geometry kernel is starting again' : haltText(f);
    if (halted) throw new Error(halted);
    refuseHugeNumbers(f);
    refuseTexts(f);
    const putBack = keepBodies(result.bodies, ctx);
    runWithSheets(f, result.bodies, result.sketches, ctx);
    tellLost(current);
    checkBodies(result.bodies, putBack);
    if (!f.id) return atWork.isLong;
    if (Object.keys(current.refs).length) result.refs[f.id] = current.refs;
    if (current.remap.length) result.remaps[f.id] = current.remap;
    if (current.now) result.moved[f.id] = current.now;
    if (current.warn) result.warnings[f.id] = [...new Set(current.warn)].join(' · ');
  } catch (error) {
    if (error instanceof Deferred) result.waiting = { id: f.id, ...error.work };
    else {
      const { text, raw } = describeFailure(error, f.type);
      result.errors[f.id] = text;
      result.rawErrors[f.id] = raw;
    }
  } finally {
    result.notes[f.id] = notesOf(current, before, result.bodies);
    evaluation.CUR = outer;
    noteMaker(f, result.bodies);
    evaluation.defer = false;
    atWork.isPreview = false;
  }
  // Some features go on without what is refused, and come out as something else.
  if (isPreview && atWork.isLong) {
    result.tooMuch = { id: f.id, tools: current.tools ?? [] };
    delete result.errors[f.id];
  }
  return atWork.isLong;
}

function notesOf(current: CurrentFeature, before: BodyRecord[], bodies: BodyRecord[]): FeatureNotes {
  const [were, now] = [before, bodies].map(list => new Map(list.map(({ key, shape }) => [key, shape])));
  const changed = [...were].flatMap(([key, shape]) =>
    now.get(key) === shape || current.spared?.includes(key) ? [] : [key],
  );
  const gone = before.filter(({ key }) => !now.has(key)).map(body => [body.key, calledBody(body)]);
  const { pieces, joined, apart, home, walls, unasked } = current;
  const hollows = countHollows(changed, now) - countHollows(changed, were);
  return {
    ...{ lost: lostPicks(current), pieces, joined, apart, changed, hollows, home, walls, unasked },
    ...(gone.length && { gone: Object.fromEntries(gone) }),
  };
}

const countHollows = (keys: string[], shapes: Map<string, KernelShape>): number =>
  keys
    .flatMap(key => shapes.get(key) ?? [])
    .filter(shape => !shape.faceted)
    .reduce((sum, shape) => sum + partsOf(shape, 'shell').length - solidsOf(shape).length, 0);

/** How parts lay to each other when they were joined. Faces have other names in an inserted design. */
const notesWithoutNames = ({ refs = {} }: FeatureRecord): FeatureRecord['refs'] =>
  Object.fromEntries(Object.entries(refs).filter(([key, { w }]) => key.includes('@') && !w));

/**
 * The bodies of a feature list inside another feature. Their picks and warnings are those of the
 * feature that is being regenerated.
 */
export function regenerateIsolated(
  features: FeatureRecord[],
  { smRules = null, smActive = null, flat = null }: RegenOptions = {},
): Pick<RegenResult, 'bodies' | 'bends' | 'steps'> {
  const bodies: BodyRecord[] = [];
  const sketches = {};
  const { sm } = emptyState(smRules, smActive);
  const smOpts = { smRules, smActive };
  if (flat) sm.source = regenerateIsolated(features, smOpts).steps;
  const ctx = { ...emptyContext(features), rigid: rigidGroups(features), sm, flat, smOpts };
  const { bodyCounter, features: outer } = evaluation;
  evaluation.bodyCounter = 0;
  evaluation.features = features;
  evaluation.defer = false;
  const { CUR } = evaluation;
  const inserted = CUR?.f;
  // What is noted of the inserted design goes by points, which several of its features share: two parts drawn about the
  // origin do. They find what they mean by its place, since the other design does not change.
  madeWithin(() => {
    for (const f of features) {
      if (f.suppressed) continue;
      if (CUR) CUR.f = { ...inserted!, refs: notesWithoutNames(f) };
      try {
        runWithSheets(f, bodies, sketches, ctx);
      } catch (error) {
        if (kernelLost()) throw error;
        warn(`${f.name ?? f.type} of the other design is left out: ${describeFailure(error, f.type).text}`);
      }
    }
  });
  if (CUR) CUR.f = inserted!;
  Object.assign(evaluation, { bodyCounter, features: outer });
  return { bodies, bends: sm.open?.lay ?? sm.bends, steps: sm.steps };
}
