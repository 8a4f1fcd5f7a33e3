// Where to look at a smooth function to add it up.
type GaussPoint = [x: number, weight: number];
const known: GaussPoint[][] = [];

/** Places and weights on the way from 0 to 1 (Gauss-Legendre). */
export const gaussPoints = (count: number): GaussPoint[] => (known[count] ??= findGaussPoints(count));

const findGaussPoints = (count: number): GaussPoint[] =>
  Array.from({ length: count }, (_, i) => {
    let x = Math.cos((Math.PI * (i + 0.75)) / (count + 0.5));
    let slope = 1;
    for (let round = 0; round < 8; round++) {
      let [last, value] = [0, 1];
      for (let j = 0; j < count; j++) [last, value] = [value, ((2 * j + 1) * x * value - j * last) / (j + 1)];
      slope = (count * (x * value - last)) / (x * x - 1);
      x -= value / slope;
    }
    return [(x + 1) / 2, 1 / ((1 - x * x) * slope * slope)];
  });
