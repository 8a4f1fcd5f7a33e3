// The picture of one machine: built once from its parts, then only moved and coloured from its state.
import { Group, type Object3D } from 'three';
import { clamp } from '../../../../base/numbers';
import type { Vec3 } from '../../../../base/vec';
import type { MachineSheet } from '../../../../engine/controls';
import {
  binBelow,
  GRAVITY,
  isOperator,
  type MachineBox,
  type MachinePart,
  type MachineState,
  type PartType,
  stateOf,
} from '../../../../engine/machine';
import * as conveying from './conveying';
import * as hoists from './hoists';
import { dispose, Kit, Label, type Model, paint, type Update } from './kit';
import * as motors from './motors';
import * as process from './process';

/** Pushbuttons and switches have none: they are in the strip under the picture. */
const MODELS: { [K in Exclude<PartType, 'pb' | 'sw'>]: Model<K> } = {
  ...conveying,
  ...hoists,
  ...motors,
  ...process,
};

function carton({ h, tall }: MachineBox): Object3D {
  const kit = new Kit(new Group());
  kit.box([170, h, 170], [0, h / 2, 0], paint(tall ? '#c98a3a' : '#d9b27a', { roughness: 0.9 }));
  kit.box([172, h + 2, 34], [0, h / 2, 0], '#8a6a3a');
  return kit.group;
}

/** From the middle of a bin to that of a box which touches its wall. */
const BIN_PLAY = 120;
/** Seconds of a fall in which a box is above the wall of a bin. */
const TIPPING = 0.2;

/** A box drops straight down, and a bin near enough counts it. It is shown tipping in, or it would seem to miss. */
function placeOf(box: MachineBox, sheet: MachineSheet): Vec3 {
  const bin = box.on === null && binBelow(sheet, box);
  if (!bin) return [box.x, box.y, box.z];
  const share = Math.min(1, -box.vy / GRAVITY / TIPPING);
  const tipped = (at: number, middle: number) =>
    at + share * (clamp(at, middle - BIN_PLAY, middle + BIN_PLAY) - at);
  return [tipped(box.x, bin.x), box.y, tipped(box.z, bin.z)];
}

export class MachinePicture {
  readonly parts = new Group();
  readonly root = new Group().add(this.parts);
  private readonly moving: [MachinePart, Update][] = [];
  private readonly boxes = new Map<MachineBox, Object3D>();

  constructor(private readonly sheet: MachineSheet) {
    for (const part of sheet.parts) {
      if (isOperator(part)) continue;
      const kit = new Kit(new Kit(this.parts).put(new Group(), [part.x, 0, part.z]));
      const update = (MODELS[part.type] as Model<PartType>)(kit, part, sheet);
      if (update) this.moving.push([part, update]);
    }
  }

  show(state: MachineState): void {
    for (const [part, update] of this.moving) update(stateOf(state, part), state);
    for (const [box, mesh] of this.boxes) {
      if (state.boxes.includes(box)) continue;
      dispose(mesh.removeFromParent());
      this.boxes.delete(box);
    }
    for (const box of state.boxes) {
      const mesh = this.boxes.get(box) ?? carton(box);
      if (!mesh.parent) this.root.add(mesh);
      this.boxes.set(box, mesh);
      mesh.position.set(...placeOf(box, this.sheet));
      mesh.visible = !box.taken;
    }
  }

  /** `perPixel` is the millimetres that a pixel covers where the camera looks. */
  keepLegible(perPixel: number): void {
    this.parts.traverse(element => element instanceof Label && element.keepLegible(perPixel));
  }

  dispose(): void {
    dispose(this.root.removeFromParent());
  }
}
