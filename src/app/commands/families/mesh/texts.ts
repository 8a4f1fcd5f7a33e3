import type { BodyTexts } from '../../kit/one-body';

export const MESH_BODY: BodyTexts = ['Mesh Body', 'a mesh body', 'Select a mesh body'];
