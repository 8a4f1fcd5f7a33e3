// The rows of the table: ways in which a part comes to its place.
import { m4I, m4Mirror, m4Move, m4Mul, m4Rot, type Mat4, type Vec3 } from '../../src/base/vec';

/** A block, in millimetres. */
export interface Size {
  w: number;
  d: number;
  h: number;
}

export interface Way {
  /** A script that begins where the part has been drawn: `part` is its body, in the component Part. */
  does: string;
  /** What runs in the page after that. */
  runs?: string;
  /** Where the part stands then, if it was drawn on the origin. */
  at: Mat4;
  /** From there to where a driven joint shows it. */
  shown?: Mat4;
  /** It is one body with the part that it is a copy of. */
  joined?: true;
  /** The feature was made on the part as it was drawn, and is opened again. */
  late?: true;
}

const run = (...steps: Mat4[]): Mat4 => steps.reduce((done, step) => m4Mul(step, done), m4I());
const turn = (angle: number, axis: Vec3, centre: Vec3 = [0, 0, 0]): Mat4 => m4Rot(angle, centre, axis);
const [X, Y, Z]: Vec3[] = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
];
const CAPTURE = `kelderonUI.runCommand('capture')`;
const AS_BUILT = `A.selection = A.result.bodies.slice(0, 2).map(({ key }) => ({ kind: 'body', body: key })); kelderonUI.runCommand('asbuilt')`;

