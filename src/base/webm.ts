// Reads of a WebM video when its pictures are shown. The recorder leaves out those that it has no time for.

const SEGMENT = 0x18538067;
const CLUSTER = 0x1f43b675;
const BLOCK_GROUP = 0xa0;
const CLUSTER_TIME = 0xe7;
const BLOCKS = [0xa3, 0xa1];
/** Elements that hold those that are looked for. The recorder does not say how long they are. */
const ENTERED = [SEGMENT, CLUSTER, BLOCK_GROUP];

/** In milliseconds from the first, also of a video that is still being written. */
export function pictureTimes(video: Uint8Array): number[] {
  const view = new DataView(video.buffer, video.byteOffset, video.length);
  const times: number[] = [];
  let at = 0;
  let cluster = 0;
  /** A number whose first byte tells by its leading zeros how many more follow. */
  const read = (keepsMark: boolean): number => {
    const first = view.getUint8(at++);
    const more = Math.clz32(first) - 24;
    let value = keepsMark ? first : first & (0x7f >> more);
    for (let i = 0; i < more; i++) value = value * 256 + view.getUint8(at++);
    return value;
  };
  try {
    while (at < video.length) {
      const id = read(true);
      const size = read(false);
      if (ENTERED.includes(id)) continue;
      const from = at;
      if (id === CLUSTER_TIME) {
        cluster = 0;
        while (at < from + size) cluster = cluster * 256 + view.getUint8(at++);
      } else if (BLOCKS.includes(id)) {
        read(false);
        times.push(cluster + view.getInt16(at));
      }
      at = from + size;
    }
  } catch (error) {
    // The last element is not all there yet.
    if (!(error instanceof RangeError)) throw error;
  }
  return times.map(time => time - times[0]);
}
