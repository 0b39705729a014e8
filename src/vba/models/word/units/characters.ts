// Characters as a word processor counts them: mostly what a reader takes for one, but the
// two halves of a flag are two, and so are the parts of a Korean syllable.

const segmenter = new Intl.Segmenter("en", { granularity: "grapheme" });

/** The segmenter takes quadratic time, so it gets a little at once. */
const usualSlice = 256;

/** Where each character ends. `tick` charges for each slice. */
export function wordCharacterUnits(text: string, tick: () => void): number[] {
  const ends: number[] = [];
  let start = 0;
  let size = usualSlice;
  while (start < text.length) {
    tick();
    const slice = sliceOf(text, start, size);
    const clusters = clustersOf(slice);
    if (start + slice.length < text.length) {
      // The last one may go on behind the slice.
      if (clusters.length === 1) {
        size *= 2;
        continue;
      }
      clusters.pop();
    }
    for (const cluster of clusters)
      for (const { length } of unitsOf(cluster)) ends.push((start += length));
    size = usualSlice;
  }
  tick();
  return ends;
}

/** Without half a surrogate pair at its end: the whole one may belong to what is before. */
function sliceOf(text: string, start: number, size: number): string {
  const slice = text.slice(start, start + size);
  return /[\ud800-\udbff]$/.test(slice) && slice.length > 1 ? slice.slice(0, -1) : slice;
}

function clustersOf(text: string): string[] {
  if (/^[\0-\x7f]*$/.test(text)) return text.split("");
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}

const letterByLetter = /^(?:[\u{1f1e6}-\u{1f1ff}]+|[\u1100-\u11ff\ua960-\ua97f\ud7b0-\ud7ff]+)$/u;
const joiners = /([\u200c\u200d])/;
const keepsJoiners = /\p{Extended_Pictographic}|[\u0900-\u0dff]/u;

function unitsOf(cluster: string): string[] {
  if (cluster.length === 1) return [cluster];
  if (letterByLetter.test(cluster)) return [...cluster];
  if (joiners.test(cluster) && !keepsJoiners.test(cluster))
    return cluster.split(joiners).filter(Boolean);
  return [cluster];
}

/** Between two characters of ASCII there is always an end. A story has no line feeds. */
export function endsBetween(before: string, after: string): boolean {
  return before < "\x80" && after < "\x80";
}