/** `top` is the height of the part with what stands on it. */
export function waysOf({ w, d }: Size, top: number): Record<string, Way> {
  /** Large parts go further. */
  const k = Math.max(w, d) / 44.3;
  const mm = (...way: number[]): Vec3 => way.map(v => Math.round(100 * k * v) / 100) as Vec3;
  const move = (...way: number[]): Mat4 => m4Move(mm(...way));
  const [x, deep] = mm(95, 20);
  const base = `kn.component('Base'); kn.box(${deep}, ${deep}, ${deep}, { x: ${x} });`;
  const onBase = move(95, 0, 20);
  /** Upright on the base, as far as it is not driven. */
  const joint = (kind: string, part = 'Part') =>
    `${base} kn.joint('${part}', [${mm(95, 0, 20)}], [0, 0, 0], { kind: '${kind}', normal2: [0, 0, -1], name: 'J' });`;
  const onWall: Way = {
    does: `${base} kn.joint('Part', [${mm(105, 0, 10)}], [0, 0, 0], { normal1: [1, 0, 0], normal2: [0, 0, -1] });`,
    at: run(turn(90, Y), move(105, 0, 10)),
  };
  const [lift] = mm(17.5);

  return {
    'as drawn': { does: '', at: m4I() },
    'moved by x': { does: `kn.move(part, ${mm(27.3, 0, 0)});`, at: move(27.3, 0, 0) },
    'moved by y': { does: `kn.move(part, 0, ${d}, 0);`, at: m4Move([0, d, 0]) },
    'moved by z': { does: `kn.move(part, ${mm(0, 0, 19.6)});`, at: move(0, 0, 19.6) },
    'moved twice': {
      does: `kn.move(part, ${mm(5, 6, 7)}); kn.move(part, ${mm(-31, 2, 3)});`,
      at: run(move(5, 6, 7), move(-31, 2, 3)),
    },
    'moved and turned': {
      does: `kn.move(part, ${mm(12, -31, 5)}, { rz: 35 });`,
      at: run(turn(35, Z), move(12, -31, 5)),
    },
    'laid on its back': {
      does: `kn.move(part, ${mm(0, 20, 0)}, { rx: -90 });`,
      at: run(turn(-90, X, [0, 0, top / 2]), move(0, 20, 0)),
    },
    'moved, rounded, moved': {
      does: `kn.move(part, 0, -20, 0); kn.fillet(0.5, [[0, ${d / 2 - 20}, 0]]); kn.move(part, 0, -17, 4, { rz: 180 });`,
      at: run(m4Move([0, -20, 0]), turn(180, Z, [0, -20, 0]), m4Move([0, -17, 4])),
    },
    'a moved copy': { does: `kn.move(part, ${mm(8, -80, 0)}, { copy: true });`, at: move(8, -80, 0) },
    'a turned copy': {
      does: `kn.move(part, ${mm(90, 0, 0)}, { copy: true, rz: 90 });`,
      at: run(turn(90, Z), move(90, 0, 0)),
    },
    aligned: { does: `kn.align(part, [0, 0, 0], [${mm(33, 14, 6)}]);`, at: move(33, 14, 6) },
    'a mirrored copy': {
      does: `kn.mirror(part, kn.offsetPlane('XZ', ${-mm(60)[0]}), { join: false });`,
      at: m4Mirror(mm(0, 60, 0), Y),
    },
    'a copy in a row': { does: `kn.pattern(part, 2, ${mm(80)[0]}, 1, 0);`, at: move(80, 0, 0), joined: true },
    'a copy in a ring': {
      does: `kn.move(part, ${mm(0, -60, 0)}); kn.circularPattern(part, 3);`,
      at: run(move(0, -60, 0), turn(120, Z)),
      joined: true,
    },
    'a rigid joint': { does: joint('rigid'), at: onBase },
    'a joint on a wall': onWall,
    'a revolute joint': { does: joint('revolute'), at: onBase },
    'a slider joint': { does: joint('slider'), at: onBase },
    'a cylindrical joint': { does: joint('cylindrical'), at: onBase },
    'a pin-slot joint': { does: joint('pinslot'), at: onBase },
    'a planar joint': { does: joint('planar'), at: onBase },
    'a ball joint': { does: joint('ball'), at: onBase },
    'an as-built joint': { does: `kn.move(part, ${mm(95, 0, 20)}); ${base}`, runs: AS_BUILT, at: onBase },
    'a driven slider': {
      does: `${joint('slider')} kn.driveJoint('J', ${lift});`,
      at: onBase,
      shown: m4Move([0, 0, lift]),
    },
    'a driven hinge': {
      does: `${joint('revolute')} kn.driveJoint('J', 40);`,
      at: onBase,
      shown: turn(40, Z, mm(95, 0, 20)),
    },
    'a captured position': {
      does: `${joint('slider')} kn.driveJoint('J', ${lift});`,
      runs: CAPTURE,
      at: run(onBase, m4Move([0, 0, lift])),
    },
    'duplicated with its joint': {
      does: `${joint('rigid')} kn.duplicateWithJoints('Part', [[${mm(95, -90, 12)}]]);`,
      at: move(95, -90, 12),
    },
    'a constraint': {
      does: `${base} kn.constraint('align', 'Part', [${mm(95, 0, 20)}], [0, 0, 0]);`,
      at: move(0, 0, 20),
    },
    'moved with its rigid group': {
      does: `kn.component('Rod'); kn.cylinder(${mm(3, 20)}, { x: ${mm(-50)[0]} }); kn.bodies();
        __A.features.push({ id: 'rg', type: 'rigidgroup', name: 'Group', asPlaced: true,
          comps: __A.result.comps.list.map(({ id }) => id) });
        ${joint('rigid', 'Rod')}`,
      at: onBase,
    },
    inserted: {
      does: `const features = structuredClone(__A.features); kn.newDocument();
        kn.insertComponent({ name: 'Part', features }, { at: [${mm(21, 9, 4)}] });`,
      at: move(21, 9, 4),
    },
    'reopened after a move': { does: `kn.move(part, ${mm(11.3, 0, 0)});`, at: move(11.3, 0, 0), late: true },
    'reopened after a joint': { does: joint('rigid'), at: onBase, late: true },
    'reopened after a joint on a wall': { ...onWall, late: true },
  };
}
