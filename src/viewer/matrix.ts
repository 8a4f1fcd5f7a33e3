import { Matrix4 } from 'three';
import type { Mat4 } from '../base/vec';

export const matrixOf = (m: Mat4): Matrix4 => new Matrix4().fromArray(m).transpose();
