// In which order to eliminate variables so that few new entries arise, and which arise.

export interface Elimination {
  /** The variable eliminated at each step. */
  order: Int32Array;
  /** The step at which each variable goes. */
  step: Int32Array;
  /** For each step the later steps whose variables it ties together, ascending. */
  ties: Int32Array[];
}

/** Each clique is a list of variables that some equation ties together. Who has the fewest neighbours goes first. */
export function eliminate(count: number, cliques: number[][]): Elimination {
  const graph = new Graph(count, cliques);
  const queue = new Queue(count);
  for (let v = count - 1; v >= 0; v--) queue.put(v, Math.min(graph.degree(v), count - 1));
  const order = new Int32Array(count);
  const step = new Int32Array(count);
  const neighbours: number[][] = [];
  for (let k = 0; k < count; k++) {
    const v = queue.take();
    order[k] = v;
    step[v] = k;
    const left = graph.remove(v);
    neighbours.push(left);
    for (const u of left) queue.put(u, Math.min(graph.degree(u), count - k - 2));
  }
  const ties = neighbours.map(list => Int32Array.from(list, u => step[u]).sort());
  return { order, step, ties };
}

/** Variables by their number of neighbours. */
class Queue {
  private degree: Int32Array;
  private buckets: number[][] = [];
  private lowest = 0;

  constructor(count: number) {
    this.degree = new Int32Array(count).fill(-1);
  }

  put(v: number, degree: number): void {
    if (this.degree[v] === degree) return;
    this.degree[v] = degree;
    while (this.buckets.length <= degree) this.buckets.push([]);
    this.buckets[degree].push(v);
    this.lowest = Math.min(this.lowest, degree);
  }

  take(): number {
    for (;;) {
      while (!this.buckets[this.lowest].length) this.lowest++;
      const v = this.buckets[this.lowest].pop()!;
      if (this.degree[v] !== this.lowest) continue; // it was put elsewhere since
      this.degree[v] = -1;
      return v;
    }
  }
}

/** Who neighbours whom, as cliques: far fewer than the single pairs. */
class Graph {
  /** The cliques of each variable, and what is left in each clique; null for one that another holds. */
  private of: number[][];
  private members: (number[] | null)[];
  /** How many members of each clique lie outside the newest. */
  private outside: number[];
  private newest = -1;
  private seen: Int32Array;
  private visited: number[];

  constructor(count: number, cliques: number[][]) {
    this.members = [...cliques];
    this.outside = cliques.map(c => c.length - 1);
    this.visited = cliques.map(() => -1);
    this.seen = new Int32Array(count).fill(-1);
    this.of = Array.from({ length: count }, () => []);
    cliques.forEach((clique, c) => {
      for (const v of clique) this.of[v].push(c);
    });
  }

  /** Not less than the number of neighbours; exact counting would take longer than it saves. */
  degree(v: number): number {
    let degree = this.newest < 0 ? 0 : this.members[this.newest]!.length - 1;
    for (const c of this.of[v]) if (c !== this.newest) degree += this.outside[c];
    return degree;
  }

  /** Takes a variable out, which leaves its neighbours as one new clique. */
  remove(v: number): number[] {
    const { members, of, seen } = this;
    const made = members.length;
    const left: number[] = [];
    seen[v] = made;
    for (const c of of[v]) {
      for (const u of members[c] ?? []) {
        if (seen[u] === made) continue;
        seen[u] = made;
        left.push(u);
      }
      members[c] = null;
    }
    members.push(left);
    this.visited.push(-1);
    this.outside.push(0);
    this.newest = made;
    this.countOutside(left);
    for (const u of left) {
      of[u] = of[u].filter(c => members[c]);
      of[u].push(made);
    }
    return left;
  }

  /** Cliques that lie wholly inside the newest say nothing more. */
  private countOutside(left: number[]): void {
    const { members, of, outside, visited, newest } = this;
    for (const u of left)
      for (const c of of[u]) {
        if (!members[c]) continue;
        if (visited[c] !== newest) {
          visited[c] = newest;
          outside[c] = members[c].length;
        }
        if (!--outside[c]) members[c] = null;
      }
  }
}
