// The Motion Study dialog: up to three keyframes for each joint, played together.
import { html } from 'lit-html';
import { renderDialog } from '../../../app/commands';
import { addCommands, command } from '../../../app/commands/table';
import { markChanged } from '../../../app/document/title';
import { A } from '../../../app/state';
import { driveOf } from '../../../engine/motion/joints';
import { keyframesOf, studySteps } from '../../../engine/motion/read';
import { keyedValue, studyPosition } from '../../../engine/motion/study';
import type { Joint, MotionStudy } from '../../../engine/motion/types';
import type { NumberKind } from '../../../base/typed-number';
import { listInWords, someInWords } from '../../../base/words';
import { checkedField, readTyped } from '../../../ui/number-field';
import { applyDrive, followersAmong, jointLabel, NO_JOINT, ownJoints, setDrive } from './drives';
import { sliderRow } from './slider';

interface StudyValues extends Pick<MotionStudy, 'steps' | 'mode'> {
  /** By joint: step and value of each keyframe as typed, which may be half a pair or out of order. */
  cells: Record<string, string[][]>;
}

const KEYFRAMES = [0, 1, 2];
/** A step, and the degrees or millimetres there. */
const KINDS: NumberKind[] = [{ least: 0 }, { commas: 'decimal' }];

let frame = 0;
const stop = () => cancelAnimationFrame(frame);

function defaults(): StudyValues {
  const { steps, mode, joints } = (A.motionStudy ??= { steps: 100, joints: {}, mode: 'once' });
  const all = ownJoints().map(({ id }) => id);
  const followers = followersAmong(all);
  const cells = all.map(id => {
    joints[id] ??= followers.has(id) ? [] : [[0, 0], [100, 90]]; // biome-ignore format: pairs
    return [id, KEYFRAMES.map(i => joints[id][i]?.map(String) ?? ['', ''])];
  });
  return { steps, mode, cells: Object.fromEntries(cells) };
}

function store({ steps, mode, cells }: StudyValues): MotionStudy {
  const study = Object.assign(A.motionStudy!, { steps: studySteps(steps), mode });
  for (const [id, pairs] of Object.entries(cells))
    study.joints[id] = keyframesOf(
      pairs.map(pair => pair.map((text, at) => readTyped(text, KINDS[at]).value)),
    );
  return study;
}

const keyed = ({ joints }: MotionStudy): Joint[] => ownJoints().filter(({ id }) => joints[id]?.length);

/** In older studies each joint of a linkage may have keyframes. */
function sayFollowers(study: MotionStudy): string {
  const joints = keyed(study);
  const labels = (ids: string[]) => joints.filter(({ id }) => ids.includes(id)).map(jointLabel);
  const led = new Map<string, string[]>();
  for (const [id, leaders] of followersAmong(joints.map(joint => joint.id))) {
    const names = `${listInWords(labels(leaders))} ${leaders.length > 1 ? 'lead' : 'leads'}`;
    led.set(names, [...(led.get(names) ?? []), ...labels([id])]);
  }
  return [...led]
    .map(([leaders, names]) => `${leaders}: the keyframes of ${someInWords(names)} are not used.`)
    .join(' ');
}

function show(study: MotionStudy, position: number): void {
  study.pos = position;
  const joints = keyed(study);
  const followers = followersAmong(joints.map(({ id }) => id));
  for (const { id, kind } of joints)
    if (followers.has(id)) delete A.drive[id];
    else setDrive(id, driveOf(kind, keyedValue(study.joints[id], position)));
  applyDrive();
  renderDialog();
}

function play(study: MotionStudy): void {
  stop();
  const begun = performance.now();
  const next = () => {
    const { position, ended } = studyPosition(study, (performance.now() - begun) / 1000);
    if (!ended) frame = requestAnimationFrame(next);
    show(study, position);
  };
  next();
}

function reset(study: MotionStudy): void {
  stop();
  for (const id of Object.keys(study.joints)) delete A.drive[id];
  show(study, 0);
}

function table(values: StudyValues) {
  const cell = (pair: string[], at: number) =>
    checkedField(
      { label: at ? 'Value' : 'Step' },
      pair[at],
      text => (text.trim() ? readTyped(text, KINDS[at]).problem : undefined),
      undefined,
      text => {
        pair[at] = text;
        store(values);
      },
    );
  const row = (joint: Joint) => html`
    <tr>
      <td title=${jointLabel(joint)}>${jointLabel(joint)}</td>
      ${values.cells[joint.id]?.map(pair => html`<td><div>${cell(pair, 0)}→${cell(pair, 1)}</div></td>`)}
    </tr>`;
  return html`
    <table class="table keyframes">
      <thead><tr><th>Joint</th>${KEYFRAMES.map(() => html`<th>Step → value</th>`)}</tr></thead>
      <tbody>${ownJoints().map(row)}</tbody>
    </table>`;
}

function player(values: StudyValues) {
  const study = store(values);
  const position = Math.round(Math.min(study.pos ?? 0, study.steps));
  return html`
    ${sliderRow('Position', { min: 0, max: study.steps, step: 1 }, position, String(position), to => {
      stop();
      show(study, to);
    })}
    <div class="motion-buttons">
      <button class="btn" @click=${() => play(store(values))}>▶ Play</button>
      <button class="btn" @click=${stop}>■ Stop</button>
      <button class="btn" @click=${() => reset(study)}>Reset</button>
    </div>`;
}

const motionstudy = command<StudyValues>({
  okLabel: null,
  cancelLabel: 'Close',
  refusal: () => (ownJoints().length ? null : NO_JOINT),
  defaults,
  // biome-ignore format: a field a line
  fields: () => [
    { key: 'table', type: 'html', html: ({ values }) => table(values) },
    { key: 'led', type: 'info', text: () => sayFollowers(A.motionStudy!), when: () => !!sayFollowers(A.motionStudy!) },
    { key: 'steps', type: 'number', label: 'Steps', unit: '', otherwise: 100 },
    { key: 'mode', type: 'select', label: 'Mode', options: [['once', 'Play once'], ['loop', 'Loop'], ['pingpong', 'Ping-pong']] },
    { key: 'player', type: 'html', html: ({ values }) => player(values) },
    { key: 'info', type: 'info',
      text: 'Values are degrees for rotating joints and mm for sliding ones; between keyframes the joint moves linearly.' },
  ],
  live: renderDialog,
  onClose({ values }) {
    stop();
    store(values);
    markChanged();
  },
});

addCommands({ motionstudy });
