// The solver's inner loops, in AssemblyScript with two doubles to a register. Arguments are byte addresses.
//
// A box element is symmetric under three reflections, so Walsh sums over its corners split its matrix into
// eight small blocks. The two lanes hold two cells that are neighbours along x.

// Scratch for 24 Walsh sums and their forces; the arena begins behind it.
const SUMS: usize = 16;
const FORCES: usize = 400;

@inline function plus(a: v128, b: v128): v128 { return f64x2.add(a, b); }
@inline function minus(a: v128, b: v128): v128 { return f64x2.sub(a, b); }
@inline function times(a: v128, b: v128): v128 { return f64x2.mul(a, b); }

// `pair` lists where its four rows of three points begin.
@inline function gather(x: usize, pair: usize, to: usize): void {
  const p = x + load<u32>(pair), q = x + load<u32>(pair, 4), r = x + load<u32>(pair, 8), s = x + load<u32>(pair, 12);
  const p0 = v128.load(p), p1 = v128.load(p, 8), q0 = v128.load(q), q1 = v128.load(q, 8);
  const a0 = plus(p0, p1), a1 = minus(p0, p1), a2 = plus(q0, q1), a3 = minus(q0, q1);
  const b0 = plus(a0, a2), b1 = plus(a1, a3), b2 = minus(a0, a2), b3 = minus(a1, a3);
  const r0 = v128.load(r), r1 = v128.load(r, 8), s0 = v128.load(s), s1 = v128.load(s, 8);
  const a4 = plus(r0, r1), a5 = minus(r0, r1), a6 = plus(s0, s1), a7 = minus(s0, s1);
  const b4 = plus(a4, a6), b5 = plus(a5, a7), b6 = minus(a4, a6), b7 = minus(a5, a7);
  v128.store(to, plus(b0, b4));
  v128.store(to, plus(b1, b5), 16);
  v128.store(to, plus(b2, b6), 32);
  v128.store(to, plus(b3, b7), 48);
  v128.store(to, minus(b0, b4), 64);
  v128.store(to, minus(b1, b5), 80);
  v128.store(to, minus(b2, b6), 96);
  v128.store(to, minus(b3, b7), 112);
}

// The middle point of a row belongs to both cells.
@inline function addRow(at: usize, even: v128, odd: v128, factor: v128): void {
  const left = times(plus(even, odd), factor), right = times(minus(even, odd), factor);
  v128.store(at, plus(v128.load(at), plus(left, v128.shuffle<f64>(f64x2.splat(0), right, 0, 2))));
  store<f64>(at, load<f64>(at, 16) + f64x2.extract_lane(right, 1), 16);
}

@inline function scatter(y: usize, pair: usize, from: usize, factor: v128): void {
  const f0 = v128.load(from), f1 = v128.load(from, 16), f2 = v128.load(from, 32), f3 = v128.load(from, 48);
  const f4 = v128.load(from, 64), f5 = v128.load(from, 80), f6 = v128.load(from, 96), f7 = v128.load(from, 112);
  const b0 = plus(f0, f4), b1 = plus(f1, f5), b2 = plus(f2, f6), b3 = plus(f3, f7);
  const b4 = minus(f0, f4), b5 = minus(f1, f5), b6 = minus(f2, f6), b7 = minus(f3, f7);
  addRow(y + load<u32>(pair), plus(b0, b2), plus(b1, b3), factor);
  addRow(y + load<u32>(pair, 4), minus(b0, b2), minus(b1, b3), factor);
  addRow(y + load<u32>(pair, 8), plus(b4, b6), plus(b5, b7), factor);
  addRow(y + load<u32>(pair, 12), minus(b4, b6), minus(b5, b7), factor);
}

@inline function row(k: usize, u: v128, v: v128, w: v128): v128 {
  return plus(plus(times(v128.load(k), u), times(v128.load(k, 16), v)), times(v128.load(k, 32), w));
}

// A component changes its sign under the reflection along its own axis.
@inline function block(blocks: usize, s: usize): void {
  const i = 16 * (s ^ 1), j = 128 + 16 * (s ^ 2), k = 256 + 16 * (s ^ 4);
  const u = v128.load(SUMS + i), v = v128.load(SUMS + j), w = v128.load(SUMS + k);
  v128.store(FORCES + i, row(blocks + 144 * s, u, v, w));
  v128.store(FORCES + j, row(blocks + 144 * s + 48, u, v, w));
  v128.store(FORCES + k, row(blocks + 144 * s + 96, u, v, w));
}

// y += K x; the three components lie `stride` bytes apart.
export function elastic(count: u32, pairs: usize, factors: usize, blocks: usize, x: usize, y: usize, stride: usize): void {
  for (; count; count--, pairs += 16, factors += 16) {
    gather(x, pairs, SUMS);
    gather(x + stride, pairs, SUMS + 128);
    gather(x + 2 * stride, pairs, SUMS + 256);
    block(blocks, 0); block(blocks, 1); block(blocks, 2); block(blocks, 3);
    block(blocks, 4); block(blocks, 5); block(blocks, 6); block(blocks, 7);
    const factor = v128.load(factors);
    scatter(y, pairs, FORCES, factor);
    scatter(y + stride, pairs, FORCES + 128, factor);
    scatter(y + 2 * stride, pairs, FORCES + 256, factor);
  }
}

