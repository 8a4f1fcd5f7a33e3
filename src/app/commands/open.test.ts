import { beforeAll, beforeEach, expect, test } from 'vitest';
import { bodyInfo } from '../../engine/kernel';
import { loadKernel } from '../../engine/kernel/occt/node';
import { noResult } from '../document/state';
import { rebuildFromParams } from '../params/propagate';
import { A } from '../state';
import { closeCommand, editFeature, openCommand } from '.';
import { typeNumber } from './numbers';

beforeAll(loadKernel);
beforeEach(() => {
  closeCommand(false);
  Object.assign(A, {
    features: [],
    marker: null,
    history: [],
    future: [],
    params: {},
    units: 'mm',
    result: noResult(),
  });
});

const height = () => bodyInfo(A.result.bodies[0]).size[2];

test('a parameter typed into a dialog drives the body, also after an edit of another value', () => {
  A.params = { h: { expr: '10' } };
  openCommand('box');
  typeNumber(A.cmd!, 'h', 'h*2');
  closeCommand(true);
  expect(height()).toBe(20);

  editFeature(A.features[0].id);
  typeNumber(A.cmd!, 'w', '30');
  closeCommand(true);
  A.params.h.expr = '15';
  rebuildFromParams();
  expect(height()).toBe(30);
  expect(A.history).toHaveLength(2);
});
