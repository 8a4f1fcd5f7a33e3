// The Learn page: the course with its progress and search, and the quick tips.
import { holdsText } from '../../../base/names';
import { html, nothing } from 'lit-html';
import { APP_VERSION } from '../../../base/version';
import { counted } from '../../../base/words';
import { micon } from '../../../ui/icon';
import { readStore, writeStore } from '../../shell/store';
import { openUserGuide } from '../../shell/windows/user-guide';
import { showWhatsNew } from '../../updates/notes';
import { keysWay, openScripts, redraw, ways } from '../parts';
import { sampleCards } from '../samples';
import {
  loadTutorialIndex,
  type TutorialEntry,
  type TutorialTopic,
  totalTime,
  tutCourse,
  tutDur,
  tutorialFile,
  tutWatched,
} from './course';
import './learn.css';
import { playTutorial } from './player';

/** Null until the index has been asked for. */
let course: ReturnType<typeof tutCourse> | null = null;
/** Until the user picks a topic, the page follows the next video. */
let tutPicked = false;
/**
 * The search text as typed; it is trimmed only where it is used.
 */
let query = '';

/**
 * Sets the course without drawing, so the page shows it at the next redraw.
 */
export async function fillTutorials(): Promise<void> {
  course = tutCourse(await loadTutorialIndex());
}

function search(text: string): void {
  query = text;
  redraw();
}

/**
 * Stores the choice before search redraws, since the drawing reads it back from the store.
 * Clearing the query also leaves the search results, which would otherwise hide the topic.
 */
function pick({ name }: TutorialTopic): void {
  tutPicked = true;
  writeStore('tutTopic', name);
  search('');
}

/**
 * Returns the click handler. The player gets the whole course with the place of this entry in it,
 * even when the click came from a search result.
 */
const play = (entry: TutorialEntry) => () => playTutorial(course!.order, course!.order.indexOf(entry));

const still = ({ thumb, duration }: TutorialEntry) => html`
  <span class="still"><img src=${tutorialFile(thumb)} alt="" loading="lazy"><i>▶</i><small>${tutDur(duration)}</small></span>`;

/**
 * The number shown is the place in this list, not the one in the id, so search results count from
 * 1 as well.
 */
const rows = (entries: TutorialEntry[], watched: Set<string>) =>
  entries.map((entry, i) => {
    const done = watched.has(entry.id);
    return html`
      <button class=${done ? 'lesson done' : 'lesson'} @click=${play(entry)}>
        <span class="number">${done ? '✓' : i + 1}</span>${still(entry)}
        <span class="words"><b>${entry.title}</b><span class="dim">${entry.desc}</span></span>
      </button>`;
  });

function topicRows({ name, about, items }: TutorialTopic, watched: Set<string>) {
  const seconds = items.reduce((sum, entry) => sum + entry.duration, 0);
  return html`
    <h3>${name}</h3>
    <p class="dim">${about} ${counted(items.length, 'video')}, ${totalTime(seconds)}.</p>
    ${rows(items, watched)}`;
}

/**
 * Searches title and description together across all topics, and keeps the order of the course.
 */
function foundRows(text: string, watched: Set<string>) {
  const hits = course!.order.filter(({ title, desc }) => holdsText(`${title} ${desc}`, text));
  return html`
    <h3>${counted(hits.length, 'result')} for “${text}”</h3>
    ${hits.length ? rows(hits, watched) : html`<p class="dim">Nothing matches. Try one word, like “fillet” or “ladder”.</p>`}`;
}

/**
 * The heading depends on whether any video of the course has been watched, not on this one.
 */
const nextCard = (next: TutorialEntry, topic: TutorialTopic, begun: boolean) => html`
  <button class="upnext" @click=${play(next)}>
    ${still(next)}
    <span class="words">
      <small class="caps faint">${begun ? 'UP NEXT' : 'START HERE'}</small><b>${next.title}</b>
      <span class="dim">${tutDur(next.duration)} · ${topic.name}</span>
    </span>
    <span class="go">▶ Play</span>
  </button>`;

