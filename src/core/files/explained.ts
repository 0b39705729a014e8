// Turns what the operating system says about a failed write into a sentence for
// the user: what happened, and what is safe.

const causes = new Map([
  ["ENOSPC", "The disk is full."],
  ["EDQUOT", "Your share of the disk is full."],
  ["EFBIG", "This disk can’t hold a file of this size."],
  ["EROFS", "This disk can only be read."],
  ["EACCES", "You may not change files in this folder."],
  ["EPERM", "You may not change files in this folder."],
  ["ENOENT", "This folder is no longer there."],
  ["ENOTDIR", "This folder is no longer there."],
  ["ENAMETOOLONG", "This file name is too long."],
  ["EBUSY", "Another program is using this file."],
  ["EIO", "The disk reports an error."],
]);

/** Failures with a sentence of their own come back as they are. */
export function explained(error: unknown, whatIsSafe: string): unknown {
  const { syscall, code = "" } = error as NodeJS.ErrnoException;
  if (!syscall) return error;
  const cause = causes.get(code) ?? "This file could not be written.";
  return Object.assign(new Error(`${cause} ${whatIsSafe}`, { cause: error }), { code });
}
