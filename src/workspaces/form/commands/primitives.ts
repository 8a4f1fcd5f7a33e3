// The shapes that a form begins with. While the dialog is open, the cage to come is drawn in orange.
import { setDialogError } from '../../../app/commands';
import { check, length, plain } from '../../../app/commands/kit/rows';
import { addCommands } from '../../../app/commands/table';
import type { Command, CommandDef } from '../../../app/commands/types';
import type { Vec3 } from '../../../base/vec';
import type { FormCage } from '../../../engine/form/cage';
import {
  primBox,
  primCylinder,
  primPlane,
  primQuadball,
  primSphere,
  primTorus,
} from '../../../engine/form/primitives';
import { setStatus } from '../../../ui/status';
import { MOST_FACES, TOO_MANY } from '../form-ui';
import { formUI, SHAPING } from '../mode';

/** Caption and default; a count of faces also has its least value. */
type Size = [label: string, initial: number, least?: number];

/**
 * Describes one shape, from which FM_PRIM derives the fields, the defaults, the checks and the
 * preview. K ties the names in `sizes` to those that `faces` and `make` may read.
 */
interface Primitive<K extends string> {
  /**
   * The order of the keys is the order of the fields. A third number marks a count of faces;
   * without it the entry is a length.
   */
  sizes: Record<K, Size>;
  /** Offers to leave the ends open. */
  caps?: true;
  /**
   * Starting height, 0 if left out. The sphere's 20 is half its default diameter of 40, and the
   * torus's 8 is half its tube of 16. It doesn't follow later changes of the size.
   */
  z?: number;
  /** About how many faces there will be. */
  faces(v: Record<K, number>): number;
  make(v: Record<K, number>, at: Vec3, caps: boolean): FormCage;
}

/**
 * `cageOf` does the checking and building for both the live preview and OK, so the two apply the
 * same rules.
 */
function FM_PRIM<K extends string>({ sizes, caps, z = 0, faces, make }: Primitive<K>): CommandDef {
  const rows = Object.entries<Size>(sizes);
  const cageOf = ({ values }: Command): FormCage | null => {
    // Counts lose their fraction and are raised to their least value: for a least of 3, 5.9 gives
    // 5 and 2 gives 3. Lengths pass through as typed.
    const whole = rows.map(([key, [, , least]]) => [
      key,
      least ? Math.max(least, Math.trunc(values[key])) : values[key],
    ]);
    const v: Record<K, number> = Object.fromEntries(whole);
    // Written as "not more than 0" so that NaN and a missing value are caught as well as 0 and
    // negatives. The first such length gives the message.
    const flat = rows.find(([key, [, , least]]) => !least && !(values[key] > 0));
    const fault = flat ? `${flat[1][0]} must be more than 0` : faces(v) > MOST_FACES ? TOO_MANY : '';
    // Set on every pass, so a corrected value also replaces the earlier message.
    setDialogError(fault);
    return fault ? null : make(v, [values.x, values.y, values.z], values.caps);
  };
  return {
    form: true,
    defaults: () => ({
      ...Object.fromEntries(rows.map(([key, size]) => [key, size[1]])),
      caps,
      x: 0,
      y: 0,
      z,
    }),
    fields: () => [
      ...rows.map(([key, [label, , least]]) => (least ? plain : length)(key, label)),
      ...(caps ? [check('caps', 'Cap Ends')] : []),
      ...['x', 'y', 'z'].map(key => length(key, key.toUpperCase())),
    ],
    // A fault gives null here, which takes the orange cage away instead of leaving an outdated one
    // on show.
    live(cmd) {
      formUI.previewCage = cageOf(cmd);
      formUI.render();
    },
    // Builds again from the final values instead of taking the preview's cage. With a fault
    // nothing is added and false keeps the dialog open.
    onOk(cmd) {
      const cage = cageOf(cmd);
      if (cage) formUI.addPrimitive(cage);
      return !!cage;
    },
    // Runs after OK and after cancelling alike, so the preview cage is gone in either case.
    onClose() {
      formUI.previewCage = null;
      formUI.render();
      // After the closing dialog has cleared the line.
      queueMicrotask(() => formUI.cage.faces.length && setStatus(SHAPING));
    },
  };
}

addCommands({
  fm_box: FM_PRIM({
    sizes: {
      w: ['Length', 40],
      d: ['Width', 40],
      h: ['Height', 20],
      nx: ['Length Faces', 2, 1],
      ny: ['Width Faces', 2, 1],
      nz: ['Height Faces', 1, 1],
    },
    // Three pairs of opposite sides. The defaults 2, 2 and 1 give 2 × (4 + 2 + 2) = 16.
    faces: v => 2 * (v.nx * v.ny + v.ny * v.nz + v.nz * v.nx),
    make: (v, at) => primBox(v.w, v.d, v.h, v.nx, v.ny, v.nz, at),
  }),
  fm_plane: FM_PRIM({
    sizes: { w: ['Length', 60], d: ['Width', 40], nx: ['Length Faces', 4, 1], ny: ['Width Faces', 3, 1] },
    faces: v => v.nx * v.ny,
    make: (v, at) => primPlane(v.w, v.d, v.nx, v.ny, at),
  }),
  fm_cylinder: FM_PRIM({
    sizes: {
      dia: ['Diameter', 30],
      h: ['Height', 40],
      na: ['Diameter Faces', 8, 3],
      nu: ['Height Faces', 3, 1],
    },
    caps: true,
    // Counts the wall alone, 8 × 3 = 24 by default, whether or not the ends are capped.
    faces: v => v.na * v.nu,
    make: (v, at, caps) => primCylinder(v.dia, v.h, v.na, v.nu, at, caps),
  }),
  fm_sphere: FM_PRIM({
    sizes: { dia: ['Diameter', 40], na: ['Longitude Faces', 8, 4], nu: ['Latitude Faces', 6, 3] },
    z: 20,
    faces: v => v.na * v.nu,
    make: (v, at) => primSphere(v.dia, v.na, v.nu, at),
  }),
  fm_torus: FM_PRIM({
    sizes: {
      dia: ['Diameter', 60],
      tube: ['Tube Diameter', 16],
      na: ['Diameter Faces', 10, 3],
      nt: ['Tube Faces', 6, 3],
    },
    z: 8,
    faces: v => v.na * v.nt,
    make: (v, at) => primTorus(v.dia, v.tube, v.na, v.nt, at),
  }),
  fm_quadball: FM_PRIM({
    sizes: { dia: ['Diameter', 40], n: ['Span Faces', 2, 1] },
    z: 20,
    // Six square patches of n × n faces: a span of 2 gives 24.
    faces: v => 6 * v.n * v.n,
    make: (v, at) => primQuadball(v.dia, v.n, at),
  }),
});