const ALL_DONE = html`
  <div class="upnext"><span class="words"><small class="caps faint">ALL DONE</small><b>You have watched every tutorial.</b></span></div>`;

/**
 * With nothing, lit-html leaves the aria-current attribute out altogether.
 */
function topicLink(topic: TutorialTopic, current: boolean, watched: Set<string>) {
  const seen = topic.items.filter(entry => watched.has(entry.id)).length;
  return html`
    <button aria-current=${current ? 'true' : nothing} @click=${() => pick(topic)}>
      <span class="grow">${topic.name}</span>
      <span class="faint">${seen === topic.items.length ? '✓ done' : `${seen} of ${topic.items.length}`}</span>
    </button>`;
}

/**
 * Needs at least one video: the percentage divides by their number, and topics[0] is the last
 * resort for the topic. learnPage sees to this by showing another text for an empty course.
 */
function courseArea({ topics, order }: NonNullable<typeof course>) {
  const watched = new Set(tutWatched());
  // Counts within the course, so stored ids of videos that are gone do not push progress past
  // 100%.
  const seen = order.filter(entry => watched.has(entry.id)).length;
  // The first unwatched video in course order, even if later ones have been watched; undefined
  // once all are done.
  const next = order.find(entry => !watched.has(entry.id));
  // When next is undefined no topic includes it, so this is undefined too.
  const nextTopic = topics.find(topic => topic.items.includes(next!));
  const stored = topics.find(topic => topic.name === readStore('tutTopic')) ?? topics[0];
  // Until a topic is picked, the one with the next video wins over the stored one. After a pick,
  // or when all is watched, the stored topic shows, or the first if that name no longer exists.
  const current = (!tutPicked && nextTopic) || stored;
  // Spaces alone do not count as a search. While there is text, results take the place of the
  // topic and no topic link is marked as current.
  const text = query.trim();
  return html`
    <div class="coursehead">
      <p class="progress"><b>${seen} of ${order.length} watched</b><progress max="100" value=${Math.round((100 * seen) / order.length)}></progress></p>
      ${next ? nextCard(next, nextTopic!, seen > 0) : ALL_DONE}
      <label class="well">${micon('search', 14)}
        <input placeholder="Search tutorials…" spellcheck="false" .value=${query}
          @input=${(event: Event) => search((event.target as HTMLInputElement).value)}
          @keydown=${(event: KeyboardEvent) => event.key === 'Escape' && search('')}>
      </label>
    </div>
    <div class="course">
      <nav>${topics.map(topic => topicLink(topic, !text && topic === current, watched))}</nav>
      <section>${text ? foundRows(text, watched) : topicRows(current, watched)}</section>
    </div>`;
}

export function learnPage() {
  // False while course is still null, so the message about missing videos waits until the index
  // has been asked for. Until then only the title and the tips show.
  const empty = course?.order.length === 0;
  return html`
    <h2 class="title">Learn</h2>
    ${empty ? html`<p class="dim">No tutorial videos are installed yet. The <button class="link" @click=${openUserGuide}>User Guide</button> takes you through one job in each workspace.</p>` : course && courseArea(course)}
    <h3>Quick tips</h3>
    ${ways([
      keysWay('Pan, orbit, zoom, selection and every shortcut.'),
      ['Sketch, then extrude', 'Create Sketch → pick a plane → draw → Finish Sketch → E.'],
      ['Typing sizes', 'While drawing, type a number; Tab moves to the next value.'],
      ['The timeline', 'Double-click a step to edit it; drag the marker to roll back.'],
      ['Scripts', 'Python and JavaScript samples you can run and change.', openScripts],
      ["What's new", `Changes in Kelderon ${APP_VERSION}.`, showWhatsNew],
    ])}
    ${empty ? html`<h3>Samples</h3>${sampleCards()}` : nothing}`;
}
