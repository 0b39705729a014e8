/** Often people remove a few of their latest things on another device, while this one is off. */
export const mostRemoved = 4;

/**
 * Whether all that is newer than some moment is gone, while what is older is there. People seldom
 * delete like that, and a server that comes back from a backup always looks so. Times are in ms.
 */
export function isCutOff(gone: readonly number[], kept: readonly number[]): boolean {
  const latest = kept.reduce((one, other) => Math.max(one, other), -Infinity);
  return gone.length > 0 && gone.every((time) => time > latest);
}
