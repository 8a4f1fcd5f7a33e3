/*
 * Checks how videos are sorted into topics and how durations read, first with made-up entries and
 * then with the real index and folder.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { totalTime, type TutorialEntry, tutCourse, tutDur } from './course';

const entry = (id: string) => ({ id, title: id, desc: '', duration: 0, video: '', thumb: '' });
/**
 * Shortens a course to one row for each topic: its name, then the ids of its videos.
 */
const topicsOf = (...ids: string[]) =>
  tutCourse(ids.map(entry)).topics.map(({ name, items }) => [name, ...items.map(item => item.id)]);

// Two ids share number 2, and the later takes the topic's place while the earlier falls to More.
// There, x9 has no number and no topic lists 60.
test('teaches videos in the order of their topics, and those that no topic takes last', () => {
  expect(topicsOf('x9', 'b11-a', 'b60', 'b16-b', 'b02-old', 'b02-new', 'b01')).toEqual([
    ['Start here', 'b01', 'b02-new'],
    ['Solid modeling', 'b16-b', 'b11-a'],
    ['More', 'x9', 'b60', 'b02-old'],
  ]);
});

test('gives each of the 59 videos one topic', () => {
  const { topics, order } = tutCourse(Array.from({ length: 59 }, (_, i) => entry(`b${i + 1}`)));
  expect([topics.length, order.length, topics.at(-1)!.name]).toEqual([13, 59, 'Electronics']);
});

test('tells durations', () => {
  expect([0, 59, 150, 3725, 7190].map(totalTime)).toEqual([
    '1 min',
    '1 min',
    '3 min',
    '1 h 2 min',
    '2 h 0 min',
  ]);
  expect(tutDur(245)).toBe('4:05');
});

test('all 59 videos come with the program, and each has its topic', () => {
  // Both paths are relative, so the tests must run from the folder that holds tutorials.
  const index: TutorialEntry[] = JSON.parse(readFileSync('tutorials/index.json', 'utf8'));
  const files = index.flatMap(({ video, thumb }) => [video, thumb]);
  expect(['BASELINE', 'index.json', ...files].sort()).toEqual(readdirSync('tutorials').sort());
  const { topics, order } = tutCourse(index);
  expect([topics.length, order.length, topics.at(-1)!.name]).toEqual([13, 59, 'Electronics']);
});
