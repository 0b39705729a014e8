// Turns what the operating system says about a file into a sentence for the user:
// what happened and, after a failed write, what is safe.

const causesOfWrites = new Map([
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
  return inWords(error, (code) => {
    const cause = causesOfWrites.get(code) ?? "This file could not be written.";
    return `${cause} ${whatIsSafe}`;
  });
}

/** The same for a file that could not be read. It has a name: several may open at once. */
export function explainedRead(error: unknown, name: string): unknown {
  return inWords(error, (code) => {
    if (code === "ENOENT" || code === "ENOTDIR") return `“${name}” is no longer there.`;
    if (code === "EACCES" || code === "EPERM") return `You may not open “${name}”.`;
    if (code === "EBUSY") return `Another program is using “${name}”.`;
    return `“${name}” could not be opened.`;
  });
}

function inWords(error: unknown, sentence: (code: string) => string): unknown {
  const { syscall, code = "" } = error as NodeJS.ErrnoException;
  return syscall ? Object.assign(new Error(sentence(code), { cause: error }), { code }) : error;
}
