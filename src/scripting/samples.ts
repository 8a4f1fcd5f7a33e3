// Scripts to begin with. Each starts a new design.

export interface Script {
  name: string;
  lang: 'python' | 'js';
  code: string;
}

export const SAMPLES: Script[] = [
  {
    name: 'L-Bracket with M4 holes (Python)',
    lang: 'python',
    code: `import kelderon as kn

kn.new_document()

# The base lies on the floor, 40 x 20 mm.
base = kn.sketch("XY").rect(40, 20)
kn.extrude(base, 3, op="new")

# The upright stands along its back edge.
upright = kn.sketch("XZ", offset=-10).rect(40, 25, y=12.5)
kn.extrude(upright, 3, op="join")

kn.fillet(1, "vertical")

# M4 screws go through holes of 4.5 mm.
for x in (-12, 12):
    kn.hole(x, -2, 3, 4.5)

for body in kn.bodies():
    print(body["name"], body["size"], body["volume_mm3"], "mm³")
`,
  },
  {
    name: 'Spacer ring (JavaScript)',
    lang: 'js',
    code: `kn.newDocument();

const ring = kn.sketch('XY').circle(0, 0, 10).circle(0, 0, 4.2);
kn.extrude(ring, 6);
kn.chamfer(0.5, 'circular');

print(kn.bodies());
`,
  },
  {
    name: 'Electrical box lid (Python)',
    lang: 'python',
    code: `import kelderon as kn

kn.new_document()

side = 101.6
lid = kn.sketch("XY").rect(side, side)
kn.extrude(lid, 2)
kn.fillet(4, "vertical")

# One hole in each corner, 7 mm in from both sides.
far = side / 2 - 7
kn.holes([(x, y, 2) for x in (-far, far) for y in (-far, far)], 4.5)

print(kn.bodies())
`,
  },
];
