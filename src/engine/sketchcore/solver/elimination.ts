// In which order to eliminate variables so that few new entries arise, and which arise.

export interface Elimination {
  /** The variable eliminated at each step. */
  order: Int32Array;
  /** The step at which each variable goes. */
  step: Int32Array;
  /** For each step the later steps whose variables it ties together, ascending. */
  ties: Int32Array[];
}

/**
 * Each clique is a list of variables that some equation ties together. A variable that goes leaves
 * its neighbours as one new clique; the one with the fewest neighbours goes first.
 */
export function eliminate(count: number, cliques: number[][]): Elimination {
  const members = cliques.map(c => c);
  const alive: boolean[] = members.map(() => true);
  const of: number[][] = Array.from({ length: count }, () => []);
  members.forEach((clique, c) => {
    for (const v of clique) of[v].push(c);
  });
  const degree = new Int32Array(count);
  const queue: number[][] = [];
  const enqueue = (v: number, d: number) => {
    degree[v] = d;
    while (queue.length <= d) queue.push([]);
    queue[d].push(v);
  };
  for (let v = count - 1; v >= 0; v--) {
    let d = 0;
    for (const c of of[v]) d += members[c].length - 1;
    enqueue(v, Math.min(d, count - 1));
  }

  const order = new Int32Array(count);
  const step = new Int32Array(count).fill(-1);
  const neighbours: number[][] = [];
  const taken = new Int32Array(count).fill(-1);
  const visited: number[] = members.map(() => -1);
  const outside: number[] = members.map(() => 0);
  let lowest = 0;
  for (let k = 0; k < count; k++) {
    let v: number;
    for (;;) {
      while (!queue[lowest].length) lowest++;
      v = queue[lowest].pop()!;
      if (step[v] < 0 && degree[v] === lowest) break; // others were put elsewhere since
    }
    order[k] = v;
    step[v] = k;
    taken[v] = k;

    const left: number[] = [];
    for (const c of of[v]) {
      if (!alive[c]) continue;
      for (const u of members[c])
        if (taken[u] !== k) {
          taken[u] = k;
          left.push(u);
        }
      alive[c] = false;
    }
    neighbours.push(left);
    const made = members.push(left) - 1;
    alive.push(true);
    visited.push(-1);
    outside.push(0);

    // How many members of each neighbouring clique lie outside the new one.
    for (const u of left)
      for (const c of of[u]) {
        if (!alive[c]) continue;
        if (visited[c] !== k) {
          visited[c] = k;
          outside[c] = members[c].length;
        }
        outside[c]--;
      }
    for (const u of left) {
      let d = left.length - 1;
      let kept = 0;
      for (const c of of[u]) {
        if (!alive[c]) continue;
        if (!outside[c]) {
          alive[c] = false; // wholly inside the new one
          continue;
        }
        d += outside[c];
        of[u][kept++] = c;
      }
      of[u].length = kept;
      of[u].push(made);
      d = Math.min(d, count - k - 2);
      if (d !== degree[u]) enqueue(u, d);
      lowest = Math.min(lowest, d);
    }
  }
  const ties = neighbours.map(list => Int32Array.from(list, u => step[u]).sort());
  return { order, step, ties };
}
