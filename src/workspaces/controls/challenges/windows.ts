// The list of challenges, and the result of checking a program against one of them.
import { html, nothing } from 'lit-html';
import { clamp } from '../../../base/numbers';
import {
  CHALLENGES,
  type ChallengeResult,
  type CheckResult,
  keepScore,
  ORDER,
  PRESETS,
  runChallenge,
  scoreOf,
  sharedTags,
} from '../../../engine/machine';
import { type MachineSheet, unreadTexts } from '../../../engine/controls';
import { micon } from '../../../ui/icon';
import { closeModal, modal, toast } from '../../../ui/messages';
import { ui } from '../core';
import { machineOf, mcOpen, mcSheet } from '../machine/machines';
import './challenges.css';

const MOST_STARS = 3;
const earned = (stars = 0) => clamp(Math.trunc(stars), 0, MOST_STARS);

export const mcStars = (stars: number, missing = '★') =>
  html`<span class="mcstars" role="img" aria-label="${earned(stars)} of 3 stars">${'★'.repeat(earned(stars))}<span>${missing.repeat(MOST_STARS - earned(stars))}</span></span>`;

const opens = (preset: string) => () => {
  closeModal();
  mcOpen(preset);
};

function challengeRow(preset: string, i: number) {
  const score = scoreOf(ui.proj, preset);
  return html`
    <li>
      <span class="number">${i + 1}</span>
      <p class="grow"><b>${PRESETS.get(preset)!.name}</b><span class="dim">${CHALLENGES.get(preset)!.learn}</span></p>
      ${score ? html`<span>${mcStars(score.stars)} ${score.passed}/${score.total}</span>` : html`<span class="faint">not tried</span>`}
      <button class="btn" @click=${opens(preset)}>${machineOf(preset) ? 'Open' : 'Start'}</button>
    </li>`;
}

export function mcChallenges(): void {
  const stars = ORDER.reduce((sum, preset) => sum + earned(scoreOf(ui.proj, preset)?.stars), 0);
  modal(
    'CHALLENGES',
    html`
      <div class="mbody scroll mclist">
        <p class="dim">
          ${ORDER.length} machines, easiest first. Write the program that does each machine's job, in ladder or
          Structured Text, then press <b>Check my program</b> on the machine. You have
          <b>${stars} of ${MOST_STARS * ORDER.length}</b> stars.
        </p>
        <ol>${ORDER.map(challengeRow)}</ol>
      </div>
      <footer class="mfoot"><button class="btn" @click=${closeModal}>Close</button></footer>`,
  );
}

const checkRow = ({ name, pass, why }: CheckResult) => html`
  <li>
    <span class=${pass ? 'met' : 'missed'}>${pass ? '✓' : '✗'}</span>
    <p class="grow"><b>${name}</b>${pass ? nothing : html`<span class="dim">${why}</span>`}</p>
  </li>`;

function showResult(
  { name, preset = '' }: MachineSheet,
  result: ChallengeResult,
  better: boolean,
  warnings: string[],
): void {
  const done = result.stars === MOST_STARS;
  const praise = done
    ? '. Well done: this program does the whole job.'
    : better
      ? '. Better than last time.'
      : '';
  const next = done ? ORDER[ORDER.indexOf(preset) + 1] : undefined;
  modal(
    `CHECK: ${name.toUpperCase()}`,
    html`
      <div class="mbody scroll mclist">
        <p class="summary">${mcStars(result.stars)} <b>${result.passed} of ${result.total}</b> requirements met${praise}</p>
        <ul>${result.results.map(checkRow)}</ul>
        ${warnings.map(text => html`<div class="message">${micon('warn', 14)}${text}</div>`)}
        <p class="faint">
          The check ran your program on a fresh copy of the machine, much faster than real time. It did not touch the
          one on screen.
        </p>
      </div>
      <footer class="mfoot">
        ${next ? html`<button class="btn primary" @click=${opens(next)}>Next challenge: ${PRESETS.get(next)!.name}</button>` : nothing}
        <button class=${next ? 'btn' : 'btn primary'} @click=${closeModal}>Close</button>
      </footer>`,
  );
}

export function mcCheck(): ChallengeResult | void {
  const sheet = mcSheet();
  if (!sheet) return mcChallenges();
  const [result, preset] = [runChallenge(ui.proj, sheet), sheet.preset!];
  if (!result) return toast('Only the ready-made machines have a challenge to check against', 'err');
  const standing = keepScore(ui.proj, preset, result);
  if (standing !== 'no better') ui.changed();
  const shared = result.passed < result.total ? sharedTags(ui.proj, sheet) : [];
  showResult(sheet, result, standing === 'better', [...unreadTexts(ui.proj), ...shared]);
  ui.redraw();
  return result;
}