// The same for one value a point, where the blocks are single numbers.
export function conduct(count: u32, pairs: usize, factors: usize, blocks: usize, x: usize, y: usize): void {
  for (; count; count--, pairs += 16, factors += 16) {
    gather(x, pairs, SUMS);
    for (let at: usize = 0; at < 128; at += 16) v128.store(FORCES + at, times(v128.load(SUMS + at), v128.load(blocks + at)));
    scatter(y, pairs, FORCES, v128.load(factors));
  }
}

@inline function dot(a: usize, b: usize, n: u32): f64 {
  let s = f64x2.splat(0), t = s;
  for (; n >= 4; n -= 4, a += 32, b += 32) {
    s = plus(s, times(v128.load(a), v128.load(b)));
    t = plus(t, times(v128.load(a, 16), v128.load(b, 16)));
  }
  s = plus(s, t);
  let sum = f64x2.extract_lane(s, 0) + f64x2.extract_lane(s, 1);
  for (; n; n--, a += 8, b += 8) sum += load<f64>(a) * load<f64>(b);
  return sum;
}

// Skyline Cholesky in place. Row i holds its columns from first[i] to i, column j at rows[i] + 8 j.
// The diagonal is left as its reciprocal.
export function factor(n: u32, first: usize, rows: usize): void {
  for (let i: u32 = 0; i < n; i++) {
    const from = load<u32>(first + 4 * i), own = load<u32>(rows + 4 * i);
    for (let j = from; j < i; j++) {
      const other = load<u32>(rows + 4 * j), k = max(from, load<u32>(first + 4 * j));
      const rest = load<f64>(own + 8 * j) - dot(own + 8 * k, other + 8 * k, j - k);
      store<f64>(own + 8 * j, rest * load<f64>(other + 8 * j));
    }
    const diagonal = load<f64>(own + 8 * i);
    const pivot = diagonal - dot(own + 8 * from, own + 8 * from, i - from);
    // A motion that nothing resists is put on a spring: the factor only preconditions.
    store<f64>(own + 8 * i, 1 / sqrt(pivot > 1e-11 * diagonal ? pivot : diagonal));
  }
}

// Forward and back substitution, in place.
export function substitute(n: u32, first: usize, rows: usize, x: usize): void {
  for (let i: u32 = 0; i < n; i++) {
    const from = load<u32>(first + 4 * i), own = load<u32>(rows + 4 * i);
    const rest = load<f64>(x + 8 * i) - dot(own + 8 * from, x + 8 * from, i - from);
    store<f64>(x + 8 * i, rest * load<f64>(own + 8 * i));
  }
  for (let i = n; i--; ) {
    const own = load<u32>(rows + 4 * i);
    const value = load<f64>(x + 8 * i) * load<f64>(own + 8 * i), both = f64x2.splat(value);
    store<f64>(x + 8 * i, value);
    let j = load<u32>(first + 4 * i);
    for (; j + 2 <= i; j += 2) v128.store(x + 8 * j, minus(v128.load(x + 8 * j), times(v128.load(own + 8 * j), both)));
    if (j < i) store<f64>(x + 8 * j, load<f64>(x + 8 * j) - load<f64>(own + 8 * j) * value);
  }
}

// y += K x for cells with 81 values each, listed by their byte offsets. Each has a matrix of its own, with a zero
// behind each row.
export function dense(count: u32, matrices: usize, entries: usize, x: usize, y: usize): void {
  store<f64>(SUMS + 648, 0);
  for (; count; count--, matrices += 4, entries += 324) {
    let k: usize = load<u32>(matrices);
    for (let i: u32 = 0; i < 81; i++) store<f64>(SUMS + 8 * i, load<f64>(x + load<u32>(entries + 4 * i)));
    for (let i: u32 = 0; i < 81; i++) {
      let a = f64x2.splat(0), b = a, c = a, d = a;
      let own = SUMS;
      for (; own < SUMS + 640; own += 64, k += 64) {
        a = plus(a, times(v128.load(k), v128.load(own)));
        b = plus(b, times(v128.load(k, 16), v128.load(own, 16)));
        c = plus(c, times(v128.load(k, 32), v128.load(own, 32)));
        d = plus(d, times(v128.load(k, 48), v128.load(own, 48)));
      }
      a = plus(plus(plus(a, b), plus(c, d)), times(v128.load(k), v128.load(own)));
      k += 16;
      const at = y + load<u32>(entries + 4 * i);
      store<f64>(at, load<f64>(at) + f64x2.extract_lane(a, 0) + f64x2.extract_lane(a, 1));
    }
  }
}

// S += the weighted sum of g gT over the points, each 82 numbers long; only from the diagonal on.
export function products(points: u32, weights: usize, g: usize, s: usize): void {
  for (; points; points--, weights += 8, g += 656) {
    const weight = load<f64>(weights);
    if (weight == 0) continue;
    for (let i: u32 = 0; i < 81; i++) {
      const own = f64x2.splat(weight * load<f64>(g + 8 * i));
      let at = s + 656 * i + 8 * (i & ~1), other = g + 8 * (i & ~1);
      for (const end = g + 656; other < end; other += 16, at += 16) v128.store(at, plus(v128.load(at), times(own, v128.load(other))));
    }
  }
}
