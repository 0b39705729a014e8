/**
 * Turns byte counts into short text in steps of 1024.
 */
const MiB = 1024 * 1024;

export const kilobytes = (bytes: number) => `${(bytes / 1024).toFixed(1)} KB`;

export const photoSize = (bytes: number) =>
  bytes < MiB ? kilobytes(bytes) : `${(bytes / MiB).toFixed(1)} MB`;
