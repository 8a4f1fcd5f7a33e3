// Things that the lessons about looking, measuring and rendering begin with. They are made unfilmed.
import type { Reader } from '../guide/reader';

/** A cup on its saucer. */
export const cup = (you: Reader) =>
  you.script(`
import kelderon as kn
wall = kn.sketch("XZ").spline([(16, 4), (30, 14), (37, 34), (40, 64)]).line(40, 64, 37.5, 64)
wall.spline([(37.5, 64), (34.5, 35), (28, 17), (15, 7.5)]).line(15, 7.5, 0, 7.5).line(0, 7.5, 0, 4).line(0, 4, 16, 4)
kn.revolve(wall)
kn.pipe(kn.sketch("XZ").spline([(37, 52), (54, 54), (60, 40), (50, 25), (34, 24)]), 7, op="join")
saucer = kn.sketch("XZ").line(0, 0, 24, 0).spline([(24, 0), (50, 4), (66, 10)]).line(66, 10, 66, 12.5)
kn.revolve(saucer.spline([(66, 12.5), (49, 7), (24, 3.5)]).line(24, 3.5, 0, 3.5).line(0, 3.5, 0, 0))
`);

/** A thermometer: its case, the board, a battery and the lid, each a component. */
export const thermometer = (you: Reader) =>
  you.script(`
import kelderon as kn
kn.component("Case")
kn.box(84, 54, 28)
kn.fillet(6, "vertical")
kn.shell(2, "top")
kn.component("Board")
kn.box(72, 42, 1.6, z=5)
kn.component("Battery")
kn.cylinder(9, 50, x=-25, z=16.6, direction=(1, 0, 0))
kn.component("Lid")
kn.box(84, 54, 2.4, z=28)
kn.fillet(6, "vertical", body=kn.last_body())
kn.box(79.4, 49.4, 4, z=24)
kn.fillet(4, "vertical", body=kn.last_body())
kn.combine(3, 4)
kn.appearance(0, "Plastic - Matte (White)")
kn.appearance(1, "Plastic - Matte (Green)")
kn.appearance(2, "Plastic - Matte (Yellow)")
kn.appearance(3, "Plastic - Matte (Blue)")
`);

/** Makes what lies there larger than F6 does. */
export async function closer({ page }: Reader, steps = 2): Promise<void> {
  await page.mouse.move(560, 350);
  for (const _ of Array(steps)) await page.mouse.wheel({ deltaY: 120 });
  // What lies under the pointer is lit.
  await page.mouse.move(700, 2);
}
