// Whether the system really holds this process to the limits that the importer asked for.
// On Linux they stand in the files of its control group; on Windows the program that
// started it has set them.

import { pdfError } from "./pdf-error";
import { pdfLimits } from "./pdf-limits";

export type OwnLimits = { report(): Record<string, string> };

/** Begins the name of the control group in which a PDF is read. */
export const groupName = "tamwick-pdf-";

const expected = {
  "memory.max": pdfLimits.memory,
  "memory.swap.max": 0,
  "pids.max": pdfLimits.tasks,
};

const reported = ["memory.max", "memory.peak", "pids.max", "pids.peak", "memory.swap.max"];

/** Throws unless they are exactly these. */
export function ownLimits(
  readFile: (file: string) => string,
  platform = process.platform,
): OwnLimits | undefined {
  if (platform !== "linux") return undefined;
  try {
    const group = groupOf(readFile("/proc/self/cgroup"));
    const read = (name: string) => readFile(`/sys/fs/cgroup${group}/${name}`).trim();
    if (group && Object.entries(expected).every(([name, value]) => read(name) === String(value)))
      return { report: () => readable(reported, read) };
  } catch {
    // A file that can't be read confirms nothing.
  }
  throw pdfError("PDF_UNAVAILABLE");
}

/** Of the user's own session, with the name that the importer has chosen. */
function groupOf(groups: string): string | undefined {
  const group = /^0::(.*)$/m.exec(groups)?.[1];
  const isOurs = group && /^\/user\.slice\/(.*\/)?tamwick-pdf-[^/]*\.scope$/.test(group);
  return isOurs ? group : undefined;
}

function readable(names: string[], read: (name: string) => string): Record<string, string> {
  return Object.fromEntries(
    names.flatMap((name) => {
      try {
        return [[name, read(name)]];
      } catch {
        return []; // older systems don't count the peak
      }
    }),
  );
}
