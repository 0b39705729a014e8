// Players jump within a file by asking for one range of its bytes.

export type ByteRange = {
  start: number;
  /** The last byte of it. */
  end: number;
  /** False when nobody asked for a range. */
  partial: boolean;
};

export function mediaRange(header: string | undefined, size: number): ByteRange {
  if (header === undefined) return { start: 0, end: size - 1, partial: false };
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if (!first && !last) throw new Error("Invalid range.");
  const [from, to] = [Number(first), Number(last)];
  if (!Number.isSafeInteger(from) || !Number.isSafeInteger(to)) throw new Error("Invalid range.");
  const start = first ? from : Math.max(0, size - to);
  const end = first && last ? Math.min(to, size - 1) : size - 1;
  if (start > end) throw new Error("Invalid range.");
  return { start, end, partial: true };
}
