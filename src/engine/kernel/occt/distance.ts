import type { Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { lasting, oc } from './runtime/kernel';
import { pnt, take } from './points';
import { scoped } from './runtime/scope';

/** The shortest distance between two shapes; 0 where they touch or one lies in the other. */
export const distance = (a: KernelShape, b: KernelShape): number => nearest(a, b).distance;

/** The shortest distance between two shapes, and the points between which it lies. */
export const nearest = (a: KernelShape, b: KernelShape): { distance: number; a: Vec3; b: Vec3 } =>
  measured(a.wrapped, b.wrapped);

/** From a point to a face, edge or solid, within its bounds. */
export const distanceTo = (shape: KernelShape, p: Vec3): number => nearestTo(shape, p).distance;

/** The same, with the place on the shape that is nearest. */
export const nearestTo = (shape: KernelShape, p: Vec3): { distance: number; a: Vec3 } =>
  scoped(keep => {
    const vertex = keep(new (oc().BRepBuilderAPI_MakeVertex)(keep(pnt(p))));
    return measured(shape.wrapped, keep(vertex.Vertex()));
  });

const meter = lasting(k => new k.BRepExtrema_DistShapeShape());

const measured = (a: any, b: any): { distance: number; a: Vec3; b: Vec3 } =>
  scoped(keep => {
    const tool = meter();
    tool.LoadS1(a);
    tool.LoadS2(b);
    if (!tool.Perform(keep(new (oc().Message_ProgressRange)())) || !tool.NbSolution())
      throw new Error('Exception: no distance');
    return { distance: tool.Value(), a: take(tool.PointOnShape1(1)), b: take(tool.PointOnShape2(1)) };
  });
